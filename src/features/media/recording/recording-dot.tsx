import { View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import type { VoiceRecording } from './voice-recording';

/** Red dot while recording. Becomes a button to resume while paused. */
export function RecordingDot({ voice, color }: { voice: VoiceRecording; color: string }) {
  const styles = useStyles();
  const isPaused = useStore(voice.store, (state) => state.isPaused);
  if (!isPaused) return <View style={styles.dot} />;
  return (
    <IconButton
      icon="play"
      size={16}
      color={color}
      hitSlop={10}
      label="Продолжить запись"
      onPress={voice.resumeRecording}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.danger },
}));
