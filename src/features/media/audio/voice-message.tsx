import Feather from '@expo/vector-icons/Feather';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { translucent } from '@/ui/theme/palettes';
import { useTheme } from '@/ui/theme/use-theme';
import { CircularProgress } from '../circular-progress';
import { PressableOverlay } from '../pressable-overlay';
import type { AttachmentFileState } from '../use-attachment-file';
import type { AttachmentAudioProps } from './attachment-audio-props';
import { formatVoiceTime } from './format-audio-time';
import { useAudioFile, usePlayback, usePlaybackToggle } from './use-playback';
import { useTranscript } from './use-transcript';
import { Waveform } from './waveform';

export function VoiceMessage({
  attachment,
  own,
  selectionMode,
  onToggleSelect,
  ...props
}: AttachmentAudioProps) {
  const styles = useStyles();
  const tints = useTints(own);
  const file = useAudioFile(attachment);
  const playback = usePlayback(attachment);
  const transcript = useTranscript(attachment);
  const play = usePlaybackToggle(attachment, file, {
    title: props.senderName?.trim() || (own ? 'Вы' : 'Собеседник'),
    subtitle: 'Голосовое сообщение',
    artworkUrl: props.senderAvatarUri ?? null,
    isVoice: true,
    durationSeconds: attachment.durationSeconds,
  });
  const { isPlaying, position, duration } = playback;
  return (
    <View style={[styles.message, props.last && transcript.text === null && styles.last]}>
      <View style={styles.card}>
        <PressableOverlay
          label={isPlaying ? 'Пауза' : 'Слушать голосовое сообщение'}
          onPress={selectionMode ? onToggleSelect : play}
          onLongPress={props.onLongPress}
        />
        <PlaybackIcon
          file={file}
          isPlaying={isPlaying}
          own={own}
          onCancel={selectionMode ? onToggleSelect : file.cancel}
        />
        <View style={styles.waveform} pointerEvents="none">
          <Waveform
            values={attachment.waveform ?? []}
            playedFraction={duration > 0 ? position / duration : 0}
            color={tints.active}
            unplayedColor={tints.muted}
          />
          <Text style={[styles.time, own && styles.ownTime]} numberOfLines={1}>
            {formatVoiceTime(playback, duration || attachment.durationSeconds || 0, attachment)}
          </Text>
        </View>
        <TranscriptButton
          transcript={transcript}
          own={own}
          isCentred={props.standalone}
          onPress={selectionMode ? onToggleSelect : transcript.toggle}
        />
      </View>
      {transcript.text === null ? null : (
        <Text style={[styles.transcript, own && styles.ownTranscript]} selectable>
          {transcript.text}
        </Text>
      )}
    </View>
  );
}

function useTints(own: boolean) {
  const { colors } = useTheme();
  return own
    ? { active: colors.bubbleOwnAccent, muted: colors.bubbleOwnTrack }
    : { active: colors.accent, muted: translucent(colors.accent, 0.45) };
}

function getPlaybackIcon(isPlaying: boolean, isStopped: boolean, status: AttachmentFileState['status']) {
  if (isPlaying) return 'pause';
  if (isStopped) return 'arrow-down';
  return status === 'missing' ? 'download' : 'play';
}

interface PlaybackIconProps {
  file: AttachmentFileState;
  isPlaying: boolean;
  own: boolean;
  onCancel?(): void;
}

function PlaybackIcon({
  file: { status, isStopped, progress },
  isPlaying,
  own,
  onCancel,
}: PlaybackIconProps) {
  const styles = useStyles();
  const { active, muted } = useTints(own);
  if (status === 'downloading') {
    return <CircularProgress progress={progress} color={active} trackColor={muted} onPress={onCancel} />;
  }
  const icon = getPlaybackIcon(isPlaying, isStopped, status);
  return (
    <View style={[styles.mark, own && styles.ownMark]} pointerEvents="none">
      <Feather name={icon} size={20} color={active} style={icon === 'play' && styles.play} />
    </View>
  );
}

interface TranscriptButtonProps {
  transcript: ReturnType<typeof useTranscript>;
  own: boolean;
  isCentred?: boolean;
  onPress?(): void;
}

function TranscriptButton({ transcript, own, isCentred, onPress }: TranscriptButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { active } = useTints(own);
  const isOpen = transcript.text !== null;
  return (
    <Pressable
      {...hitArea(6)}
      accessibilityRole="button"
      accessibilityLabel="Расшифровать голосовое"
      accessibilityState={{ expanded: isOpen, busy: transcript.isPending }}
      style={[
        styles.button,
        own && styles.ownButton,
        isOpen && styles.openButton,
        isCentred && styles.centredButton,
      ]}
      onPress={onPress}
    >
      {transcript.isPending ? (
        <ActivityIndicator size="small" color={active} style={styles.spinner} />
      ) : isOpen ? (
        <Feather name="x" size={14} color={colors.accent} />
      ) : (
        <Text style={[styles.buttonText, { color: active }]}>{transcript.isReady ? '✓T' : '→T'}</Text>
      )}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  message: { marginBottom: 4 },
  last: { paddingBottom: 5, marginBottom: -22 }, // the message time is beside it
  card: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  mark: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    backgroundColor: colors.fillSubtle,
  },
  ownMark: { backgroundColor: colors.bubbleOwnFill },
  play: { marginLeft: 3 },
  waveform: { flex: 1, gap: 3 },
  time: { color: colors.textSecondary, fontSize: 12 },
  ownTime: { color: colors.bubbleOwnMeta },
  button: {
    width: 34,
    height: 24,
    alignSelf: 'flex-start',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    backgroundColor: colors.fillSubtle,
  },
  ownButton: { backgroundColor: colors.bubbleOwnFill },
  openButton: { backgroundColor: '#FFFFFF' },
  centredButton: { alignSelf: 'center' },
  buttonText: { fontSize: 12, fontWeight: '700' },
  spinner: { transform: [{ scale: 0.7 }] },
  transcript: { marginTop: 6, color: colors.bubbleOtherText, fontSize: 15, lineHeight: 20 },
  ownTranscript: { color: colors.bubbleOwnText },
}));
