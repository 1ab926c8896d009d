import Feather from '@expo/vector-icons/Feather';
import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { finalAttachmentPath, uploadSourceFile } from '@/messaging/attachments/cache';
import { type AttachmentKind, formatFileSize, type OutgoingAttachment } from '@/model/contents/attachments';
import { formatPlaybackTime } from '@/model/playback-time';
import { storedAddress } from '@/platform/stored-files';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { IconButton } from '@/ui/icon-button';
import { Picture } from '@/ui/picture';
import { MediaBlurPlaceholder } from '@/ui/placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Waveform } from './audio/waveform';
import { CircularProgress } from './circular-progress';
import { documentHeight, pictureHeight, VIDEO_NOTE_SIZE, VIDEO_WIDTH, videoHeight } from './media-sizes';
import { songTitleOf } from './playback/tracks';
import { PressLayer } from './press-layer';
import { sentPictures, shownPictures } from './shown-pictures';
import { transferProgress } from './use-attachment-file';

const CANCEL = 'Отменить отправку';

interface PendingAttachmentPreviewProps {
  attachment: OutgoingAttachment;
  transferId: string | null;
  /** Sends again what has stopped. */
  onRetry(): void;
  /** Takes the whole message back. */
  onCancel(): void;
  maxWidth?: number;
  /** Closes a message without a text. */
  last?: boolean;
  /** For a tile of several pictures, which share one ring. */
  tileWidth?: number;
  tileHeight?: number;
  hideProgress?: boolean;
}

type PreviewProps = PendingAttachmentPreviewProps & { upload: ReturnType<typeof useUpload> };

/** One file of a message that is on its way. */
export function PendingAttachmentPreview(props: PendingAttachmentPreviewProps) {
  const { attachment, transferId, onRetry, onCancel } = props;
  const { colors } = useTheme();
  const upload = useUpload(transferId);
  const Preview = attachment.waveform?.length ? PendingVoice : PREVIEWS[attachment.kind];
  return (
    <View>
      <Preview {...props} upload={upload} />
      {upload.isStopped ? (
        <>
          <PressLayer label="Отправить файл ещё раз" onPress={onRetry} />
          {IS_ROW[attachment.kind] ? (
            <IconButton
              icon="trash-2"
              size={16}
              color={colors.bubbleOwnMeta}
              room={10}
              label={CANCEL}
              style={styles.trash}
              onPress={onCancel}
            />
          ) : (
            <IconButton
              icon="x"
              size={14}
              color="#FFFFFF"
              room={6}
              label={CANCEL}
              style={styles.discard}
              onPress={onCancel}
            />
          )}
        </>
      ) : null}
    </View>
  );
}

function useUpload(transferId: string | null) {
  const transfer = useAttachmentTransferStore(({ transfers }) => transfers[transferId ?? '']);
  const compression = useAttachmentTransferStore(({ prepare }) => prepare[transferId ?? '']);
  const status = transfer?.status;
  const isStopped = status === 'failed' || status === 'paused' || status === 'cancelled';
  const isCompressing = compression !== undefined && !isStopped;
  const sent = transferProgress(transfer);
  const plainSize = transfer?.plainSize ?? null;
  return {
    attachmentId: transfer?.attachmentId,
    isStopped,
    isCancelled: status === 'cancelled',
    isCompressing,
    progress: isCompressing ? compression.progress : sent,
    sizeText:
      plainSize === null
        ? null
        : `${formatFileSize(Math.round(sent * plainSize))} / ${formatFileSize(plainSize)}`,
  };
}

/** Others are pictures. */
const IS_ROW: Partial<Record<AttachmentKind, true>> = { audio: true, file: true };

const PREVIEWS: Record<AttachmentKind, (props: PreviewProps) => ReactNode> = {
  image: PendingPicture,
  video: PendingVideo,
  video_note: PendingVideoNote,
  audio: PendingMusic,
  file: PendingFile,
};

function PendingPicture({ attachment, upload, onCancel, hideProgress, ...size }: PreviewProps) {
  const width = size.tileWidth ?? size.maxWidth ?? VIDEO_WIDTH;
  const height = size.tileHeight ?? pictureHeight(width, attachment);
  return (
    <View style={[styles.frame, { width, height }]}>
      <MediaBlurPlaceholder seed={attachment.localUri} thumb={attachment.thumb} />
      <LocalPicture
        pickedFrom={attachment.localUri}
        name={attachment.name}
        transferId={size.transferId}
        attachmentId={upload.attachmentId}
      />
      {upload.isStopped ? (
        <StoppedVeil iconSize={20} />
      ) : hideProgress ? null : (
        <View style={styles.veil}>
          <CircularProgress progress={upload.progress} size={36} label={CANCEL} onPress={onCancel} />
          <VeilText text={upload.sizeText} />
        </View>
      )}
    </View>
  );
}

