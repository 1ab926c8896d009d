import { useEffect, useEffectEvent } from 'react';
import { type CSSAnimationProperties, useReducedMotion } from 'react-native-reanimated';
import { useIsCovered } from './cover';

/**
 * Returns the style of an endless animation, for an animated view. It pauses while it is out of sight, and
 * browsers run it without JavaScript. Create its frames once, with `css.keyframes`.
 */
export function useLoopingAnimation(animation: CSSAnimationProperties): CSSAnimationProperties {
  const isCovered = useIsCovered();
  const isPaused = useReducedMotion() || isCovered;
  return {
    ...animation,
    animationIterationCount: 'infinite',
    animationPlayState: isPaused ? 'paused' : 'running',
  };
}

/**
 * Calls `step` at an interval, except while out of sight. For animations that have to re-render at each step,
 * such as a changing text.
 */
export function useAnimationInterval(intervalMs: number, step: () => void) {
  const isCovered = useIsCovered();
  const onStep = useEffectEvent(step);
  useEffect(() => {
    if (isCovered) return;
    const timer = setInterval(() => onStep(), intervalMs);
    return () => clearInterval(timer);
  }, [isCovered, intervalMs]);
}
