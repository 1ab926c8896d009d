/** The space between two tabs. */
export const PILL_GAP = 8;

export interface PillBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** One entry per index, up to the highest one registered. */
export type PillBoxes = readonly (PillBox | undefined)[];

/**
 * Returns the boxes along which the highlight moves. Tabs that have not been measured yet take no space, and
 * use the height of the one just registered.
 */
export function getHighlightTrack(boxes: PillBoxes, latest: PillBox): PillBox[] {
  let x = 0;
  return Array.from(boxes, (box) => {
    const { y, width, height } = box ?? latest;
    const entry = { x, y, width, height };
    x += (box?.width ?? 0) + PILL_GAP;
    return entry;
  });
}

/** Returns the position of the highlight between two tabs. Beyond the ends, it stays on the last one. */
export function getHighlightBox(track: readonly PillBox[], position: number): PillBox | null {
  'worklet';
  const last = track.length - 1;
  if (last < 0) return null;
  const clamped = Math.min(last, Math.max(0, position));
  const from = track[Math.floor(clamped)]!;
  const to = track[Math.ceil(clamped)]!;
  const fraction = clamped - Math.floor(clamped);
  return {
    x: from.x + (to.x - from.x) * fraction,
    y: from.y + (to.y - from.y) * fraction,
    width: from.width + (to.width - from.width) * fraction,
    height: from.height + (to.height - from.height) * fraction,
  };
}