interface LocalPictureProps {
  pickedFrom: string;
  name: string;
  transferId: string | null;
  /** Once the server has given one. */
  attachmentId?: string | null;
}

function LocalPicture({ pickedFrom, name, transferId, attachmentId }: LocalPictureProps) {
  const [uri, setUri] = useState(pickedFrom);
  const [isLoaded, setLoaded] = useState(false);
  const [isGone, setGone] = useState(false);
  useEffect(() => {
    if (!isLoaded || !attachmentId) return;
    shownPictures().add(attachmentId);
    // The kept file moves when it is sent: its address ends then.
    if (uri === pickedFrom) sentPictures().set(attachmentId, uri);
  }, [isLoaded, attachmentId, uri, pickedFrom]);
  // The address of a picked file ends with the page in which it was picked. The file is kept, and moves when it has
  // reached the server.
  useEffect(() => {
    if (!isGone) return;
    const findKept = async () => {
      const kept =
        (transferId && (await storedAddress(uploadSourceFile(transferId)))) ||
        (attachmentId && (await storedAddress(finalAttachmentPath({ attachmentId, name }))));
      if (kept) setUri(kept);
    };
    void findKept();
  }, [isGone, transferId, attachmentId, name]);
  return <Picture uri={uri} onLoad={() => setLoaded(true)} onError={() => setGone(true)} />;
}

function PendingVideo({ attachment, upload, onCancel, maxWidth = VIDEO_WIDTH }: PreviewProps) {
  const box = { width: maxWidth, height: videoHeight(maxWidth, attachment) };
  const percent = Math.round(upload.progress * 100);
  return (
    <View style={[styles.frame, styles.video, box]}>
      <MediaBlurPlaceholder seed={attachment.localUri} thumb={attachment.thumb} poster={attachment.poster} />
      {upload.isStopped ? (
        <StoppedVeil iconSize={26} text={upload.isCancelled ? 'Отменено' : 'Не удалось отправить'} />
      ) : (
        <View style={styles.veil}>
          <CircularProgress progress={upload.progress} size={44} label={CANCEL} onPress={onCancel} />
          <VeilText text={`${upload.isCompressing ? 'Сжатие' : 'Загрузка'} ${percent}%`} />
        </View>
      )}
    </View>
  );
}

function PendingVideoNote({ upload, onCancel }: PreviewProps) {
  return (
    <View style={styles.note}>
      {upload.isStopped ? (
        <Feather name="arrow-up" size={22} color="#FFFFFF" />
      ) : (
        <CircularProgress progress={upload.progress} size={44} label={CANCEL} onPress={onCancel} />
      )}
    </View>
  );
}

function StoppedVeil({ iconSize, text }: { iconSize: number; text?: string }) {
  return (
    <View style={styles.veil}>
      <Feather name="arrow-up" size={iconSize} color="#FFFFFF" />
      <VeilText text={text} />
    </View>
  );
}

function VeilText({ text }: { text?: string | null }) {
  return text ? (
    <Text style={styles.veilText} numberOfLines={1}>
      {text}
    </Text>
  ) : null;
}

const textWhenStopped = ({ isStopped, isCancelled }: PreviewProps['upload']) => {
  if (isCancelled) return 'Отменено — нажмите, чтобы повторить';
  return isStopped ? 'Не удалось загрузить — нажмите, чтобы повторить' : null;
};

function soundText({ upload, attachment: { durationSeconds } }: PreviewProps): string {
  const duration = durationSeconds === undefined ? null : formatPlaybackTime(Math.round(durationSeconds));
  return textWhenStopped(upload) ?? upload.sizeText ?? duration ?? 'Загрузка…';
}

