import { useEffect } from 'react';
import { Easing, useAnimatedStyle, useSharedValue, withRepeat, withTiming } from 'react-native-reanimated';

const HALF_PULSE = { duration: 700, easing: Easing.inOut(Easing.ease) };

/** Of what stands in a place until something comes there. */
export function usePulse() {
  const opacity = useSharedValue(0.4);
  useEffect(() => opacity.set(withRepeat(withTiming(0.9, HALF_PULSE), -1, true)), [opacity]);
  return useAnimatedStyle(() => ({ opacity: opacity.get() }));
}
