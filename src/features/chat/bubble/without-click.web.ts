/** Browsers make a click of a lifted finger, on whatever has slid under it during a long press. */
export function endPressWithoutClick() {
  const lift = (event: TouchEvent) => event.preventDefault();
  window.addEventListener('touchend', lift, { capture: true, once: true, passive: false });
}
