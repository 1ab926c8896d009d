import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

const OPENING = { duration: 180, easing: Easing.out(Easing.cubic) };
const CLOSING = { duration: 140, easing: Easing.in(Easing.cubic) };

/** Expands and collapses from its bottom edge. Keeps its last content while closing. */
export function ExpandPanel({ open, children }: { open: boolean; children: ReactNode }) {
  const [held, setHeld] = useState(open ? children : null);
  if (open && held !== children) setHeld(children);
  const progress = useSharedValue(open ? 1 : 0);
  const fullHeight = useSharedValue(0);
  const letGo = () => setHeld(null);
  const move = useEffectEvent((isOpening: boolean) => {
    const done = (finished?: boolean) => {
      'worklet';
      if (finished && !isOpening) scheduleOnRN(letGo);
    };
    progress.set(withTiming(isOpening ? 1 : 0, isOpening ? OPENING : CLOSING, done));
  });
  useEffect(() => move(open), [open]);
  const clip = useAnimatedStyle(() => {
    const share = progress.get();
    return share < 1
      ? { height: share * fullHeight.get(), opacity: share, overflow: 'hidden' as const }
      : { height: 'auto' as const, opacity: 1, overflow: 'visible' as const };
  });
  if (!held) return null;
  return (
    <Animated.View style={[AT_FOOT, clip]}>
      <View style={WHOLE} onLayout={({ nativeEvent }) => fullHeight.set(nativeEvent.layout.height)}>
        {held}
      </View>
    </Animated.View>
  );
}

const AT_FOOT = { justifyContent: 'flex-end' } as const;
const WHOLE = { flexShrink: 0 } as const;
