/** One emoji of the wallpaper and its position on an endlessly repeating field. */
export interface EmojiSeed {
  key: string;
  emoji: string;
  baseX: number;
  baseY: number;
  size: number;
}

export interface EmojiProjection {
  /** Centre of the emoji. */
  x: number;
  y: number;
  scale: number;
  opacity: number;
}

/**
 * The field is wider than the window: an emoji that leaves on one side reappears on the other, out of view.
 */
const MARGIN = 70;
const CELL_SIZE = 74;
const EMOJI_SIZE = 26;
const SIZE_FACTORS = [0.62, 1, 0.78, 1.18, 0.7, 0.92];

/** Deterministic: the layout is the same every time. */
export function buildEmojiSeeds(emojis: readonly string[], width: number, height: number): EmojiSeed[] {
  if (emojis.length === 0 || width <= 0 || height <= 0) return [];
  const columns = Math.max(4, Math.round((width + 2 * MARGIN) / CELL_SIZE));
  const rows = Math.max(6, Math.round((height + 2 * MARGIN) / CELL_SIZE));
  const cellWidth = (width + 2 * MARGIN) / columns;
  const cellHeight = (height + 2 * MARGIN) / rows;
  return Array.from({ length: rows * columns }, (_, index) => {
    const row = Math.floor(index / columns);
    const column = index % columns;
    // Pseudo-random numbers from -0.5 to 0.5.
    const jitterX = 0.5 * Math.sin(12.9898 * index);
    const jitterY = 0.5 * Math.cos(78.233 * index);
    return {
      key: `${row}-${column}`,
      emoji: emojis[(column + 2 * row) % emojis.length]!,
      baseX: (column + 0.5 + 0.5 * (row % 2) + 0.35 * jitterX) * cellWidth,
      baseY: (row + 0.5 + 0.35 * jitterY) * cellHeight,
      size: EMOJI_SIZE * SIZE_FACTORS[index % SIZE_FACTORS.length]!,
    };
  });
}

/** Curves the field away towards the edges, as if it were painted on a sphere. */
export function projectEmoji(
  baseX: number,
  baseY: number,
  offsetX: number,
  offsetY: number,
  width: number,
  height: number,
): EmojiProjection {
  'worklet';
  const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));
  const wrap = (value: number, length: number) => ((value % length) + length) % length;
  const positionX = wrap(baseX + offsetX, width + 2 * MARGIN) - MARGIN;
  const positionY = wrap(baseY + offsetY, height + 2 * MARGIN) - MARGIN;
  const relativeX = clamp((positionX - width / 2) / (width / 2 + MARGIN), -1, 1);
  const relativeY = clamp((positionY - height / 2) / (height / 2 + MARGIN), -1, 1);
  const angleX = (relativeX * Math.PI) / 2;
  const angleY = (relativeY * Math.PI) / 2;
  const scale = (0.3 + 0.7 * Math.cos(angleX)) * (0.55 + 0.45 * Math.cos(angleY));
  return {
    x: width / 2 + Math.sin(angleX) * (width / 2 + 0.4 * MARGIN),
    y: height / 2 + (0.75 * Math.sin(angleY) + 0.25 * relativeY) * (height / 2 + 0.4 * MARGIN),
    scale,
    opacity: clamp(1.5 * scale - 0.15, 0, 1),
  };
}
