import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Animated, StyleSheet, Text, View } from 'react-native';
import { formatFileSize, type MessageAttachment } from '@/model/contents/attachments';
import type { MediaViewerActions } from '@/model/types/media';
import { useImageViewerStore } from '@/store/viewer-stores';
import { ImageView } from '@/ui/image-view';
import { MediaBlurPlaceholder } from '@/ui/media-blur-placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CircularProgress } from './circular-progress';
import { displayedImageIds } from './displayed-images';
import { getImageMarkerProps } from './find-image-at';
import { getImageHeight } from './media-sizes';
import { PressableOverlay } from './pressable-overlay';
import { type AttachmentFileState, useAttachmentFile, useDownloadWhenShown } from './use-attachment-file';
import { useAutoDownloadAllowed } from './use-auto-download';
import { useMediaReveal } from './use-media-reveal';

const IMAGE_WIDTH = 220;
const RING_SIZE = 40;
const SMALL_RING_SIZE = 32;
const MAX_REACTIONS = 3;

/** The images that the viewer pages through. */
export interface ImageGallery {
  attachments: MessageAttachment[];
  /** In the same order. */
  actionsByAttachment: (MediaViewerActions | null)[];
}

interface TileSize {
  /** Width of a single image; its height follows from the aspect ratio. */
  maxWidth?: number;
  /** Side length of a square. */
  size?: number;
  tileWidth?: number;
  tileHeight?: number;
}

interface TileOverlays {
  /** Number of further images without a tile. */
  overlayCount?: number;
  /** Whether this image is selected. Undefined hides the selection mark. */
  selectionTick?: boolean;
  /** Reactions to this image only. */
  reactions?: { emoji: string; count: number; isOwn: boolean }[];
}

interface AttachmentImageProps extends TileSize, TileOverlays {
  attachment: MessageAttachment;
  /** Position in an album, from 1. */
  number?: number;
  /** Returns what the viewer displays. Called when it opens. */
  gallery(): ImageGallery;
  radius?: number;
  selectionMode?: boolean;
  onToggleSelect?(): void;
  onLongPress?(): void;
}

/** A photo, or a GIF sent as an image. */
export function AttachmentImage(props: AttachmentImageProps) {
  return <ImageTile key={props.attachment.attachmentId} {...props} />;
}

function ImageTile({ attachment, number, gallery, radius = 12, ...props }: AttachmentImageProps) {
  const isGif = attachment.mime === 'image/gif';
  const file = useAttachmentFile(attachment);
  const isAutoDownloadAllowed = useAutoDownloadAllowed(isGif ? 'gif' : 'photo');
  useDownloadWhenShown(file, isAutoDownloadAllowed === true);
  const fadeIn = useImageFadeIn(attachment.attachmentId, file.uri);

  // A photo that was downloaded before and has been deleted since is not downloaded again automatically.
  const needsTapIfMissing = file.hasTransfer || isAutoDownloadAllowed === false;
  const waitsForTap = file.isStopped || (file.status === 'missing' && needsTapIfMissing);
  const open = () => {
    const { attachments, actionsByAttachment } = gallery();
    const index = attachments.findIndex(({ attachmentId }) => attachmentId === attachment.attachmentId);
    useImageViewerStore.getState().open(attachments, Math.max(0, index), actionsByAttachment);
  };
  const download = waitsForTap ? file.download : undefined;
  const handlePress = file.uri ? open : download;
  return (
    <View
      style={[styles.box, getTileSize(attachment, props), { borderRadius: radius }]}
      {...getImageMarkerProps(attachment.attachmentId)}
    >
      {fadeIn.isPreviewHidden ? null : (
        <MediaBlurPlaceholder seed={attachment.attachmentId} thumb={attachment.thumb} />
      )}
      {file.uri ? (
        <Animated.View style={[StyleSheet.absoluteFill, { opacity: fadeIn.opacity }]}>
          <ImageView
            uri={file.uri}
            recyclingKey={attachment.attachmentId}
            syncDecoding={fadeIn.wasDisplayed}
            onLoad={fadeIn.onLoad}
            onError={fadeIn.onError}
          />
        </Animated.View>
      ) : null}
      <PressableOverlay
        label={getImageLabel(Boolean(file.uri), waitsForTap, number)}
        onPress={props.selectionMode ? props.onToggleSelect : handlePress}
        onLongPress={props.onLongPress}
      />
      {file.uri || props.overlayCount ? null : (
        <DownloadState attachment={attachment} file={file} size={props} waitsForTap={waitsForTap} />
      )}
      <Overlays {...props} isGif={isGif && file.uri !== null} />
    </View>
  );
}

function getImageLabel(isDownloaded: boolean, waitsForTap: boolean, number?: number): string {
  const suffix = number ? ` ${number}` : '';
  if (isDownloaded) return `Фото${suffix}`;
  return waitsForTap ? `Скачать фото${suffix}` : `Фото${suffix} загружается`;
}

function getTileSize(attachment: MessageAttachment, { tileWidth, tileHeight, size, maxWidth }: TileSize) {
  if (tileWidth && tileHeight) return { width: tileWidth, height: tileHeight };
  if (size) return { width: size, height: size };
  const width = maxWidth ?? IMAGE_WIDTH;
  return { width, height: getImageHeight(width, attachment) };
}

