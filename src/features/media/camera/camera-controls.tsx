import type Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { Pressable, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { formatPlaybackTime } from '@/model/playback-time';
import { IconButton } from '@/ui/icon-button';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useRecordingVisibility } from '../recording/use-recording-visibility';
import type { VideoRecording } from './video-recording';

interface RoundButtonProps {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  disabled?: boolean;
  onPress(): void;
}

/** Visible on any background. */
export function RoundButton({ icon, label, disabled, onPress }: RoundButtonProps) {
  return (
    <IconButton
      icon={icon}
      size={22}
      color="#FFFFFF"
      label={label}
      disabled={disabled}
      backgroundSize={44}
      backgroundColor="rgba(0,0,0,0.45)"
      onPress={onPress}
    />
  );
}

export function VideoRecordingTime({ recording }: { recording: VideoRecording }) {
  const styles = useStyles();
  useRecordingVisibility(recording);
  const time = useStore(recording.store, ({ elapsedMs }) => formatPlaybackTime(elapsedMs / 1000));
  return (
    <View style={styles.pill}>
      <View style={styles.dot} />
      <Text style={styles.time}>{time}</Text>
    </View>
  );
}

interface CaptureButtonProps {
  label: string;
  /** Outer diameter. */
  size: number;
  ringColor: string;
  discSize: number;
  color: string;
  isRecording: boolean;
  isReady: boolean;
  disabled?: boolean;
  onPress(): void;
}

export function CaptureButton({ label, size, ringColor, ...props }: CaptureButtonProps) {
  const styles = useStyles();
  const ring = { width: size, height: size, borderRadius: size / 2, borderColor: ringColor };
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={!props.isReady || props.disabled}
      style={pressFade([styles.ring, ring, !props.isReady && styles.disabled])}
      onPress={props.onPress}
    >
      <CaptureIcon {...props} squareSize={28} />
    </Pressable>
  );
}

interface CaptureIconProps {
  isRecording: boolean;
  discSize: number;
  squareSize: number;
  color: string;
}

/** A disc, or a square while a video is being recorded. */
export function CaptureIcon({ isRecording, discSize, squareSize, color }: CaptureIconProps) {
  const { colors } = useTheme();
  const size = isRecording ? squareSize : discSize;
  const shape = isRecording
    ? { borderRadius: size / 5, backgroundColor: colors.danger }
    : { borderRadius: size / 2, backgroundColor: color };
  return <View style={[{ width: size, height: size }, shape]} />;
}

const useStyles = makeStyles((colors) => ({
  disabled: { opacity: 0.35 },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 16,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.danger },
  time: { color: '#FFFFFF', fontSize: 15, fontWeight: '600', fontVariant: ['tabular-nums'] },
  ring: { alignItems: 'center', justifyContent: 'center', borderWidth: 4 },
}));
