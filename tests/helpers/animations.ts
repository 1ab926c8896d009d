import { useState } from 'react';
import { View } from 'react-native';

interface Timing {
  target: unknown;
  duration: number;
  done?: (finished: boolean) => void;
}

/** Sheets slide in by the height of the window, which jsdom reports as 0. */
Object.defineProperty(document.documentElement, 'clientHeight', { value: 800 });

/** Creates a value that can be animated. Setting another value cancels the running animation. */
function createSharedValue(value: unknown) {
  let stop: (() => void) | null = null;
  return {
    get: () => value,
    set(newValue: unknown) {
      const wasMoving = stop !== null;
      stop?.();
      stop = null;
      const isAnimation = typeof newValue === 'object' && newValue !== null && 'target' in newValue;
      if (!isAnimation) {
        value = newValue;
        return;
      }
      const timing = newValue as Timing;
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

/** Replaces react-native-reanimated in tests that need to know when an animation ends, not how it looks. */
export const animations = {
  default: { View },
  Easing: { in: () => null, out: () => null, cubic: null },
  useSharedValue: (value: unknown) => useState(() => createSharedValue(value))[0],
  useAnimatedStyle: () => null,
  withSpring: (target: unknown) => target,
  withTiming: (target: unknown, { duration }: { duration: number }, done?: Timing['done']): Timing => ({
    target,
    duration,
    done,
  }),
};

/** Replaces react-native-worklets. */
export const worklets = {
  scheduleOnRN: (run: (...values: unknown[]) => void, ...values: unknown[]) => run(...values),
};
