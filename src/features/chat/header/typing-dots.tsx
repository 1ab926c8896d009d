import { useEffect, useState } from 'react';
import { Animated, Easing, View } from 'react-native';
import { useTheme } from '@/ui/theme/use-theme';

const DOTS = [0, 1, 2];
const DELAY_MS = 150;
const PULSE_MS = 450;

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
  const [progress] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const move = (toValue: number) =>
      Animated.timing(progress, {
        toValue,
        duration: PULSE_MS,
        easing: Easing.inOut(Easing.ease),
        useNativeDriver: true,
      });
    const pulse = Animated.sequence([
      Animated.delay(delay),
      Animated.loop(Animated.sequence([move(1), move(0)])),
    ]);
    pulse.start();
    return () => pulse.stop();
  }, [progress, delay]);
  return (
    <Animated.View
      style={{
        width: 4,
        height: 4,
        borderRadius: 2,
        backgroundColor: color,
        opacity: progress.interpolate({ inputRange: [0, 1], outputRange: [0.3, 1] }),
        transform: [{ translateY: progress.interpolate({ inputRange: [0, 1], outputRange: [0, -3] }) }],
      }}
    />
  );
}
