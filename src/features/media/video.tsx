import Feather from '@expo/vector-icons/Feather';
import { useEventListener } from 'expo';
import { useVideoPlayer } from 'expo-video';
import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { canStreamAttachment } from '@/messaging/attachments/streaming';
import { formatFileSize, type MessageAttachment } from '@/model/contents/attachments';
import { formatPlaybackTime } from '@/model/playback-time';
import type { MediaViewerActions } from '@/model/types/media';
import { useVideoViewerStore } from '@/store/viewer-stores';
import { useIsCovered } from '@/ui/cover';
import { ImageView } from '@/ui/image-view';
import { useIsInView } from '@/ui/in-view';
import { MediaBlurPlaceholder } from '@/ui/media-blur-placeholder';
import { CircularProgress } from './circular-progress';
import { getVideoHeight, VIDEO_WIDTH } from './media-sizes';
import { MediaPlayBadge } from './play-badge';
import { PlayerView } from './player-view';
import { PressableOverlay } from './pressable-overlay';
import { type AttachmentFileState, useAttachmentFile, useDownloadWhenShown } from './use-attachment-file';
import { useAutoDownloadAllowed } from './use-auto-download';
import { ensureVideoPoster, getCachedVideoPosterSync, type VideoPoster } from './video-posters';

const POSTER_SECONDS = 1.2;

interface AttachmentVideoProps {
  attachment: MessageAttachment;
  maxWidth?: number;
  /** Returns the actions that the viewer offers. Called when it opens. */
  actions?(): MediaViewerActions;
  selectionMode?: boolean;
  onToggleSelect?(): void;
  onLongPress?(): void;
}

/** A video, or a short silent one that loops like a GIF. */
export function AttachmentVideo(props: AttachmentVideoProps) {
  return <VideoTile key={props.attachment.attachmentId} {...props} />;
}

/** Details taken from a frame of the video. */
interface FrameDetails {
  durationSeconds?: number;
  aspect?: number | null;
}

function VideoTile({ attachment, maxWidth = VIDEO_WIDTH, ...props }: AttachmentVideoProps) {
  const file = useAttachmentFile(attachment);
  useDownloadWhenShown(file, useAutoDownloadAllowed('video') === true);
  const poster = usePoster(attachment, file.uri);
  const [frameDetails, setFrameDetails] = useState<FrameDetails>({});

  const open = () => useVideoViewerStore.getState().open(attachment, props.actions?.());
  const streamOrDownload = () => {
    if (!file.isStopped && canStreamAttachment(attachment)) open();
    else if (file.status !== 'downloading') file.download();
  };
  const handlePress = file.uri ? open : streamOrDownload;
  const isPosterReady = file.uri !== null && poster.wasCached && !attachment.gif;
  const aspect = frameDetails.aspect ?? poster.generated?.aspect;
  return (
    <View style={[styles.box, { width: maxWidth, height: getVideoHeight(maxWidth, attachment, aspect) }]}>
      {isPosterReady ? null : (
        <MediaBlurPlaceholder
          seed={attachment.attachmentId}
          thumb={attachment.thumb}
          poster={attachment.poster}
        />
      )}
      {file.uri && attachment.gif ? <GifLoop uri={file.uri} /> : null}
      {file.uri && !attachment.gif ? (
        <>
          {poster.generated ? (
            <ImageView
              uri={poster.generated.uri}
              recyclingKey={attachment.attachmentId}
              fadeMs={poster.wasCached ? 0 : 200}
              syncDecoding={poster.wasCached}
            />
          ) : poster.hasFailed ? (
            <BubbleVideoFrame
              uri={file.uri}
              onDuration={(durationSeconds) =>
                setFrameDetails((current) => ({ ...current, durationSeconds }))
              }
              onAspect={(aspect) => setFrameDetails((current) => ({ ...current, aspect }))}
            />
          ) : null}
          <View style={[styles.centre, styles.slightlyDim]}>
            <MediaPlayBadge size={52} />
          </View>
          <Duration
            seconds={
              frameDetails.durationSeconds ||
              poster.generated?.durationSeconds ||
              attachment.durationSeconds ||
              0
            }
          />
        </>
      ) : null}
      <PressableOverlay
        label={file.uri ? 'Видео' : 'Скачать видео'}
        onPress={props.selectionMode ? props.onToggleSelect : handlePress}
        onLongPress={props.onLongPress}
      />
      {file.uri ? null : <DownloadState attachment={attachment} file={file} />}
    </View>
  );
}

