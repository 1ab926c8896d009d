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
}
