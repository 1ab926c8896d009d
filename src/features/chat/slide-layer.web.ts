import type { Animated } from 'react-native';
import type { Slide } from './slide-layer';

/** The curve in straight pieces, each as long as a frame. */
const PIECES = 12;

/** The browser moves the layer by itself, also while scripts work. */
export function slideLayer(
  layer: unknown,
  offset: Animated.Value,
  { from, to, duration, easing }: Slide,
  onEnd: () => void,
) {
  offset.setValue(to); // it stays there, whatever becomes of the motion
  // A page that nobody looks at draws no frames, and the motion would wait for them.
  const isStill = document.hidden || window.matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (isStill || !(layer instanceof HTMLElement)) return onEnd();
  const places = Array.from(
    { length: PIECES + 1 },
    (_, piece) => from + (to - from) * easing(piece / PIECES),
  );
  const motion = layer.animate(
    places.map((place) => ({ transform: `translateX(${place}px)` })),
    duration,
  );
  void motion.finished.then(onEnd);
}
