import { useEffect } from 'react';
import type { DimensionValue, StyleProp, ViewStyle } from 'react-native';
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';
import { makeStyles } from './theme/make-styles';

export interface SkeletonBarProps {
  width: DimensionValue;
  height?: number;
  style?: StyleProp<ViewStyle>;
}

/** Pulses where a text or a picture will be. */
export function SkeletonBar({ width, height = 14, style }: SkeletonBarProps) {
  const styles = useStyles();
  const opacity = useSharedValue(0.4);
  useEffect(() => {
    const halfPulse = { duration: 700, easing: Easing.inOut(Easing.ease) };
    opacity.set(withRepeat(withTiming(0.9, halfPulse), -1, true));
  }, [opacity]);
  const pulse = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  return (
    <Animated.View
      aria-hidden
      style={[styles.bar, { width, height, borderRadius: height / 2 }, pulse, style]}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  bar: { backgroundColor: colors.border },
}));
