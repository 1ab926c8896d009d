import { View } from 'react-native';
import { ownUserId } from '@/core/current-account';
import { AttachmentAudio } from '@/features/media/audio/attachment-audio';
import { AttachmentFile } from '@/features/media/file';
import { GroupUploadOverlay } from '@/features/media/group-upload-overlay';
import { AttachmentImage } from '@/features/media/image';
import { buildMosaic, MOSAIC_GAP } from '@/features/media/mosaic';
import { PendingAttachmentPreview } from '@/features/media/pending-preview';
import { AttachmentVideo } from '@/features/media/video';
import { AttachmentVideoNote } from '@/features/media/video-note';
import {
  isAudioAttachment,
  isImageAttachment,
  isVideoAttachment,
  isVideoNoteAttachment,
  type MessageAttachment,
  type OutgoingAttachment,
} from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { makeStyles } from '@/ui/theme/make-styles';
import { openMessageMenu } from '../actions/open-menu';
import { removeUnsentFiles, retryMessage } from '../actions/pending';
import { canSelectImages, isImageSelected, toggleImageSelected, toggleSelected } from '../actions/select';
import { getGalleryForRow, viewerActions } from '../actions/viewer-actions';
import {
  BUBBLE_PADDING,
  getMediaWidth,
  useBubbleMaxWidth,
  useVideoNoteMaxWidth,
} from '../bubble/bubble-width';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';
import { MetaRow } from '../bubble/meta-row';
import { useLongPressToSelect } from '../bubble/use-row-press-handlers';
import { useChatState, useChatView } from '../chat-view';
import { getFileReactions, groupReactions } from '../rows/reactions';
import { getAuthorLabel } from '../rows/reply-quote';
import {
  type AnyFile,
  getFilesHeight,
  getImageWidth,
  getMediaLayout,
  getMosaicWidth,
  hasVideoNote,
  isLoneVideoNote,
} from './media-layout';
import { getTextLinesHeight, TextLines } from './text-lines';

const DOCUMENT_WIDTH = 280;

export const filesRenderer: MessageRenderer = {
  Body: FilesBody,
  height(row, width) {
    const layout = getMediaLayout(row);
    const text = layout.hasText ? getTextLinesHeight(row, width) : 0;
    return getFilesHeight(layout, getMediaWidth(width + BUBBLE_PADDING)) + text;
  },
  isBare: isLoneVideoNote,
  shape(row) {
    const { isWide, isAtTop, hasTimeOverlay } = getMediaLayout(row);
    return {
      isMediaWide: isWide,
      hasSenderOverlay: isAtTop,
      hasTimeOverlay,
      isUnlimited: hasVideoNote(row),
    };
  },
};

function FilesBody(props: ContentProps) {
  const styles = useStyles();
  const { row, ownSide, hasAvatar = false } = props;
  const bubbleWidth = useBubbleMaxWidth(hasAvatar);
  const width = getMediaWidth(bubbleWidth);
  const minWidth = Math.min(DOCUMENT_WIDTH, bubbleWidth - BUBBLE_PADDING);
  const { images, others, isAtTop, isAtSides, hasTimeOverlay, hasText } = getMediaLayout(row);
  const endsWithFile = !hasText && !hasTimeOverlay && !row.errorMessage;
  return (
    <>
      <View
        style={[
          isAtTop && styles.atTop,
          isAtSides && styles.atSides,
          hasTimeOverlay && !row.errorMessage && styles.atBottom,
          others.some((file) => !isVideoNoteAttachment(file)) && { minWidth },
        ]}
      >
        {images.length > 0 ? (
          <View style={hasText && styles.aboveText}>
            {images.length > 1 ? (
              <Mosaic {...props} images={images} width={getMosaicWidth(width)} />
            ) : (
              <File {...props} file={images[0]!} maxWidth={getImageWidth(width)} />
            )}
            {hasTimeOverlay ? (
              <View style={styles.time}>
                <MetaRow row={row} ownSide={ownSide} floating />
              </View>
            ) : null}
          </View>
        ) : null}
        {others.map((file, index) => (
          <View key={getFileKey(file)} style={isAtSides && !isVideoAttachment(file) && styles.awayFromSides}>
            <File
              {...props}
              file={file}
              maxWidth={getImageWidth(width)}
              last={endsWithFile && index === others.length - 1}
            />
          </View>
        ))}
      </View>
      {hasText ? <TextLines row={row} ownSide={ownSide} /> : null}
    </>
  );
}

const getFileKey = (file: AnyFile) => ('attachmentId' in file ? file.attachmentId : file.localUri);

