import type { DimensionValue, StyleProp, ViewStyle } from 'react-native';
import Animated from 'react-native-reanimated';
import { makeStyles } from './theme/make-styles';
import { usePulse } from './use-pulse';

export interface SkeletonBarProps {
  width: DimensionValue;
  height?: number;
  style?: StyleProp<ViewStyle>;
}

/** Pulses in place of a text or image that is still loading. */
export function SkeletonBar({ width, height = 14, style }: SkeletonBarProps) {
  const styles = useStyles();
  return (
    <Animated.View
      aria-hidden
      style={[styles.bar, { width, height, borderRadius: height / 2 }, usePulse(), style]}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  bar: { backgroundColor: colors.border },
}));
