import type { Animated } from 'react-native';
import type { Slide } from './slide-layer';

/** The browser moves the layer by itself, also while scripts work. */
export function slideLayer(
  layer: unknown,
  offset: Animated.Value,
  { from, to, duration, curve }: Slide,
  onEnd: () => void,
) {
  offset.setValue(to); // it stays there, whatever becomes of the motion
  // A page that nobody looks at draws no frames, and the motion would wait for them.
  const isStill = document.hidden || window.matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (isStill || !(layer instanceof HTMLElement)) return onEnd();
  const motion = layer.animate(
    { transform: [`translateX(${from}px)`, `translateX(${to}px)`] },
    { duration, easing: `cubic-bezier(${curve})` },
  );
  motion.onfinish = onEnd;
}
