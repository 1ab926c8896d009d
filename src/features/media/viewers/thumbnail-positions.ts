export const TILE_SIZE = 52;
/** Distance from one tile to the next. */
export const THUMBNAIL_STEP = 58;
/** Number of tiles rendered beyond each end of the strip. */
const SPARE_TILES = 8;
/** The set of rendered tiles changes only once per this many tiles scrolled. */
const TILES_PER_UPDATE = 4;

/** Returns the tile in the middle of a strip that is scrolled to this offset. */
export const getMiddleTile = (offset: number, count: number) =>
  Math.min(count - 1, Math.max(0, Math.round(offset / THUMBNAIL_STEP)));

/** Returns the first and the last tile to render around the one in the middle. */
export function getTilesToRender(middle: number, width: number, count: number): [number, number] {
  const center = Math.round(middle / TILES_PER_UPDATE) * TILES_PER_UPDATE;
  const tilesPerSide = Math.ceil(width / THUMBNAIL_STEP / 2) + SPARE_TILES;
  return [Math.max(0, center - tilesPerSide), Math.min(count - 1, center + tilesPerSide)];
}