/** Several images in rows. While uploading they share one progress ring. */
function Mosaic({ images, width, ...props }: ContentProps & { images: AnyFile[]; width: number }) {
  const styles = useStyles();
  const view = useChatView();
  const { row } = props;
  return (
    <View style={[styles.mosaic, { width }]}>
      {buildMosaic(images.length, width).map(({ start, count, widths, height }) => (
        <View key={start} style={styles.mosaicRow}>
          {images.slice(start, start + count).map((file, index) => (
            <File
              key={getFileKey(file)}
              {...props}
              file={file}
              number={start + index + 1}
              tileWidth={widths[index]}
              tileHeight={height}
            />
          ))}
        </View>
      ))}
      {row.pendingAttachments.length > 0 ? (
        <GroupUploadOverlay
          transferIds={images.map((file) => getTransferId(row, file))}
          onCancel={() => void removeUnsentFiles(view, row, row.pendingAttachments.filter(isImageAttachment))}
        />
      ) : null}
    </View>
  );
}

interface FileProps extends ContentProps {
  file: AnyFile;
  maxWidth?: number;
  /** Position in a mosaic, starting at 1. */
  number?: number;
  /** Size of a tile in a mosaic. */
  tileWidth?: number;
  tileHeight?: number;
  /** The last file of a message without text. */
  last?: boolean;
}

function File({ file, ...props }: FileProps) {
  return 'attachmentId' in file ? (
    <SentFile {...props} attachment={file} />
  ) : (
    <UnsentFile {...props} attachment={file} />
  );
}

function getTransferId({ pendingAttachments, attachmentTransferIds }: MessageRow, file: AnyFile) {
  const files: AnyFile[] = pendingAttachments;
  return attachmentTransferIds[files.indexOf(file)] ?? null;
}

function UnsentFile({
  row,
  attachment,
  ...size
}: Omit<FileProps, 'file'> & { attachment: OutgoingAttachment }) {
  const view = useChatView();
  return (
    <PendingAttachmentPreview
      {...size}
      attachment={attachment}
      transferId={getTransferId(row, attachment)}
      hideProgress={size.tileWidth !== undefined}
      onRetry={() => void retryMessage(view, row)}
      onCancel={() => void removeUnsentFiles(view, row, [attachment])}
    />
  );
}

type SentFileProps = Omit<FileProps, 'file'> & { attachment: MessageAttachment };

export function SentFile({ row, ownSide, hasAvatar = false, attachment, last, ...size }: SentFileProps) {
  const view = useChatView();
  const selectionMode = useChatState((state) => state.selectedIds !== null);
  const videoNoteMaxWidth = useVideoNoteMaxWidth(hasAvatar);
  const startSelecting = useLongPressToSelect(row);
  const sender = useChatState(({ detail, people }) => getAuthorLabel(row, detail, people));
  const avatar = useChatState(({ people }) => (row.isOwn ? null : people.avatars[row.senderId ?? '']));
  const pressProps = {
    selectionMode,
    onToggleSelect: () => toggleSelected(view, row),
    onLongPress: selectionMode ? undefined : startSelecting,
  };
  const isSelected = useChatState((state) => isImageSelected(state, row, attachment.attachmentId));
  if (isImageAttachment(attachment)) {
    const isTile = size.tileWidth !== undefined;
    const isSelectable = isTile && selectionMode && canSelectImages(row);
    return (
      <AttachmentImage
        {...pressProps}
        {...size}
        attachment={attachment}
        gallery={() => getGalleryForRow(view, row)}
        reactions={
          isTile ? groupReactions(getFileReactions(row, attachment.attachmentId), ownUserId()) : undefined
        }
        selectionTick={isSelectable ? isSelected : undefined}
        onToggleSelect={
          isSelectable
            ? () => toggleImageSelected(view, row, attachment.attachmentId)
            : pressProps.onToggleSelect
        }
      />
    );
  }
  if (isAudioAttachment(attachment)) {
    return (
      <AttachmentAudio
        {...pressProps}
        attachment={attachment}
        own={ownSide}
        senderName={sender}
        senderAvatarUri={avatar}
        last={last}
      />
    );
  }
  if (isVideoNoteAttachment(attachment)) {
    return <AttachmentVideoNote {...pressProps} attachment={attachment} expandedWidth={videoNoteMaxWidth} />;
  }
  if (isVideoAttachment(attachment)) {
    const actions = row.messageId ? () => viewerActions(view, row, attachment) : undefined;
    return <AttachmentVideo {...pressProps} {...size} attachment={attachment} actions={actions} />;
  }
  return (
    <AttachmentFile
      {...pressProps}
      attachment={attachment}
      own={ownSide}
      last={last}
      isOnlyFile={row.attachments.length === 1}
      onOpenMenu={({ nativeEvent }) => openMessageMenu(view, row, nativeEvent)}
    />
  );
}

const useStyles = makeStyles(() => ({
  atTop: { marginTop: -3 },
  atSides: { marginHorizontal: -7 },
  atBottom: { marginBottom: -5 },
  awayFromSides: { marginHorizontal: 7 },
  aboveText: { marginBottom: 4 },
  time: { position: 'absolute', right: 6, bottom: 6 },
  mosaic: { gap: MOSAIC_GAP, marginBottom: 2, overflow: 'hidden', borderRadius: 12 },
  mosaicRow: { flexDirection: 'row', gap: MOSAIC_GAP },
}));
