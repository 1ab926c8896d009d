import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

const OPENING = { duration: 180, easing: Easing.out(Easing.cubic) };
const CLOSING = { duration: 140, easing: Easing.in(Easing.cubic) };

/** Expands and collapses from its bottom edge. Keeps its last content while closing. */
export function ExpandPanel({ open, children }: { open: boolean; children: ReactNode }) {
  const [renderedChildren, setRenderedChildren] = useState(open ? children : null);
  if (open && renderedChildren !== children) setRenderedChildren(children);
  const progress = useSharedValue(open ? 1 : 0);
  const fullHeight = useSharedValue(0);
  const clearChildren = () => setRenderedChildren(null);
  const animate = useEffectEvent((isOpening: boolean) => {
    const done = (finished?: boolean) => {
      'worklet';
      if (finished && !isOpening) scheduleOnRN(clearChildren);
    };
    progress.set(withTiming(isOpening ? 1 : 0, isOpening ? OPENING : CLOSING, done));
  });
  useEffect(() => animate(open), [open]);
  const clip = useAnimatedStyle(() => {
    const fraction = progress.get();
    return fraction < 1
      ? { height: fraction * fullHeight.get(), opacity: fraction, overflow: 'hidden' as const }
      : { height: 'auto' as const, opacity: 1, overflow: 'visible' as const };
  });
  if (!renderedChildren) return null;
  return (
    <Animated.View style={[ALIGN_BOTTOM, clip]}>
      <View style={FULL_HEIGHT} onLayout={({ nativeEvent }) => fullHeight.set(nativeEvent.layout.height)}>
        {renderedChildren}
      </View>
    </Animated.View>
  );
}

const ALIGN_BOTTOM = { justifyContent: 'flex-end' } as const;
const FULL_HEIGHT = { flexShrink: 0 } as const;
