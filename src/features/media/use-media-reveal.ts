import { useLayoutEffect, useRef, useState } from 'react';
import { Animated, Easing } from 'react-native';
import { isOver } from '@/tools/is-over';

/** An image that is ready within this time appears without fading in. */
const FADE_THRESHOLD_MS = 120;
const FADE_MS = 260;

/** Fades an image in over its placeholder. Call `reveal` when the image is ready, or has failed. */
export function useMediaReveal(source: string | null) {
  const [opacity] = useState(() => new Animated.Value(0));
  const [revealedSource, setRevealedSource] = useState<string | null>(null);
  const startedAt = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each source starts from the beginning
  useLayoutEffect(() => {
    startedAt.current = Date.now();
    opacity.setValue(0);
  }, [opacity, source]);

  const reveal = () => {
    if (!isOver(startedAt.current, FADE_THRESHOLD_MS)) {
      opacity.setValue(1);
      setRevealedSource(source);
      return;
    }
    Animated.timing(opacity, {
      toValue: 1,
      duration: FADE_MS,
      easing: Easing.out(Easing.quad),
      useNativeDriver: true,
    }).start(({ finished }) => {
      if (finished) setRevealedSource(source);
    });
  };
  return { opacity, reveal, revealed: source !== null && source === revealedSource };
}
