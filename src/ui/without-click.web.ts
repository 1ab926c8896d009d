/** Browsers make a click of a lifted finger, on whatever has slid under it during a long press. */
export function endPressWithoutClick() {
  const over = new AbortController();
  const { signal } = over;
  const lift = (event: TouchEvent) => {
    event.preventDefault();
    over.abort();
  };
  window.addEventListener('touchend', lift, { capture: true, passive: false, signal });
  // The press turned into a scroll: the next one counts again.
  window.addEventListener('touchcancel', () => over.abort(), { capture: true, signal });
  // The menu that some browsers open for the same press may come only now, when what was pressed no longer refuses it.
  window.addEventListener('contextmenu', (event) => event.preventDefault(), { capture: true, signal });
  // A mouse lifts no finger, nor does one whose place has left the page: with the next press this one is over.
  window.addEventListener('pointerdown', ({ isPrimary }) => isPrimary && over.abort(), {
    capture: true,
    signal,
  });
}

const CLICK_COMES_MS = 50;

function refuseClicks(signal: AbortSignal) {
  window.addEventListener('click', (event) => event.stopPropagation(), { capture: true, signal });
}

/** The click of a press comes right after its end: another press has its own. */
function endWithClick(over: AbortController) {
  setTimeout(() => over.abort(), CLICK_COMES_MS);
  window.addEventListener('pointerdown', () => over.abort(), { capture: true, signal: over.signal });
}

/**
 * Gestures keep a mouse to what it has pressed, wherever it goes, and the browser makes a click there. Who moves away
 * before he lets go has thought better of it.
 */
window.addEventListener(
  'pointerup',
  ({ target, pointerId, pointerType, clientX, clientY }) => {
    if (pointerType !== 'mouse' || !(target instanceof Element) || !target.hasPointerCapture(pointerId))
      return;
    const pressed = target.closest('[tabindex], [role=button]') ?? target;
    if (pressed.contains(document.elementFromPoint(clientX, clientY))) return;
    const over = new AbortController();
    refuseClicks(over.signal);
    endWithClick(over);
  },
  { capture: true },
);

/** For a drag that has begun: browsers make a click on the button that was dragged along. */
export function endDragWithoutClick() {
  const over = new AbortController();
  const { signal } = over;
  const end = () => endWithClick(over);
  refuseClicks(signal);
  window.addEventListener('pointerup', end, { capture: true, signal });
  window.addEventListener('pointercancel', end, { capture: true, signal });
}
