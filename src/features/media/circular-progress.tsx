import Feather from '@expo/vector-icons/Feather';
import { Pressable, StyleSheet } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { ProgressRing } from './progress-ring';

interface CircularProgressProps {
  /** From 0 to 1. */
  progress: number;
  size?: number;
  strokeWidth?: number;
  color?: string;
  trackColor?: string;
  icon?: GlyphName;
  /** What a tap does, for screen readers. */
  label?: string;
  onPress?(): void;
}

/** Ring with the progress of a transfer. A tap usually cancels it. */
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
  const percent = Math.round(Math.max(0, Math.min(1, progress)) * 100);
  return (
    <Pressable
      accessibilityRole={onPress ? 'button' : 'progressbar'}
      // Screen readers do not read the value of a button.
      accessibilityLabel={onPress ? `${label}, ${percent}%` : undefined}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={onPress ? undefined : percent}
      style={[styles.box, { width: size, height: size }]}
      disabled={!onPress}
      onPress={onPress}
    >
      <ProgressRing
        size={size}
        strokeWidth={strokeWidth}
        color={color}
        trackColor={trackColor}
        progress={progress}
      />
      <Feather name={icon} size={Math.round(size * 0.42)} color={color} />
    </Pressable>
  );
}

const styles = StyleSheet.create({ box: { alignItems: 'center', justifyContent: 'center' } });
