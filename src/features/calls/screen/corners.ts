export type Corner = 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';

export interface Size {
  width: number;
  height: number;
}

/** A window with margins that its tiles keep free. */
export interface Bounds extends Size {
  top: number;
  bottom: number;
  side: number;
}

export interface Position {
  x: number;
  y: number;
}

/** Returns the position of the tile's top left corner. */
export function getCornerPosition(corner: Corner, tile: Size, bounds: Bounds): Position {
  const [edge, side] = corner.split('-');
  return {
    x: side === 'left' ? bounds.side : bounds.width - tile.width - bounds.side,
    y: edge === 'top' ? bounds.top : bounds.height - bounds.bottom - tile.height,
  };
}

/** Returns the corner whose quarter of the window contains the centre of the tile. */
export function getNearestCorner({ x, y }: Position, tile: Size, bounds: Size): Corner {
  const edge = y + tile.height / 2 < bounds.height / 2 ? 'top' : 'bottom';
  const side = x + tile.width / 2 < bounds.width / 2 ? 'left' : 'right';
  return `${edge}-${side}`;
}
