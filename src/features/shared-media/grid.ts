/** Space between the squares. */
export const GRID_GAP = 2;

/** Returns a grid of squares about 100 wide. */
export function getGrid(width: number) {
  const columns = Math.max(3, Math.round(width / 100));
  return { columns, side: Math.floor((width - GRID_GAP * (columns - 1)) / columns) };
}
