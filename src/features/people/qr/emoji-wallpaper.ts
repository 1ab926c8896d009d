/** One emoji of the wallpaper and its position on an endlessly repeating field. */
export interface EmojiSeed {
  key: string;
  emoji: string;
  bx: number;
  by: number;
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
const CELL = 74;
const SIZE = 26;
const SIZES = [0.62, 1, 0.78, 1.18, 0.7, 0.92];

/** Deterministic: the layout is the same every time. */
export function buildEmojiSeeds(emojis: readonly string[], width: number, height: number): EmojiSeed[] {
  if (emojis.length === 0 || width <= 0 || height <= 0) return [];
  const columns = Math.max(4, Math.round((width + 2 * MARGIN) / CELL));
  const rows = Math.max(6, Math.round((height + 2 * MARGIN) / CELL));
  const cellWidth = (width + 2 * MARGIN) / columns;
  const cellHeight = (height + 2 * MARGIN) / rows;
  return Array.from({ length: rows * columns }, (_, n) => {
    const row = Math.floor(n / columns);
    const column = n % columns;
    const jitterX = 0.5 * Math.sin(12.9898 * n);
    const jitterY = 0.5 * Math.cos(78.233 * n);
    return {
      key: `${row}-${column}`,
      emoji: emojis[(column + 2 * row) % emojis.length]!,
      bx: (column + 0.5 + 0.5 * (row % 2) + 0.35 * jitterX) * cellWidth,
      by: (row + 0.5 + 0.35 * jitterY) * cellHeight,
      size: SIZE * SIZES[n % SIZES.length]!,
    };
  });
}

/** Curves the field away towards the edges, as if it were painted on a sphere. */
export function projectEmoji(
  bx: number,
  by: number,
  ox: number,
  oy: number,
  width: number,
  height: number,
): EmojiProjection {
  'worklet';
  const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));
  const wrap = (value: number, length: number) => ((value % length) + length) % length;
  const px = wrap(bx + ox, width + 2 * MARGIN) - MARGIN;
  const py = wrap(by + oy, height + 2 * MARGIN) - MARGIN;
  const nx = clamp((px - width / 2) / (width / 2 + MARGIN), -1, 1);
  const ny = clamp((py - height / 2) / (height / 2 + MARGIN), -1, 1);
  const ax = (nx * Math.PI) / 2;
  const ay = (ny * Math.PI) / 2;
  const scale = (0.3 + 0.7 * Math.cos(ax)) * (0.55 + 0.45 * Math.cos(ay));
  return {
    x: width / 2 + Math.sin(ax) * (width / 2 + 0.4 * MARGIN),
    y: height / 2 + (0.75 * Math.sin(ay) + 0.25 * ny) * (height / 2 + 0.4 * MARGIN),
    scale,
    opacity: clamp(1.5 * scale - 0.15, 0, 1),
  };
}
