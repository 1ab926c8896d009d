import { useEffect, useState } from 'react';
import { Animated, Easing, View } from 'react-native';
import { useTheme } from './theme/use-theme';

const LINE = 1.5;
const TURN_MS = 1800;

interface PendingClockProps {
  size?: number;
  color?: string;
}

/** A small clock whose hand turns while a message is on its way. */
export function PendingClock({ size = 15, color }: PendingClockProps) {
  const { colors } = useTheme();
  const ink = color ?? colors.textSecondary;
  const [turn] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const loop = Animated.loop(
      Animated.timing(turn, {
        toValue: 1,
        duration: TURN_MS,
        easing: Easing.linear,
        useNativeDriver: true,
      }),
    );
    loop.start();
    return () => loop.stop();
  }, [turn]);

  const inner = size - 2 * LINE;
  const centre = inner / 2;
  const rotate = turn.interpolate({ inputRange: [0, 1], outputRange: ['0deg', '360deg'] });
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
        style={{
          position: 'absolute',
          width: inner,
          height: inner,
          alignItems: 'center',
          transform: [{ rotate }],
        }}
      >
        <View style={{ marginTop: inner * 0.08, width: LINE, height: inner * 0.42, backgroundColor: ink }} />
      </Animated.View>
    </View>
  );
}
