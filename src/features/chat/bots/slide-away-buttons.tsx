import { type ReactNode, useEffect } from 'react';
import { View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';

const SLIDE = { duration: 200 };
/** Between the controls of the bar. */
const GAP = 4;

/** Buttons at the left end of a bar, which leave no gap when hidden. */
export function SlideAwayButtons({ hidden, children }: { hidden: boolean; children: ReactNode }) {
  const progress = useSharedValue(hidden ? 1 : 0);
  const fullWidth = useSharedValue(0);
  useEffect(() => {
    progress.set(withTiming(hidden ? 1 : 0, SLIDE));
  }, [hidden, progress]);
  const clip = useAnimatedStyle(() => ({ width: fullWidth.get() * (1 - progress.get()) }));
  const slide = useAnimatedStyle(() => ({
    transform: [{ translateX: -fullWidth.get() * progress.get() }],
  }));
  return (
    <Animated.View style={[CLIP, clip]} aria-hidden={hidden} pointerEvents={hidden ? 'none' : 'auto'}>
      <Animated.View style={[CONTENT, slide]}>
        <View style={BUTTONS} onLayout={({ nativeEvent }) => fullWidth.set(nativeEvent.layout.width)}>
          {children}
        </View>
      </Animated.View>
    </Animated.View>
  );
}

const CLIP = { marginRight: -GAP, overflow: 'hidden' } as const;
/** Wider than any buttons need, so that they keep their natural width. */
const CONTENT = { width: 600, flexDirection: 'row' } as const;
const BUTTONS = { flexDirection: 'row', gap: GAP, paddingRight: GAP } as const;
