import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

const FOLD = { duration: 280, easing: Easing.out(Easing.cubic) };

interface CollapseOnHideProps {
  collapsing: boolean;
  onCollapsed(): void;
  children: ReactNode;
}

/** Animates its content to zero height, so that the surrounding layout does not jump. */
export function CollapseOnHide({ collapsing, onCollapsed, children }: CollapseOnHideProps) {
  const progress = useSharedValue(1);
  const naturalHeight = useSharedValue(0);
  const fold = useEffectEvent(() => {
    const done = (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(onCollapsed);
    };
    progress.set(withTiming(0, FOLD, done));
  });
  useEffect(() => {
    if (collapsing) fold();
    else progress.set(1);
  }, [collapsing, progress]);
  const folded = useAnimatedStyle(() => {
    const share = progress.get();
    const height = naturalHeight.get();
    return share < 1 && height > 0 ? { height: height * share, opacity: share, overflow: 'hidden' } : {};
  });
  return (
    <Animated.View style={folded}>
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
