import Feather from '@expo/vector-icons/Feather';
import { useEffect, useState } from 'react';
import { type GestureResponderEvent, StyleSheet, Text, View } from 'react-native';
import { getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import { formatFileSize, type MessageAttachment } from '@/model/contents/attachments';
import { openDocument } from '@/platform/open-document';
import { IconButton } from '@/ui/icon-button';
import { ImageView } from '@/ui/image-view';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CircularProgress } from './circular-progress';
import { getDocumentHeight } from './media-sizes';
import { PressableOverlay } from './pressable-overlay';
import { type AttachmentFileState, useAttachmentFile, useDownloadWhenShown } from './use-attachment-file';
import { ensureVideoPoster, getCachedVideoPosterSync } from './video-posters';

const POSTER_SECONDS = 1;

interface AttachmentFileProps {
  attachment: MessageAttachment;
  /** Uses the colours of the user's own messages. */
  own: boolean;
  onOpenMenu?(event: GestureResponderEvent): void;
  selectionMode?: boolean;
  onToggleSelect?(): void;
  onLongPress?(): void;
  /** The last attachment of a message without text. The message time is displayed beside it. */
  last?: boolean;
  /** The only file of its message: an image may extend to the edge of the bubble. */
  isOnlyFile?: boolean;
}

/** A document, or anything sent as one. */
export function AttachmentFile(props: AttachmentFileProps) {
  return <FileCard key={props.attachment.attachmentId} {...props} />;
}

function FileCard({ attachment, own, onOpenMenu, last, isOnlyFile, ...props }: AttachmentFileProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const file = useAttachmentFile(attachment);
  const isImage = attachment.mime.startsWith('image/');
  useDownloadWhenShown(file, isImage);
  const preview = useVideoPreview(attachment, file.uri);
  /** URI of an image that failed to load. */
  const [brokenUri, setBrokenUri] = useState<string | null>(null);
  const imageUri = isImage && file.uri !== brokenUri ? file.uri : null;
  const thumbnail = preview ?? imageUri;

  const openOrDownload = async () => {
    if (file.status === 'downloading') return;
    // The file may have been deleted, or its URI revoked, while the card was shown.
    const uri = file.uri && (await getFinalAttachmentPathIfCached(attachment).catch(() => null));
    if (uri) await openDocument(uri, attachment.name, attachment.mime);
    else file.download();
  };
  const handlePress = props.selectionMode ? props.onToggleSelect : () => void openOrDownload();
  const openMenu = props.selectionMode ? props.onToggleSelect : onOpenMenu;
  return (
    <View
      style={[
        styles.card,
        { minHeight: getDocumentHeight(attachment) }, // also before its image has loaded
        thumbnail && isOnlyFile && styles.cardWithThumbnail,
        last && styles.last,
      ]}
    >
      <PressableOverlay label={attachment.name} onPress={handlePress} onLongPress={props.onLongPress} />
      {thumbnail ? (
        <View style={styles.thumbnail} pointerEvents={file.status === 'downloading' ? 'box-none' : 'none'}>
          <ImageView uri={thumbnail} onError={() => setBrokenUri(thumbnail)} />
          {preview ? <VideoBadge file={file} /> : null}
        </View>
      ) : (
        <IconBox file={file} own={own} />
      )}
      <View style={[styles.texts, onOpenMenu && styles.textsBesideMenu]} pointerEvents="none">
        <Text style={[styles.name, own && styles.ownName]} numberOfLines={2}>
          {attachment.name}
        </Text>
        <Text style={[styles.status, own && styles.ownStatus]} numberOfLines={2}>
          {formatStatus(file, attachment)}
        </Text>
      </View>
      {onOpenMenu ? (
        <IconButton
          icon="more-vertical"
          size={18}
          color={own ? colors.bubbleOwnMeta : colors.textSecondary}
          hitSlop={10}
          label="Меню файла"
          style={styles.menu}
          onPress={openMenu}
        />
      ) : null}
    </View>
  );
}