/** Fades the image in over its preview. An image that was shown before appears immediately. */
function useImageFadeIn(attachmentId: string, uri: string | null) {
  const [wasDisplayed] = useState(() => displayedImageIds().has(attachmentId));
  const [loadedUri, setLoadedUri] = useState<string | null>(null);
  const { opacity, reveal, revealed } = useMediaReveal(uri);
  return {
    wasDisplayed,
    isPreviewHidden: (uri && wasDisplayed) || (revealed && loadedUri === uri),
    opacity: wasDisplayed ? 1 : opacity,
    onLoad: () => {
      displayedImageIds().add(attachmentId);
      setLoadedUri(uri);
      reveal();
    },
    onError: reveal, // the preview stays
  };
}

interface DownloadStateProps {
  attachment: MessageAttachment;
  file: AttachmentFileState;
  size: TileSize;
  waitsForTap: boolean;
}

function DownloadState({ attachment, file, size, waitsForTap }: DownloadStateProps) {
  const { colors } = useTheme();
  const { status, isStopped, progress } = file;
  const tileSide = size.tileWidth && size.tileHeight ? Math.min(size.tileWidth, size.tileHeight) : size.size;
  // Only a single image has enough space for a text.
  const text = tileSide ? null : formatDownloadState(status, progress, attachment.plainSize);
  if (status === 'unknown') return null; // lasts only a moment: anything displayed would flash
  return (
    <View style={styles.state} pointerEvents={status === 'downloading' ? 'box-none' : 'none'}>
      {waitsForTap ? (
        <Feather name="arrow-down" size={isStopped ? 20 : 22} color="#FFFFFF" />
      ) : (
        <CircularProgress
          progress={progress}
          size={tileSide ? Math.min(SMALL_RING_SIZE, tileSide * 0.6) : RING_SIZE}
          color={colors.accent}
          trackColor={colors.border}
          onPress={status === 'downloading' ? file.cancel : undefined}
        />
      )}
      {text ? <Text style={styles.stateText}>{text}</Text> : null}
    </View>
  );
}

function formatDownloadState(
  status: AttachmentFileState['status'],
  progress: number,
  plainSize: number,
): string | null {
  if (status === 'cancelled') return 'Отменено — нажмите, чтобы скачать';
  if (status === 'failed') return 'Не удалось загрузить — нажмите, чтобы повторить';
  if (status !== 'downloading' || !plainSize) return null;
  return `${formatFileSize(Math.round(progress * plainSize))} / ${formatFileSize(plainSize)}`;
}

/** Overlays on the image that do not receive taps. */
function Overlays({ overlayCount, selectionTick, reactions = [], isGif }: TileOverlays & { isGif: boolean }) {
  const themed = useStyles();
  const { colors } = useTheme();
  return (
    <>
      {overlayCount ? (
        <View style={styles.moreOverlay} pointerEvents="none">
          <Text style={styles.count}>+{overlayCount}</Text>
        </View>
      ) : isGif ? (
        <View style={styles.gif} pointerEvents="none">
          <Text style={styles.gifText}>GIF</Text>
        </View>
      ) : null}
      {selectionTick === undefined ? null : (
        <View style={[styles.tick, selectionTick && themed.ticked]} pointerEvents="none">
          {selectionTick ? <Feather name="check" size={13} color={colors.onAccent} /> : null}
        </View>
      )}
      <View style={styles.reactions} pointerEvents="none">
        {reactions.slice(0, MAX_REACTIONS).map(({ emoji, count, isOwn }) => (
          <View key={emoji} style={[themed.reaction, isOwn && themed.ownReaction]}>
            <Text style={styles.emoji}>{emoji}</Text>
            {count > 1 ? (
              <Text style={[themed.reactionCount, isOwn && themed.ownReactionCount]}>{count}</Text>
            ) : null}
          </View>
        ))}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  box: { maxWidth: '100%', overflow: 'hidden' },
  state: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 8 },
  stateText: { color: '#FFFFFF', fontSize: 12, textAlign: 'center' },
  moreOverlay: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  count: { color: '#FFFFFF', fontSize: 24, fontWeight: '700' },
  gif: {
    position: 'absolute',
    top: 8,
    left: 8,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  gifText: { color: '#FFFFFF', fontSize: 11, fontWeight: '700' },
  tick: {
    position: 'absolute',
    top: 6,
    right: 6,
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: '#FFFFFF',
    borderRadius: 11,
    backgroundColor: 'rgba(0,0,0,0.25)',
  },
  reactions: { position: 'absolute', bottom: 6, left: 6, flexDirection: 'row', gap: 4 },
  emoji: { fontSize: 13, lineHeight: 17 },
});

const useStyles = makeStyles((colors) => ({
  ticked: { borderColor: colors.accent, backgroundColor: colors.accent },
  reaction: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 3,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 11,
    backgroundColor: colors.bubbleOther,
  },
  ownReaction: { backgroundColor: colors.accent },
  reactionCount: { color: colors.bubbleOtherText, fontSize: 11, fontWeight: '700' },
  ownReactionCount: { color: colors.onAccent },
}));
