import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing, View } from 'react-native';

export const COLLAPSE_MS = 260;

/** Gradually expands or collapses its content. */
export function CollapsibleRow({ expands, children }: { expands: boolean; children: ReactNode }) {
  const [height, setHeight] = useState<number | null>(null);
  const [progress] = useState(() => new Animated.Value(expands ? 0 : 1));
  /** Expanded: from now on, the content determines its own height. */
  const [isExpanded, setExpanded] = useState(false);
  useEffect(() => {
    if (height === null) return;
    const animation = Animated.timing(progress, {
      toValue: expands ? 1 : 0,
      duration: COLLAPSE_MS,
      easing: expands ? Easing.out(Easing.cubic) : Easing.inOut(Easing.cubic),
      useNativeDriver: false,
    });
    animation.start(({ finished }) => setExpanded(expands && finished));
    return () => animation.stop();
  }, [height, progress, expands]);

  const initialHeight = expands ? 0 : undefined;
  const animatedHeight = height === null ? initialHeight : Animated.multiply(progress, height);
  return (
    <Animated.View
      style={{
        overflow: 'hidden',
        opacity: progress,
        height: isExpanded ? undefined : animatedHeight,
      }}
    >
      <View
        style={{ flexShrink: 0 }}
        onLayout={({ nativeEvent }) => setHeight((measured) => measured ?? nativeEvent.layout.height)}
      >
        {children}
      </View>
    </Animated.View>
  );
}
