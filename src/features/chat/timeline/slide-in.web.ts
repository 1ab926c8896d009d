/** A slide takes longer the further it goes, but not below this distance. */
const SHORT_SLIDE_PX = 70;
const MIN_SLIDE_MS = 340;
const MAX_SLIDE_MS = 748;

/** Animates rows that have just moved up by `distance`. An earlier slide may still be running. */
export function slideIn(layer: HTMLElement, distance: number) {
  if (distance <= 0 || window.matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  // Below another page the layer is inert, and Chromium may treat content that moves then as inert forever.
  if (layer.closest('[inert]')) return;
  layer.animate([{ transform: `translateY(${distance}px)` }, { transform: 'none' }], {
    duration: Math.min(MAX_SLIDE_MS, MIN_SLIDE_MS * Math.max(1, distance / SHORT_SLIDE_PX)),
    easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)',
    composite: 'add',
  });
}

/** Returns the distance that the rows still have to slide. */
export const getRemainingSlide = (layer: HTMLElement): number =>
  layer.getAnimations().length > 0 ? new DOMMatrix(getComputedStyle(layer).transform).m42 : 0;

/** Stops the slide, and returns the distance that was left. */
export function stopSliding(layer: HTMLElement): number {
  const remaining = getRemainingSlide(layer);
  for (const animation of layer.getAnimations()) animation.cancel();
  return remaining;
}
