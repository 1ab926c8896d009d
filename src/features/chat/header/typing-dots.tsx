import { View } from 'react-native';
import Animated, { css } from 'react-native-reanimated';
import { useLoopingAnimation } from '@/ui/looping-animation';
import { useTheme } from '@/ui/theme/use-theme';

const DOTS = [0, 1, 2];
const DELAY_MS = 150;
const PULSE = {
  animationName: css.keyframes({
    from: { opacity: 0.3, transform: [{ translateY: 0 }] },
    to: { opacity: 1, transform: [{ translateY: -3 }] },
  }),
  animationDuration: 450,
  animationTimingFunction: 'ease-in-out',
  animationDirection: 'alternate',
  animationFillMode: 'backwards',
} as const;

/** Three dots that pulse one after the other. */
export function TypingDots({ color }: { color?: string }) {
  const { colors } = useTheme();
  return (
    <View style={{ flexDirection: 'row', gap: 3 }} aria-hidden>
      {DOTS.map((dot) => (
        <Dot key={dot} delay={dot * DELAY_MS} color={color ?? colors.accent} />
      ))}
    </View>
  );
}

function Dot({ delay, color }: { delay: number; color: string }) {
  const pulse = useLoopingAnimation({ ...PULSE, animationDelay: delay });
  return <Animated.View style={[{ width: 4, height: 4, borderRadius: 2, backgroundColor: color }, pulse]} />;
}