function PendingVoice(props: PreviewProps) {
  const themed = useStyles();
  const { colors } = useTheme();
  const { attachment, upload, last, onCancel } = props;
  return (
    <View style={[styles.row, styles.file, upload.isStopped ? styles.besideTrash : last && styles.lastFile]}>
      <View style={styles.voiceButton}>
        {upload.isStopped ? (
          <Feather name="arrow-up" size={20} color={colors.bubbleOwnAccent} />
        ) : (
          <CircularProgress
            progress={upload.progress}
            color={colors.bubbleOwnAccent}
            trackColor={colors.bubbleOwnTrack}
            label={CANCEL}
            onPress={onCancel}
          />
        )}
      </View>
      <View style={styles.texts}>
        <Waveform
          values={attachment.waveform ?? []}
          played={0}
          color={colors.bubbleOwnAccent}
          restColor={colors.bubbleOwnTrack}
        />
        <Text style={themed.subtitle} numberOfLines={1}>
          {soundText(props)}
        </Text>
      </View>
      {upload.isStopped ? null : (
        <View style={themed.transcription}>
          <Text style={themed.transcriptionText}>→T</Text>
        </View>
      )}
    </View>
  );
}

function PendingMusic(props: PreviewProps) {
  const themed = useStyles();
  const { colors } = useTheme();
  const { attachment, upload, last, onCancel } = props;
  return (
    <View style={[styles.row, styles.file, upload.isStopped ? styles.besideTrash : last && styles.lastFile]}>
      <View style={themed.cover}>
        <Feather name="music" size={24} color={colors.bubbleOwnAccent} style={styles.faint} />
        <View style={styles.overCover}>
          <View style={styles.darkCircle}>
            {upload.isStopped ? (
              <Feather name="arrow-up" size={20} color="#FFFFFF" />
            ) : (
              <CircularProgress
                progress={upload.progress}
                trackColor="rgba(255,255,255,0.35)"
                label={CANCEL}
                onPress={onCancel}
              />
            )}
          </View>
        </View>
      </View>
      <View style={styles.texts}>
        <Text style={themed.name} numberOfLines={1}>
          {songTitleOf(attachment)}
        </Text>
        <Text style={themed.subtitle} numberOfLines={1}>
          {soundText(props)}
        </Text>
      </View>
    </View>
  );
}

function PendingFile({ attachment, upload, last, onCancel }: PreviewProps) {
  const themed = useStyles();
  const { colors } = useTheme();
  return (
    <View
      style={[
        styles.row,
        styles.file,
        { minHeight: documentHeight(attachment) },
        last && styles.lastFile,
        upload.isStopped && styles.besideTrash,
      ]}
    >
      <View style={themed.iconBox}>
        {upload.isStopped ? (
          <Feather name="arrow-up" size={24} color={colors.bubbleOwnAccent} />
        ) : (
          <CircularProgress
            progress={upload.progress}
            size={52}
            color={colors.bubbleOwnAccent}
            trackColor={colors.bubbleOwnTrack}
            label={CANCEL}
            onPress={onCancel}
          />
        )}
      </View>
      <View style={styles.texts}>
        <Text style={themed.name} numberOfLines={2}>
          {attachment.name}
        </Text>
        <Text style={themed.subtitle} numberOfLines={2}>
          {textWhenStopped(upload) ?? upload.sizeText ?? 'Загрузка…'}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { maxWidth: '100%', overflow: 'hidden', borderRadius: 12 },
  video: { marginBottom: 4 },
  veil: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    padding: 6,
    backgroundColor: 'rgba(0,0,0,0.35)',
  },
  veilText: { color: '#FFFFFF', fontSize: 12 },
  note: {
    width: VIDEO_NOTE_SIZE,
    height: VIDEO_NOTE_SIZE,
    marginBottom: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: VIDEO_NOTE_SIZE / 2,
    backgroundColor: '#000000',
  },
  discard: {
    position: 'absolute',
    top: 6,
    right: 6,
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  // As high as the card that takes its place.
  file: { marginBottom: 4 },
  lastFile: { marginBottom: -17 },
  besideTrash: { paddingRight: 26 },
  trash: { position: 'absolute', top: 0, bottom: 0, right: 0, justifyContent: 'center' },
  texts: { flex: 1, gap: 3 },
  voiceButton: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center' },
  faint: { opacity: 0.4 },
  overCover: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  darkCircle: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
});

const useStyles = makeStyles((colors) => ({
  name: { color: colors.bubbleOwnText, fontSize: 14, fontWeight: '600' },
  subtitle: { color: colors.bubbleOwnMeta, fontSize: 12 },
  transcription: {
    width: 34,
    height: 24,
    alignSelf: 'flex-start',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    backgroundColor: colors.bubbleOwnFill,
    opacity: 0.5,
  },
  transcriptionText: { color: colors.bubbleOwnAccent, fontSize: 12, fontWeight: '700' },
  cover: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.bubbleOwnFill,
  },
  iconBox: {
    width: 64,
    height: 64,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: colors.bubbleOwnFill,
  },
}));
