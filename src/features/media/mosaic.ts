export const MOSAIC_MAX_TILES = 10;
export const MOSAIC_GAP = 3;

/** Tiles in each row, by the total number of tiles, from two on. */
export const MOSAIC_ROW_SIZES = [[2], [1, 2], [2, 2], [2, 3], [3, 3], [3, 4], [4, 4], [3, 3, 3], [3, 4, 3]];

export interface MosaicRow {
  /** Index of its first tile among all. */
  start: number;
  count: number;
  widths: number[];
  height: number;
}

/** Returns rows as wide as the mosaic, in whole points. The last tile of each row takes the remainder. */
export function buildMosaic(tileCount: number, mosaicWidth: number): MosaicRow[] {
  const tiles = Math.max(2, Math.min(MOSAIC_MAX_TILES, tileCount));
  let start = 0;
  return MOSAIC_ROW_SIZES[tiles - 2]!.map((count) => {
    const availableWidth = mosaicWidth - MOSAIC_GAP * (count - 1);
    const width = Math.floor(availableWidth / count);
    const widths = Array.from({ length: count }, (_, index) =>
      index === count - 1 ? availableWidth - width * (count - 1) : width,
    );
    const row = { start, count, widths, height: getRowHeight(tiles, count, width, mosaicWidth) };
    start += count;
    return row;
  });
}

/** Tiles are square, except in a mosaic of three: all of its tiles are wider than high. */
function getRowHeight(tiles: number, tilesInRow: number, tileWidth: number, mosaicWidth: number): number {
  if (tilesInRow === 1) return Math.round(mosaicWidth * 0.68);
  return tiles === 3 ? Math.round(tileWidth * 0.9) : tileWidth;
}

export function getMosaicHeight(rows: MosaicRow[]): number {
  return rows.reduce((sum, { height }) => sum + height + MOSAIC_GAP, -MOSAIC_GAP);
}
