import { Animated, Easing } from 'react-native';

export interface Slide {
  from: number;
  to: number;
  duration: number;
  /** The control points, as in CSS. */
  curve: readonly [number, number, number, number];
}

/** Slides a layer horizontally. `offset` is its position. */
export function slideLayer(
  _layer: unknown,
  offset: Animated.Value,
  { from, to, duration, curve }: Slide,
  onEnd: () => void,
) {
  offset.setValue(from);
  const easing = Easing.bezier(...curve);
  Animated.timing(offset, { toValue: to, duration, easing, useNativeDriver: true }).start(onEnd);
}
