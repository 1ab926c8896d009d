import { useEventListener } from 'expo';
import { useVideoPlayer } from 'expo-video';
import { useEffect, useLayoutEffect, useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { MessageAttachment } from '@/model/contents/attachments';
import { formatPlaybackTime } from '@/model/playback-time';
import { useVideoNotePlaybackStore } from '@/store/audio-focus';
import { useEscapeKey } from '@/ui/back-press';
import { MediaBlurPlaceholder } from '@/ui/media-blur-placeholder';
import { isMouseDevice } from '@/ui/pointer';
import { useTheme } from '@/ui/theme/use-theme';
import { CircularProgress } from './circular-progress';
import { VIDEO_NOTE_SIZE } from './media-sizes';
import { MediaPlayBadge } from './play-badge';
import { PlayerView } from './player-view';
import { PressableOverlay } from './pressable-overlay';
import { ProgressRing } from './progress-ring';
import { type AttachmentFileState, useAttachmentFile, useDownloadWhenShown } from './use-attachment-file';
import { useAutoDownloadAllowed } from './use-auto-download';

const RING_WIDTH = 3;
const CLOSE_SIZE = 30;
/** Inset from the corner of a square to the rim of its inscribed circle, as a fraction of the side. */
const CORNER_TO_RIM = (1 - Math.SQRT1_2) / 2;
const TIME_UPDATE_INTERVAL_SECONDS = 0.1;

interface AttachmentVideoNoteProps {
  attachment: MessageAttachment;
  /** Maximum width while playing. */
  expandedWidth: number;
  selectionMode?: boolean;
  onToggleSelect?(): void;
  onLongPress?(): void;
}

/** A round video that plays in place. */
export function AttachmentVideoNote(props: AttachmentVideoNoteProps) {
  return <VideoNote key={props.attachment.attachmentId} {...props} />;
}

/** A paused note stays expanded. */
type Mode = 'idle' | 'playing' | 'paused';

function VideoNote({ attachment, expandedWidth, ...props }: AttachmentVideoNoteProps) {
  const { attachmentId, thumb, poster } = attachment;
  const { colors } = useTheme();
  const file = useAttachmentFile(attachment);
  useDownloadWhenShown(file, useAutoDownloadAllowed('videoNote') === true);
  const [mode, setMode] = useAudioFocus(attachmentId);
  const [position, setPosition] = useState(0);
  const [duration, setDuration] = useState(0);
  const total = duration || attachment.durationSeconds || 0;

  const isActive = mode !== 'idle';
  useEscapeKey(isActive && isMouseDevice(), () => setMode('idle'), /* keepsLayout */ false);
  const size = isActive ? Math.max(VIDEO_NOTE_SIZE, expandedWidth) : VIDEO_NOTE_SIZE;
  const toggle = () => setMode(mode === 'playing' ? 'paused' : 'playing');
  const download = file.status === 'downloading' ? undefined : file.download;
  const handlePress = file.uri ? toggle : download;
  return (
    <View style={[styles.square, { width: size, height: size }]}>
      <View style={[styles.circle, { width: size, height: size, borderRadius: size / 2 }]}>
        {thumb || poster ? <MediaBlurPlaceholder seed={attachmentId} thumb={thumb} poster={poster} /> : null}
        {file.uri ? (
          <NotePlayer
            uri={file.uri}
            mode={mode}
            onDuration={setDuration}
            onTime={setPosition}
            onPause={() => setMode('paused')}
            onEnd={() => setMode('idle')}
          />
        ) : null}
        <PressableOverlay
          label={file.uri ? 'Видеосообщение' : 'Скачать видеосообщение'}
          onPress={props.selectionMode ? props.onToggleSelect : handlePress}
          onLongPress={props.onLongPress}
        />
        {mode === 'playing' ? null : <Overlay file={file} isDimmed={Boolean(file.uri || thumb || poster)} />}
      </View>
      {isActive ? (
        <ProgressRing
          size={size}
          strokeWidth={RING_WIDTH}
          color={colors.accent}
          progress={total > 0 ? position / total : 0}
        />
      ) : null}
      {total > 0 ? <TimeLabel seconds={isActive ? total - position : total} /> : null}
      {isActive ? <CloseButton noteSize={size} onPress={() => setMode('idle')} /> : null}
    </View>
  );
}

/** Plays one sound at a time in the whole app: anything else that starts playing stops this note. */
function useAudioFocus(attachmentId: string) {
  const [mode, setMode] = useState<Mode>('idle');
  const isOtherPlaying = useVideoNotePlaybackStore(
    ({ playingAttachmentId }) => playingAttachmentId !== null && playingAttachmentId !== attachmentId,
  );
  if (isOtherPlaying && mode !== 'idle') setMode('idle');
  const updateMode = (newMode: Mode) => {
    const { play, stop } = useVideoNotePlaybackStore.getState();
    if (newMode === 'playing') play(attachmentId);
    else stop(attachmentId);
    // On phones, the pause at the end is reported after the end.
    setMode((current) => (newMode === 'paused' && current === 'idle' ? current : newMode));
  };
  return [mode, updateMode] as const;
}

interface NotePlayerProps {
  uri: string;
  mode: Mode;
  onDuration(seconds: number): void;
  onTime(seconds: number): void;
  /** Called when something else pauses the player, such as a call. */
  onPause(): void;
  onEnd(): void;
}

function NotePlayer({ uri, mode, onDuration, onTime, onPause, onEnd }: NotePlayerProps) {
  const player = useVideoPlayer(uri);
  useEventListener(player, 'statusChange', () => onDuration(player.duration || 0));
  useEventListener(player, 'timeUpdate', ({ currentTime }) => onTime(currentTime));
  useEventListener(player, 'playToEnd', onEnd);
  useEventListener(player, 'playingChange', ({ isPlaying }) => {
    if (!isPlaying && mode === 'playing') onPause();
  });
  useEffect(() => {
    if (mode === 'playing') return player.play();
    player.pause();
    if (mode === 'idle') player.currentTime = 0;
  }, [player, mode]);
  // Stops the updates before the player is released, because its timer would keep running.
  useLayoutEffect(() => {
    if (mode === 'idle') return;
    player.timeUpdateEventInterval = TIME_UPDATE_INTERVAL_SECONDS;
    return () => {
      player.timeUpdateEventInterval = 0;
    };
  }, [player, mode]);
  return <PlayerView player={player} uri={uri} />;
}

function Overlay({
  file: { status, isStopped, progress, cancel },
  isDimmed,
}: {
  file: AttachmentFileState;
  isDimmed: boolean;
}) {
  return (
    <View
      style={[styles.overlay, isDimmed && styles.dim]}
      pointerEvents={status === 'downloading' ? 'box-none' : 'none'}
    >
      {status === 'downloading' ? (
        <CircularProgress progress={progress} onPress={cancel} />
      ) : status === 'unknown' ? null : (
        <MediaPlayBadge size={44} icon={isStopped ? 'arrow-down' : 'play'} />
      )}
    </View>
  );
}

function TimeLabel({ seconds }: { seconds: number }) {
  return (
    <View style={styles.time} pointerEvents="none">
      <Text style={styles.timeText}>{formatPlaybackTime(Math.round(seconds))}</Text>
    </View>
  );
}

/** Centred on the rim, at the upper right. */
function CloseButton({ noteSize, onPress }: { noteSize: number; onPress(): void }) {
  const inset = noteSize * CORNER_TO_RIM - CLOSE_SIZE / 2;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel="Закрыть видеосообщение"
      style={[styles.close, { top: inset, right: inset }]}
      onPress={onPress}
    >
      <MediaPlayBadge icon="x" size={CLOSE_SIZE} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  square: { marginBottom: 4 },
  circle: { overflow: 'hidden', backgroundColor: '#000000' },
  overlay: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  dim: { backgroundColor: 'rgba(0,0,0,0.25)' },
  time: {
    position: 'absolute',
    bottom: 10,
    alignSelf: 'center',
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  timeText: { color: '#FFFFFF', fontSize: 11, fontWeight: '600' },
  close: { position: 'absolute' },
});
