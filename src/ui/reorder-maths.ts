/** Returns the position over which a row dragged by `distance` is now. */
export function getDragTarget(start: number, distance: number, rowHeight: number, count: number): number {
  'worklet';
  return Math.min(count - 1, Math.max(0, Math.round(start + distance / rowHeight)));
}
