import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { getAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { pressFade } from '@/ui/press-fill';
import { useTheme } from '@/ui/theme/use-theme';
import { canSkipAhead, canSkipBack, skipTrack } from './tracks';

interface ControlProps {
  label: string;
  onPress(): void;
  disabled?: boolean;
  isOn?: boolean;
  children: ReactNode;
}

/** Square button of the player. */
export function Control({ label, onPress, disabled, isOn, children }: ControlProps) {
  return (
    <Pressable
      style={pressFade(styles.control)}
      disabled={disabled}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled, selected: isOn }}
      aria-pressed={isOn}
    >
      {children}
    </Pressable>
  );
}

export function PlayControl({ size, color }: { size: number; color: string }) {
  const isPlaying = useAudioPlaybackStore((state) => state.isPlaying);
  return (
    <Control label={isPlaying ? 'Пауза' : 'Продолжить'} onPress={() => getAudioController()?.toggle()}>
      <Feather name={isPlaying ? 'pause' : 'play'} size={size} color={color} />
    </Control>
  );
}

export function SkipControl({ direction, size }: { direction: 1 | -1; size: number }) {
  const { colors } = useTheme();
  const isEnabled = useAudioPlaybackStore(direction === 1 ? canSkipAhead : canSkipBack);
  return (
    <Control
      label={direction === 1 ? 'Следующая' : 'Предыдущая'}
      disabled={!isEnabled}
      onPress={() => skipTrack(direction)}
    >
      <Feather
        name={direction === 1 ? 'skip-forward' : 'skip-back'}
        size={size}
        color={isEnabled ? colors.text : colors.border}
      />
    </Control>
  );
}

/** What a tap on the button does in each mode. */
const NEXT_LOOP_LABELS = { off: 'Повторять всё', all: 'Повторять одну', one: 'Не повторять' };

interface ModeControlProps {
  size: number;
  /** A constant label. Without it, the label says what a tap does. */
  label?: string;
}

export function LoopControl({ size, label }: ModeControlProps) {
  const { colors } = useTheme();
  const mode = useAudioPlaybackStore((state) => state.loopMode);
  const isOn = mode !== 'off';
  return (
    <Control
      label={label ?? NEXT_LOOP_LABELS[mode]}
      isOn={isOn}
      onPress={() => useAudioPlaybackStore.getState().cycleLoopMode()}
    >
      <RepeatGlyph isOne={mode === 'one'} size={size} color={isOn ? colors.accent : colors.textSecondary} />
    </Control>
  );
}

export function ShuffleControl({ size, label }: ModeControlProps) {
  const { colors } = useTheme();
  const isOn = useAudioPlaybackStore((state) => state.shuffle);
  return (
    <Control
      label={label ?? (isOn ? 'Выключить случайный порядок' : 'Случайный порядок')}
      isOn={isOn}
      onPress={() => useAudioPlaybackStore.getState().toggleShuffle()}
    >
      <Feather name="shuffle" size={size} color={isOn ? colors.accent : colors.textSecondary} />
    </Control>
  );
}

/** The icon set has no "repeat one". */
function RepeatGlyph({ isOne, size, color }: { isOne: boolean; size: number; color: string }) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24">
      <Path
        d={`M17 1l4 4-4 4M3 11V9a4 4 0 0 1 4-4h14M7 23l-4-4 4-4M21 13v2a4 4 0 0 1-4 4H3${isOne ? 'M10.5 10.5l2-1.5v6' : ''}`}
        fill="none"
        stroke={color}
        strokeWidth={2}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </Svg>
  );
}

const styles = StyleSheet.create({
  control: { width: 32, height: 32, alignItems: 'center', justifyContent: 'center' },
});
