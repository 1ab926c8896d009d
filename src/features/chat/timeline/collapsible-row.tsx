import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing, View } from 'react-native';

export const COLLAPSE_MS = 260;

/** Gradually expands or collapses its content. */
export function CollapsibleRow({ expands, children }: { expands: boolean; children: ReactNode }) {
  const [height, setHeight] = useState<number | null>(null);
  const [room] = useState(() => new Animated.Value(expands ? 0 : 1));
  /** Expanded: from now on, the content determines its own height. */
  const [isFree, setFree] = useState(false);
  useEffect(() => {
    if (height === null) return;
    const motion = Animated.timing(room, {
      toValue: expands ? 1 : 0,
      duration: COLLAPSE_MS,
      easing: expands ? Easing.out(Easing.cubic) : Easing.inOut(Easing.cubic),
      useNativeDriver: false,
    });
    motion.start(({ finished }) => setFree(expands && finished));
    return () => motion.stop();
  }, [height, room, expands]);

  const natural = expands ? 0 : undefined;
  return (
    <Animated.View
      style={{
        overflow: 'hidden',
        opacity: room,
        height: isFree ? undefined : height === null ? natural : Animated.multiply(room, height),
      }}
    >
      <View
        style={{ flexShrink: 0 }}
        onLayout={({ nativeEvent }) => setHeight((known) => known ?? nativeEvent.layout.height)}
      >
        {children}
      </View>
    </Animated.View>
  );
}
