import { View } from 'react-native';
import Animated, { css } from 'react-native-reanimated';
import { useLoopingAnimation } from './looping-animation';
import { useTheme } from './theme/use-theme';

const LINE_WIDTH = 1.5;
const ROTATION = {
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
  const rotation = useLoopingAnimation(ROTATION);
  const inner = size - 2 * LINE_WIDTH;
  const centre = inner / 2;
  return (
    <View
      accessible
      accessibilityLabel="Отправляется"
      style={{ width: size, height: size, borderWidth: LINE_WIDTH, borderColor: ink, borderRadius: size / 2 }}
    >
      <View
        style={{
          position: 'absolute',
          left: centre,
          top: centre - LINE_WIDTH / 2,
          width: inner * 0.3,
          height: LINE_WIDTH,
          backgroundColor: ink,
        }}
      />
      <Animated.View
        style={[{ position: 'absolute', width: inner, height: inner, alignItems: 'center' }, rotation]}
      >
        <View
          style={{ marginTop: inner * 0.08, width: LINE_WIDTH, height: inner * 0.42, backgroundColor: ink }}
        />
      </Animated.View>
    </View>
  );
}
