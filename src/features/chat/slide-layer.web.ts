import type { Animated } from 'react-native';
import type { Slide } from './slide-layer';

/** Animated by the browser itself, also while scripts are running. */
export function slideLayer(
  layer: unknown,
  offset: Animated.Value,
  { from, to, duration, curve }: Slide,
  onEnd: () => void,
) {
  offset.setValue(to); // the final position, whatever happens to the animation
  // A hidden page renders no frames, and the animation would wait for them.
  const isAnimationDisabled =
    document.hidden || window.matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (isAnimationDisabled || !(layer instanceof HTMLElement)) return onEnd();
  const animation = layer.animate(
    { transform: [`translateX(${from}px)`, `translateX(${to}px)`] },
    { duration, easing: `cubic-bezier(${curve})` },
  );
  animation.onfinish = onEnd;
}
