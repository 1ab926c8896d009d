export interface TilePosition {
  x: number;
  y: number;
}

/** Returns the corners of the tiles that cover an area, row by row. */
export function tilePositions(area: Size, tile: Size): TilePosition[] {
  const columns = Math.ceil(area.width / tile.width);
  const rows = Math.ceil(area.height / tile.height);
  return Array.from({ length: columns * rows }, (_, index) => ({
    x: (index % columns) * tile.width,
    y: Math.floor(index / columns) * tile.height,
  }));
}

interface Size {
  width: number;
  height: number;
}
