/** What fingers do to a sheet. The functions run where the touches are, beside the script of the screens. */

const EXPANDING_TRAVEL = 40;
const MINIMIZING_SHARE = 0.3;

const SWIPE_START = 30;
const UPWARD_TOLERANCE = 8;
const SIDEWAYS_TOLERANCE = 20;

/** What comes of a sheet let go after this way, downwards counting positive. */
export function afterDrag(travel: number, stageHeight: number, isExpanded: boolean) {
  if (travel < -EXPANDING_TRAVEL && !isExpanded) return 'expand';
  return travel > MINIMIZING_SHARE * stageHeight ? 'minimize' : 'stay';
}

/** Whether a pull of the bar, upwards counting positive, brings the mini app back. */
export function pullRestores(travel: number): boolean {
  'worklet';
  return travel > EXPANDING_TRAVEL;
}

interface Point {
  absoluteX: number;
  absoluteY: number;
}

/**
 * Whose a touch on the page is: the sheet's, the page's, or nobody knows yet. The page tells late that it has been
 * scrolled, so it is asked at every move.
 */
export function ownerOfTouch(start: Point, touches: readonly Point[], isPageAtTop: boolean) {
  'worklet';
  const [touch] = touches;
  if (!touch || touches.length > 1 || !isPageAtTop) return 'page';
  const down = touch.absoluteY - start.absoluteY;
  const aside = Math.abs(touch.absoluteX - start.absoluteX);
  if (down < -UPWARD_TOLERANCE || aside > SIDEWAYS_TOLERANCE) return 'page';
  return down > SWIPE_START ? 'sheet' : 'open';
}