/** Returns the poster of a video that is on the device. */
function usePoster({ attachmentId }: MessageAttachment, uri: string | null) {
  const [generated, setGenerated] = useState<VideoPoster | null>(() =>
    getCachedVideoPosterSync(attachmentId),
  );
  const [wasCached] = useState(generated !== null);
  const [hasFailed, setHasFailed] = useState(false);
  const isNeeded = uri !== null && generated === null && !hasFailed;
  useEffect(() => {
    if (!isNeeded) return;
    let isCancelled = false;
    void ensureVideoPoster(attachmentId, uri, POSTER_SECONDS).then((poster) => {
      if (isCancelled) return;
      setGenerated(poster);
      setHasFailed(poster === null);
    });
    return () => {
      isCancelled = true;
    };
  }, [attachmentId, uri, isNeeded]);
  return { generated, wasCached, hasFailed };
}

function DownloadState({ attachment, file }: { attachment: MessageAttachment; file: AttachmentFileState }) {
  const { status, isStopped, progress, cancel } = file;
  if (status === 'unknown') return null; // lasts only a moment: anything displayed would flash
  return (
    <View style={[styles.centre, styles.dim]} pointerEvents={status === 'downloading' ? 'box-none' : 'none'}>
      {status === 'downloading' ? (
        <CircularProgress progress={progress} size={44} onPress={cancel} />
      ) : (
        <Feather name={isStopped ? 'arrow-down' : 'play-circle'} size={36} color="#FFFFFF" />
      )}
      <View pointerEvents="none">
        <Text style={styles.caption} numberOfLines={2}>
          {formatDownloadState(file, attachment)}
        </Text>
      </View>
    </View>
  );
}

function formatDownloadState(
  { status, isStopped, progress }: AttachmentFileState,
  { plainSize, name }: MessageAttachment,
): string {
  if (isStopped) return 'Не удалось загрузить — нажмите, чтобы повторить';
  if (status === 'downloading') return `Загрузка ${Math.round(progress * 100)}%`;
  return plainSize ? formatFileSize(plainSize) : name;
}

function GifLoop({ uri }: { uri: string }) {
  const player = useVideoPlayer(uri, (newPlayer) => {
    newPlayer.loop = true;
    newPlayer.muted = true;
  });
  const box = useRef<ComponentRef<typeof View>>(null);
  const isInView = useIsInView(box);
  const isVisible = !useIsCovered() && isInView;
  // In an effect, because browsers start a player only once its view is mounted.
  useEffect(() => (isVisible ? player.play() : player.pause()), [player, isVisible]);
  return (
    <View ref={box} style={StyleSheet.absoluteFill} pointerEvents="none">
      <PlayerView player={player} uri={uri} />
      <View style={[styles.badge, styles.gif]}>
        <Text style={[styles.badgeText, styles.gifText]}>GIF</Text>
      </View>
    </View>
  );
}

interface BubbleVideoFrameProps {
  uri: string;
  onDuration(seconds: number): void;
  /** Width divided by height. */
  onAspect(aspect: number): void;
}

/** A paused player in place of a poster that could not be created. */
function BubbleVideoFrame({ uri, onDuration, onAspect }: BubbleVideoFrameProps) {
  const player = useVideoPlayer(uri, (newPlayer) => {
    newPlayer.muted = true;
  });
  useEventListener(player, 'sourceLoad', ({ duration, availableVideoTracks }) => {
    if (duration > 0) player.currentTime = Math.min(POSTER_SECONDS, duration / 2);
    const size = availableVideoTracks[0]?.size;
    if (size && size.width > 0 && size.height > 0) onAspect(size.width / size.height);
  });
  useEventListener(player, 'statusChange', ({ status }) => {
    if (status === 'readyToPlay' && player.duration > 0) onDuration(player.duration);
  });
  return <PlayerView player={player} uri={uri} />;
}

function Duration({ seconds }: { seconds: number }) {
  if (!(seconds > 0)) return null;
  return (
    <View style={[styles.badge, styles.duration]} pointerEvents="none">
      <Text style={styles.badgeText}>{formatPlaybackTime(Math.round(seconds))}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    maxWidth: '100%',
    marginBottom: 4,
    overflow: 'hidden',
    borderRadius: 12,
    backgroundColor: '#000000',
  },
  centre: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingHorizontal: 12,
  },
  slightlyDim: { backgroundColor: 'rgba(0,0,0,0.2)' },
  dim: { backgroundColor: 'rgba(0,0,0,0.35)' },
  caption: { color: '#FFFFFF', fontSize: 12, textAlign: 'center' },
  badge: {
    position: 'absolute',
    left: 8,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  duration: { bottom: 8 },
  gif: { top: 8 },
  badgeText: { color: '#FFFFFF', fontSize: 11, fontWeight: '600' },
  gifText: { fontWeight: '700' },
});
