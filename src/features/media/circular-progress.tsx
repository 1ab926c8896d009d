import Feather from '@expo/vector-icons/Feather';
import { Pressable, StyleSheet } from 'react-native';
import Svg, { Circle } from 'react-native-svg';
import type { GlyphName } from '@/ui/glyphs';

interface CircularProgressProps {
  /** From 0 to 1. */
  progress: number;
  size?: number;
  strokeWidth?: number;
  color?: string;
  trackColor?: string;
  icon?: GlyphName;
  /** What a press does, in words. */
  label?: string;
  onPress?(): void;
}

/** How far a transfer has come. A press usually cancels it. */
export function CircularProgress({
  progress,
  size = 40,
  strokeWidth = 3,
  color = '#FFFFFF',
  trackColor = 'rgba(255,255,255,0.3)',
  icon = 'x',
  label = 'Отменить загрузку',
  onPress,
}: CircularProgressProps) {
  const done = Math.max(0, Math.min(1, progress));
  const middle = size / 2;
  const radius = (size - strokeWidth) / 2;
  const circumference = 2 * Math.PI * radius;
  return (
    <Pressable
      accessibilityRole={onPress ? 'button' : 'progressbar'}
      accessibilityLabel={onPress ? label : undefined}
      accessibilityValue={{ min: 0, max: 100, now: Math.round(done * 100) }}
      style={[styles.box, { width: size, height: size }]}
      disabled={!onPress}
      onPress={onPress}
    >
      <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
        <Circle
          cx={middle}
          cy={middle}
          r={radius}
          stroke={trackColor}
          strokeWidth={strokeWidth}
          fill="none"
        />
        <Circle
          cx={middle}
          cy={middle}
          r={radius}
          stroke={color}
          strokeWidth={strokeWidth}
          strokeLinecap="round"
          strokeDasharray={[circumference, circumference]}
          strokeDashoffset={circumference * (1 - done)}
          fill="none"
          transform={`rotate(-90 ${middle} ${middle})`}
        />
      </Svg>
      <Feather name={icon} size={Math.round(size * 0.42)} color={color} />
    </Pressable>
  );
}

const styles = StyleSheet.create({ box: { alignItems: 'center', justifyContent: 'center' } });
