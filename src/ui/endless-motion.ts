import { useEffect, useEffectEvent } from 'react';
import { type CSSAnimationProperties, useReducedMotion } from 'react-native-reanimated';
import { useIsCovered } from './cover';

/**
 * The style of a motion without an end, for an animated view. It stands still while nobody can see it, and a browser
 * runs it without the page. Make its frames once, by `css.keyframes`.
 */
export function useEndlessMotion(motion: CSSAnimationProperties): CSSAnimationProperties {
  const isCovered = useIsCovered();
  const isStill = useReducedMotion() || isCovered;
  return {
    ...motion,
    animationIterationCount: 'infinite',
    animationPlayState: isStill ? 'paused' : 'running',
  };
}

/** The same for what has to be drawn anew with each step, such as a text. */
export function useEndlessSteps(everyMs: number, step: () => void) {
  const isCovered = useIsCovered();
  const next = useEffectEvent(step);
  useEffect(() => {
    if (isCovered) return;
    const timer = setInterval(() => next(), everyMs);
    return () => clearInterval(timer);
  }, [isCovered, everyMs]);
}
