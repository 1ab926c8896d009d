import { css } from 'react-native-reanimated';
import { useLoopingAnimation } from './looping-animation';

const PULSE = {
  animationName: css.keyframes({ from: { opacity: 0.4 }, to: { opacity: 0.9 } }),
  animationDuration: 700,
  animationTimingFunction: 'ease-in-out',
  animationDirection: 'alternate',
} as const;

/** Returns the animation of a placeholder for content that is still loading. */
export const usePulse = () => useLoopingAnimation(PULSE);
