import { useState } from 'react';
import { View } from 'react-native';

interface Timing {
  target: unknown;
  duration: number;
  done?: (finished: boolean) => void;
}

/** Sliding needs a height. */
Object.defineProperty(document.documentElement, 'clientHeight', { value: 800 });

/** A value at rest or being animated. Setting a new one cancels the animation. */
function makeSharedValue(value: unknown) {
  let stop: (() => void) | null = null;
  return {
    get: () => value,
    set(next: unknown) {
      const wasMoving = stop !== null;
      stop?.();
      stop = null;
      const timing = next as Timing | null;
      if (typeof timing !== 'object' || timing === null || !('target' in timing)) {
        value = next;
        return;
      }
      // Animating to the current value takes no time, but the callback still runs a moment later.
      if (!wasMoving && timing.target === value) return queueMicrotask(() => timing.done?.(true));
      const timer = setTimeout(() => {
        value = timing.target;
        stop = null;
        timing.done?.(true);
      }, timing.duration);
      stop = () => {
        clearTimeout(timer);
        timing.done?.(false);
      };
    },
  };
}

/** Replaces the animation library in tests that need to know when an animation ends, not how it looks. */
export const animations = {
  default: { View },
  Easing: { in: () => null, out: () => null, cubic: null },
  useSharedValue: (value: unknown) => useState(() => makeSharedValue(value))[0],
  useAnimatedStyle: () => null,
  withSpring: (target: unknown) => target,
  withTiming: (target: unknown, { duration }: { duration: number }, done?: Timing['done']): Timing => ({
    target,
    duration,
    done,
  }),
};

export const worklets = {
  scheduleOnRN: (run: (...values: unknown[]) => void, ...values: unknown[]) => run(...values),
};
