import type { Animated } from 'react-native';
import type { Slide } from './slide-layer';

/** Lets the browser run the animation, so that it stays smooth while scripts are running. */
export function slideLayer(
  layer: unknown,
  offset: Animated.Value,
  { from, to, duration, curve }: Slide,
  onEnd: () => void,
) {
  offset.setValue(to); // the final position, even if the animation is skipped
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
