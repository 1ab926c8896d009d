import { Animated, type EasingFunction } from 'react-native';

export interface Slide {
  from: number;
  to: number;
  duration: number;
  easing: EasingFunction;
}

/** Sideways. `offset` is where the layer stands. */
export function slideLayer(
  _layer: unknown,
  offset: Animated.Value,
  { from, to, ...timing }: Slide,
  onEnd: () => void,
) {
  offset.setValue(from);
  Animated.timing(offset, { toValue: to, ...timing, useNativeDriver: true }).start(onEnd);
}
