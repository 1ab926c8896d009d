/**
 * Browsers turn a lifted finger into a click, on whatever has moved under it during a long press. This
 * suppresses that click.
 */
export function suppressClickAfterPress() {
  const controller = new AbortController();
  const { signal } = controller;
  const handleTouchEnd = (event: TouchEvent) => {
    event.preventDefault();
    controller.abort();
  };
  window.addEventListener('touchend', handleTouchEnd, { capture: true, passive: false, signal });
  // The press turned into a scroll, so no click follows, and the next tap must work.
  window.addEventListener('touchcancel', () => controller.abort(), { capture: true, signal });
  // Some browsers open their context menu later in the same press, when the element no longer prevents it.
  window.addEventListener('contextmenu', (event) => event.preventDefault(), { capture: true, signal });
  // A mouse sends no `touchend`, and neither does a touch whose element has left the page: the next press
  // ends this one.
  window.addEventListener('pointerdown', ({ isPrimary }) => isPrimary && controller.abort(), {
    capture: true,
    signal,
  });
}

const CLICK_DELAY_MS = 50;

function blockClicks(signal: AbortSignal) {
  window.addEventListener('click', (event) => event.stopPropagation(), { capture: true, signal });
}

/** Stops blocking once the click of this press has passed, or when another press starts. */
function abortAfterClick(controller: AbortController) {
  setTimeout(() => controller.abort(), CLICK_DELAY_MS);
  window.addEventListener('pointerdown', () => controller.abort(), {
    capture: true,
    signal: controller.signal,
  });
}

/** Returns the whole button, whichever part of it is under the pointer. */
const findPressedButton = (target: Element) => target.closest('[tabindex], [role=button]') ?? target;

/**
 * Gestures capture the mouse, so the browser sends a click to the pressed element wherever the button is
 * released. A user who moves away before releasing it has changed their mind.
 */
window.addEventListener(
  'pointerup',
  ({ target, pointerId, pointerType, clientX, clientY }) => {
    if (pointerType !== 'mouse' || !(target instanceof Element) || !target.hasPointerCapture(pointerId))
      return;
    if (findPressedButton(target).contains(document.elementFromPoint(clientX, clientY))) return;
    const controller = new AbortController();
    blockClicks(controller.signal);
    abortAfterClick(controller);
  },
  { capture: true },
);

/** Maximum distance between the two clicks of a double click. Neighbouring keys are farther apart. */
const DOUBLE_CLICK_SLOP = 20;
let firstClick = { pressed: null as Element | null, purpose: '', x: 0, y: 0 };

/** Identifies what the button does. A number in its label may only count what is left. */
const getPurpose = (pressed: Element) => pressed.ariaLabel?.replace(/\d+/g, '') ?? '';

/**
 * A double click is meant for the button that its first click has pressed. If another button has appeared
 * there, or this one has changed its purpose, the second click is ignored. A double click on "back"
 * may go back two screens.
 */
window.addEventListener(
  'click',
  (event) => {
    const { target, detail, clientX: x, clientY: y } = event;
    if (!(target instanceof Element)) return;
    const pressed = findPressedButton(target);
    const purpose = getPurpose(pressed);
    const isSameAction =
      purpose === firstClick.purpose && (pressed === firstClick.pressed || purpose === 'Назад');
    const isSecondClick = detail === 2 && Math.hypot(x - firstClick.x, y - firstClick.y) < DOUBLE_CLICK_SLOP;
    if (isSecondClick && !isSameAction) {
      event.preventDefault();
      event.stopPropagation();
    } else firstClick = { pressed, purpose, x, y };
  },
  { capture: true },
);

/** For a drag that has started: suppresses the click that browsers send to the dragged button. */
export function suppressClickAfterDrag() {
  const controller = new AbortController();
  const { signal } = controller;
  const end = () => abortAfterClick(controller);
  blockClicks(signal);
  window.addEventListener('pointerup', end, { capture: true, signal });
  window.addEventListener('pointercancel', end, { capture: true, signal });
}
