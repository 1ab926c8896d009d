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

/** The whole button, whatever of it is under the pointer. */
const pressedBy = (target: Element) => target.closest('[tabindex], [role=button]') ?? target;

/**
 * Gestures keep a mouse to what it has pressed, wherever it goes, and the browser makes a click there. Who moves away
 * before he lets go has thought better of it.
 */
window.addEventListener(
  'pointerup',
  ({ target, pointerId, pointerType, clientX, clientY }) => {
    if (pointerType !== 'mouse' || !(target instanceof Element) || !target.hasPointerCapture(pointerId))
      return;
    if (pressedBy(target).contains(document.elementFromPoint(clientX, clientY))) return;
    const over = new AbortController();
    refuseClicks(over.signal);
    endWithClick(over);
  },
  { capture: true },
);

/** Keys that stand side by side are farther apart. */
const DOUBLE_CLICK_SLOP = 20;
let first = { pressed: null as Element | null, label: '', x: 0, y: 0 };

/** What the button does. A number in its name may only count what is left. */
const purposeOf = (pressed: Element) => pressed.ariaLabel?.replace(/\d+/g, '') ?? '';

/**
 * A double click is meant for what its first one has pressed, not for what has come into its place or become of it. Only
 * the way back may lead through two screens.
 */
window.addEventListener(
  'click',
  (event) => {
    const { target, detail, clientX: x, clientY: y } = event;
    if (!(target instanceof Element)) return;
    const pressed = pressedBy(target);
    const label = purposeOf(pressed);
    const isSame = label === first.label && (pressed === first.pressed || label === 'Назад');
    if (detail === 2 && !isSame && Math.hypot(x - first.x, y - first.y) < DOUBLE_CLICK_SLOP) {
      event.preventDefault();
      event.stopPropagation();
    } else first = { pressed, label, x, y };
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