/** Returns the preview of a video: a frame from the file, or the small one in the message. */
function useVideoPreview({ attachmentId, mime, poster, thumb }: MessageAttachment, uri: string | null) {
  const isVideo = mime.startsWith('video/');
  const [generatedPoster, setGeneratedPoster] = useState(() =>
    isVideo ? getCachedVideoPosterSync(attachmentId) : null,
  );
  const source = isVideo && !generatedPoster ? uri : null;
  useEffect(() => {
    if (!source) return;
    let isCancelled = false;
    void ensureVideoPoster(attachmentId, source, POSTER_SECONDS).then((newPoster) => {
      if (!isCancelled) setGeneratedPoster(newPoster);
    });
    return () => {
      isCancelled = true;
    };
  }, [attachmentId, source]);
  const embeddedPreview = isVideo && (poster ?? thumb);
  return generatedPoster?.uri ?? (embeddedPreview ? `data:image/jpeg;base64,${embeddedPreview}` : null);
}

function formatStatus(
  { status, progress }: AttachmentFileState,
  { size, plainSize }: MessageAttachment,
): string {
  const isEmptyFile = size === 0;
  const isSizeKnown = plainSize > 0 || isEmptyFile;
  switch (status) {
    case 'downloading':
      return isSizeKnown
        ? `${formatFileSize(Math.round(progress * plainSize))} / ${formatFileSize(plainSize)}`
        : 'Скачивание…';
    case 'cancelled':
      return 'Отменено — нажмите, чтобы скачать';
    case 'failed':
      return 'Не удалось скачать — нажмите, чтобы повторить';
    default:
      return isSizeKnown ? formatFileSize(plainSize) : 'Файл';
  }
}

function getFileIcon(status: AttachmentFileState['status'], isStopped: boolean) {
  if (status === 'available' || status === 'unknown') return 'file';
  return isStopped ? 'arrow-down' : 'download';
}

function IconBox({
  file: { status, isStopped, progress, cancel },
  own,
}: {
  file: AttachmentFileState;
  own: boolean;
}) {
  const styles = useStyles();
  const { colors } = useTheme();
  const tint = own ? colors.bubbleOwnAccent : colors.accent;
  return (
    <View
      style={[styles.iconBox, own && styles.ownIconBox]}
      pointerEvents={status === 'downloading' ? 'box-none' : 'none'}
    >
      {status === 'downloading' ? (
        <CircularProgress
          progress={progress}
          size={52}
          color={tint}
          trackColor={own ? colors.bubbleOwnTrack : colors.border}
          onPress={cancel}
        />
      ) : (
        <Feather name={getFileIcon(status, isStopped)} size={24} color={tint} />
      )}
    </View>
  );
}

function VideoBadge({ file: { status, progress, cancel } }: { file: AttachmentFileState }) {
  const styles = useStyles();
  return (
    <View style={styles.badge} pointerEvents="box-none">
      {status === 'downloading' ? (
        <CircularProgress progress={progress} size={36} onPress={cancel} />
      ) : (
        <Feather name={status === 'available' ? 'play' : 'download'} size={16} color="#FFFFFF" />
      )}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { flexDirection: 'row', alignItems: 'center', gap: 10, marginBottom: 4 },
  cardWithThumbnail: { marginLeft: -12 },
  last: { marginBottom: -17 },
  iconBox: {
    width: 72,
    height: 72,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
  },
  ownIconBox: { borderColor: 'transparent', backgroundColor: colors.bubbleOwnFill },
  thumbnail: {
    width: 72,
    height: 84,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderTopLeftRadius: 14,
    borderBottomLeftRadius: 14,
    borderTopRightRadius: 4,
    borderBottomRightRadius: 4,
  },
  badge: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
  texts: { flex: 1, gap: 3 },
  textsBesideMenu: { paddingRight: 20 },
  name: { color: colors.text, fontSize: 14, fontWeight: '600' },
  ownName: { color: colors.bubbleOwnText },
  status: { color: colors.textSecondary, fontSize: 12 },
  ownStatus: { color: colors.bubbleOwnMeta },
  menu: { position: 'absolute', top: 2, right: 0 },
}));
