export type Corner = 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';

export interface Size {
  width: number;
  height: number;
}

/** A window with margins that its tiles keep free. */
export interface Room extends Size {
  top: number;
  bottom: number;
  side: number;
}

export interface Place {
  x: number;
  y: number;
}

/** Returns the position of the tile's top left corner. */
export function getCornerPosition(corner: Corner, tile: Size, room: Room): Place {
  const [edge, side] = corner.split('-');
  return {
    x: side === 'left' ? room.side : room.width - tile.width - room.side,
    y: edge === 'top' ? room.top : room.height - room.bottom - tile.height,
  };
}

/** Returns the corner whose quarter of the window contains the centre of the tile. */
export function getNearestCorner({ x, y }: Place, tile: Size, room: Size): Corner {
  const edge = y + tile.height / 2 < room.height / 2 ? 'top' : 'bottom';
  const side = x + tile.width / 2 < room.width / 2 ? 'left' : 'right';
  return `${edge}-${side}`;
}
