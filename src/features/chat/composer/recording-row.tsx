import { Pressable, Text, View } from 'react-native';
import Animated, { interpolateColor, type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { useStore } from 'zustand';
import { VoiceRecordingTime } from '@/features/media/recording/voice-recording-time';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CANCEL_DISTANCE, useIsRecordingLocked, type VoiceRecorder } from './use-voice-recorder';

/** Replaces the text field: shows the duration, and the ways to end the recording. */
export function RecordingRow({ voice }: { voice: VoiceRecorder }) {
  const styles = useStyles();
  const isPaused = useStore(voice.store, (state) => state.isPaused);
  const isLocked = useIsRecordingLocked(voice);
  return (
    <View style={styles.row}>
      <View style={[styles.dot, isPaused && styles.hidden]} />
      <VoiceRecordingTime voice={voice} style={styles.time} />
      {isLocked ? (
        <LockedButtons voice={voice} isPaused={isPaused} />
      ) : (
        <CancelHint left={voice.slide.left} />
      )}
    </View>
  );
}

function CancelHint({ left }: { left: SharedValue<number> }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { textSecondary, danger } = colors;
  const colorStyle = useAnimatedStyle(() => ({
    color: interpolateColor(-left.get() / CANCEL_DISTANCE, [0, 1], [textSecondary, danger]),
  }));
  return <Animated.Text style={[styles.hint, colorStyle]}>‹ Влево — отмена</Animated.Text>;
}

function LockedButtons({ voice, isPaused }: { voice: VoiceRecorder; isPaused: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <>
      <Pressable accessibilityRole="button" style={styles.cancel} onPress={voice.cancelRecording}>
        <Text style={styles.cancelText}>ОТМЕНА</Text>
      </Pressable>
      <IconButton
        icon={isPaused ? 'play' : 'pause'}
        size={16}
        label={isPaused ? 'Продолжить запись' : 'Приостановить запись'}
        backgroundSize={36}
        backgroundColor={colors.fillSubtle}
        onPress={isPaused ? voice.resumeRecording : voice.pauseRecording}
      />
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    position: 'absolute',
    right: 44,
    bottom: 4,
    left: 12,
    height: 36,
    backgroundColor: colors.surfaceElevated,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.danger },
  hidden: { opacity: 0 },
  time: { color: colors.text, fontSize: 15, fontVariant: ['tabular-nums'] },
  hint: { flex: 1, paddingRight: 56, fontSize: 14, textAlign: 'right' },
  cancel: { flex: 1, alignItems: 'center', paddingVertical: 8 },
  cancelText: { color: colors.danger, fontSize: 14, fontWeight: '700' },
}));
