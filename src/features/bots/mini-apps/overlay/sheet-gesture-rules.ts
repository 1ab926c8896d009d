/** Rules for sheet gestures. Worklets run on the UI thread. */

const EXPAND_DISTANCE = 40;
const MINIMIZE_RATIO = 0.3;

const SWIPE_START = 30;
const UPWARD_TOLERANCE = 8;
const SIDEWAYS_TOLERANCE = 20;

/** Decides what happens to a sheet released after a drag of `distance`; downwards is positive. */
export function resolveDragEnd(distance: number, areaHeight: number, isExpanded: boolean) {
  if (distance < -EXPAND_DISTANCE && !isExpanded) return 'expand';
  return distance > MINIMIZE_RATIO * areaHeight ? 'minimize' : 'stay';
}

/** Returns whether pulling the bar by `distance` restores the mini app; upwards is positive. */
export function shouldRestoreAfterPull(distance: number): boolean {
  'worklet';
  return distance > EXPAND_DISTANCE;
}

interface Point {
  absoluteX: number;
  absoluteY: number;
}

/**
 * Decides whether a touch belongs to the sheet or to the page, or is still undecided. The page
 * reports scrolling late, so this is checked on every move.
 */
export function resolveTouchOwner(start: Point, touches: readonly Point[], isPageAtTop: boolean) {
  'worklet';
  const [touch] = touches;
  if (!touch || touches.length > 1 || !isPageAtTop) return 'page';
  const deltaY = touch.absoluteY - start.absoluteY;
  const deltaX = Math.abs(touch.absoluteX - start.absoluteX);
  if (deltaY < -UPWARD_TOLERANCE || deltaX > SIDEWAYS_TOLERANCE) return 'page';
  return deltaY > SWIPE_START ? 'sheet' : 'undecided';
}
