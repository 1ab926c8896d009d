import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

const COLLAPSE_TIMING = { duration: 280, easing: Easing.out(Easing.cubic) };

interface CollapseOnHideProps {
  collapsing: boolean;
  onCollapsed(): void;
  children: ReactNode;
}

/** Animates its content to zero height, so that the surrounding layout does not jump. */
export function CollapseOnHide({ collapsing, onCollapsed, children }: CollapseOnHideProps) {
  const progress = useSharedValue(1);
  const naturalHeight = useSharedValue(0);
  const collapse = useEffectEvent(() => {
    const done = (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(onCollapsed);
    };
    progress.set(withTiming(0, COLLAPSE_TIMING, done));
  });
  useEffect(() => {
    if (collapsing) collapse();
    else progress.set(1);
  }, [collapsing, progress]);
  const animatedStyle = useAnimatedStyle(() => {
    const fraction = progress.get();
    const height = naturalHeight.get();
    return fraction < 1 && height > 0
      ? { height: height * fraction, opacity: fraction, overflow: 'hidden' }
      : {};
  });
  return (
    <Animated.View style={animatedStyle}>
      <View
        onLayout={({ nativeEvent }) => {
          if (progress.get() === 1) naturalHeight.set(nativeEvent.layout.height);
        }}
      >
        {children}
      </View>
    </Animated.View>
  );
}
