import { css } from 'react-native-reanimated';
import { useEndlessMotion } from './endless-motion';

const PULSE = {
  animationName: css.keyframes({ from: { opacity: 0.4 }, to: { opacity: 0.9 } }),
  animationDuration: 700,
  animationTimingFunction: 'ease-in-out',
  animationDirection: 'alternate',
} as const;

/** Of what stands in a place until something comes there. */
export const usePulse = () => useEndlessMotion(PULSE);
