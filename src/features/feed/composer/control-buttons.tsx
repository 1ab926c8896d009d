import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { RecordingDot } from '@/features/media/recording/recording-dot';
import { VoiceRecordingTime } from '@/features/media/recording/voice-recording-time';
import type { GlyphName } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { sendVoice, voice } from './recording';

const BUTTON_SIZE = 36;

interface ControlButtonProps {
  icon: GlyphName;
  label: string;
  color?: string;
  onPress(): void;
}

export function ControlButton({ icon, label, color, onPress }: ControlButtonProps) {
  const { colors } = useTheme();
  return (
    <IconButton
      icon={icon}
      size={19}
      color={color ?? colors.textSecondary}
      label={label}
      backgroundSize={BUTTON_SIZE}
      onPress={onPress}
    />
  );
}

interface SendButtonProps {
  isSending: boolean;
  disabled: boolean;
  onPress(): void;
}

export function SendButton({ isSending, disabled, onPress }: SendButtonProps) {
  const { colors } = useTheme();
  return (
    <IconButton
      busy={isSending}
      icon="send"
      size={18}
      color={colors.onAccent}
      keepsFocus
      label="Отправить"
      disabled={disabled}
      backgroundSize={BUTTON_SIZE}
      backgroundColor={colors.accent}
      onPress={onPress}
    />
  );
}

/** Replaces the text field while a voice message is recorded. */
export function RecordingRow() {
  const styles = useStyles();
  const { colors } = useTheme();
  const isPaused = useStore(voice.store, (state) => state.isPaused);
  return (
    <>
      <ControlButton
        icon="trash-2"
        label="Удалить запись"
        color={colors.danger}
        onPress={voice.cancelRecording}
      />
      <View style={styles.recording}>
        <RecordingDot voice={voice} color={colors.accent} />
        <VoiceRecordingTime voice={voice} style={styles.time} />
        <Text style={styles.hint} numberOfLines={1}>
          {isPaused ? 'Запись на паузе' : 'Идёт запись'}
        </Text>
      </View>
      <IconButton
        icon="check"
        size={18}
        color={colors.onAccent}
        label="Отправить"
        backgroundSize={BUTTON_SIZE}
        backgroundColor={colors.accent}
        onPress={sendVoice}
      />
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  recording: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 8, height: BUTTON_SIZE },
  time: { color: colors.text, fontSize: 15, fontVariant: ['tabular-nums'] },
  hint: { flexShrink: 1, color: colors.textSecondary, fontSize: 14 },
}));
