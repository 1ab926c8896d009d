export const TILE_SIZE = 52;
/** From one tile to the next. */
export const PITCH = 58;
/** Drawn beyond both ends of the strip. */
const SPARE_TILES = 8;
/** The tiles that exist change only this often while the strip moves. */
const TILES_AT_ONCE = 4;

/** The tile that stands in the middle of the strip. */
export const tileAt = (offset: number, count: number) =>
  Math.min(count - 1, Math.max(0, Math.round(offset / PITCH)));

/** The first and the last that exist, around one that stands in the middle. */
export function tilesAround(middle: number, width: number, count: number): [number, number] {
  const about = Math.round(middle / TILES_AT_ONCE) * TILES_AT_ONCE;
  const reach = Math.ceil(width / PITCH / 2) + SPARE_TILES;
  return [Math.max(0, about - reach), Math.min(count - 1, about + reach)];
}
