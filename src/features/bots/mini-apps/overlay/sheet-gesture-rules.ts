/** Rules for sheet gestures. Worklets run on the UI thread. */

const EXPANDING_TRAVEL = 40;
const MINIMIZING_SHARE = 0.3;

const SWIPE_START = 30;
const UPWARD_TOLERANCE = 8;
const SIDEWAYS_TOLERANCE = 20;

/** Decides what happens to a sheet released after a drag of `travel`; downwards is positive. */
export function resolveDragEnd(travel: number, stageHeight: number, isExpanded: boolean) {
  if (travel < -EXPANDING_TRAVEL && !isExpanded) return 'expand';
  return travel > MINIMIZING_SHARE * stageHeight ? 'minimize' : 'stay';
}

/** Whether pulling the bar by `travel` restores the mini app; upwards is positive. */
export function shouldRestoreAfterPull(travel: number): boolean {
  'worklet';
  return travel > EXPANDING_TRAVEL;
}

interface Point {
  absoluteX: number;
  absoluteY: number;
}

/**
 * Decides whether a touch belongs to the sheet or to the page, or is still undecided ("open"). The page
 * reports scrolling late, so this is checked on every move.
 */
export function resolveTouchOwner(start: Point, touches: readonly Point[], isPageAtTop: boolean) {
  'worklet';
  const [touch] = touches;
  if (!touch || touches.length > 1 || !isPageAtTop) return 'page';
  const down = touch.absoluteY - start.absoluteY;
  const aside = Math.abs(touch.absoluteX - start.absoluteX);
  if (down < -UPWARD_TOLERANCE || aside > SIDEWAYS_TOLERANCE) return 'page';
  return down > SWIPE_START ? 'sheet' : 'open';
}
