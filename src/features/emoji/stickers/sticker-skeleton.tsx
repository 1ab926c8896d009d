import { useEffect } from 'react';
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';
import { makeStyles } from '@/ui/theme/make-styles';

/** Pulses in its parent until a sticker is there. */
export function StickerSkeleton() {
  const styles = useStyles();
  const opacity = useSharedValue(0.35);
  useEffect(() => {
    const halfPulse = { duration: 800, easing: Easing.inOut(Easing.ease) };
    opacity.set(withRepeat(withTiming(0.8, halfPulse), -1, true));
  }, [opacity]);
  const pulse = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  return <Animated.View aria-hidden pointerEvents="none" style={[styles.shape, pulse]} />;
}

const useStyles = makeStyles((colors) => ({
  shape: {
    position: 'absolute',
    top: '10%',
    right: '10%',
    bottom: '10%',
    left: '10%',
    borderRadius: 14,
    backgroundColor: colors.border,
  },
}));
