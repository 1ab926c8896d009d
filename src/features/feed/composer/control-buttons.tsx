import Feather from '@expo/vector-icons/Feather';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { formatPlaybackTime } from '@/model/playback-time';
import type { GlyphName } from '@/ui/glyphs';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { sendVoice, voice } from './recording';

const BUTTON = 36;

interface IconButtonProps {
  icon: GlyphName;
  label: string;
  color?: string;
  onPress(): void;
}

export function IconButton({ icon, label, color, onPress }: IconButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      style={pressFade(styles.button)}
      onPress={onPress}
    >
      <Feather name={icon} size={19} color={color ?? colors.textSecondary} />
    </Pressable>
  );
}

interface SendButtonProps {
  isSending: boolean;
  disabled: boolean;
  onPress(): void;
}

export function SendButton({ isSending, disabled, onPress }: SendButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...keepFocusOnPress}
      accessibilityRole="button"
      accessibilityLabel="Отправить"
      aria-busy={isSending}
      disabled={disabled}
      style={[styles.button, styles.send, disabled && styles.off]}
      onPress={onPress}
    >
      {isSending ? (
        <ActivityIndicator size="small" color={colors.onAccent} />
      ) : (
        <Feather name="send" size={18} color={colors.onAccent} />
      )}
    </Pressable>
  );
}

/** In place of the text while a voice is recorded. */
export function RecordingRow() {
  const styles = useStyles();
  const { colors } = useTheme();
  const seconds = useStore(voice.store, ({ durationMs }) => Math.floor(durationMs / 1000));
  return (
    <>
      <IconButton
        icon="trash-2"
        label="Удалить запись"
        color={colors.danger}
        onPress={voice.cancelRecording}
      />
      <View style={styles.recording}>
        <View style={styles.dot} />
        <Text style={styles.time}>{formatPlaybackTime(seconds)}</Text>
        <Text style={styles.hint} numberOfLines={1}>
          Идёт запись
        </Text>
      </View>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel="Отправить"
        style={pressFade([styles.button, styles.send])}
        onPress={sendVoice}
      >
        <Feather name="check" size={18} color={colors.onAccent} />
      </Pressable>
    </>
  );
}

const useStyles = makeStyles((colors) => ({
  button: {
    width: BUTTON,
    height: BUTTON,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: BUTTON / 2,
  },
  send: { backgroundColor: colors.accent },
  off: { opacity: 0.5 },
  recording: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 8, height: BUTTON },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.danger },
  time: { color: colors.text, fontSize: 15, fontVariant: ['tabular-nums'] },
  hint: { flexShrink: 1, color: colors.textSecondary, fontSize: 14 },
}));
