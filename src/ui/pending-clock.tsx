import { View } from 'react-native';
import Animated, { css } from 'react-native-reanimated';
import { useLoopingAnimation } from './looping-animation';
import { useTheme } from './theme/use-theme';

const LINE = 1.5;
const TURN = {
  animationName: css.keyframes({
    from: { transform: [{ rotate: '0deg' }] },
    to: { transform: [{ rotate: '360deg' }] },
  }),
  animationDuration: 1800,
  animationTimingFunction: 'linear',
} as const;

interface PendingClockProps {
  size?: number;
  color?: string;
}

/** A small clock whose hand turns while a message is being sent. */
export function PendingClock({ size = 15, color }: PendingClockProps) {
  const { colors } = useTheme();
  const ink = color ?? colors.textSecondary;
  const turn = useLoopingAnimation(TURN);
  const inner = size - 2 * LINE;
  const centre = inner / 2;
  return (
    <View
      accessible
      accessibilityLabel="Отправляется"
      style={{ width: size, height: size, borderWidth: LINE, borderColor: ink, borderRadius: size / 2 }}
    >
      <View
        style={{
          position: 'absolute',
          left: centre,
          top: centre - LINE / 2,
          width: inner * 0.3,
          height: LINE,
          backgroundColor: ink,
        }}
      />
      <Animated.View
        style={[{ position: 'absolute', width: inner, height: inner, alignItems: 'center' }, turn]}
      >
        <View style={{ marginTop: inner * 0.08, width: LINE, height: inner * 0.42, backgroundColor: ink }} />
      </Animated.View>
    </View>
  );
}
