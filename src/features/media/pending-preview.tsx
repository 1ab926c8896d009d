import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import type { AttachmentKind } from '@/model/contents/attachments';
import { IconButton } from '@/ui/icon-button';
import { useTheme } from '@/ui/theme/use-theme';
import { PendingFile } from './pending/file';
import { PendingImage } from './pending/image';
import { PendingMusic } from './pending/music';
import { CANCEL_LABEL, type PendingAttachmentPreviewProps, type PreviewProps } from './pending/preview-props';
import { useUpload } from './pending/use-upload';
import { PendingVideo } from './pending/video';
import { PendingVideoNote } from './pending/video-note';
import { PendingVoice } from './pending/voice';
import { PressableOverlay } from './pressable-overlay';

/** Kinds displayed as a row with an icon. All others are displayed as images. */
const IS_ROW: Partial<Record<AttachmentKind, true>> = { audio: true, file: true };

const PREVIEWS: Record<AttachmentKind, (props: PreviewProps) => ReactNode> = {
  image: PendingImage,
  video: PendingVideo,
  video_note: PendingVideoNote,
  audio: PendingMusic,
  file: PendingFile,
};

/** One file of a message that is being sent. */
export function PendingAttachmentPreview(props: PendingAttachmentPreviewProps) {
  const { attachment, transferId, onRetry, onCancel } = props;
  const upload = useUpload(transferId);
  const Preview = attachment.waveform?.length ? PendingVoice : PREVIEWS[attachment.kind];
  return (
    <View>
      <Preview {...props} upload={upload} />
      {upload.isStopped ? (
        <>
          {upload.isLost ? null : <PressableOverlay label="Отправить файл ещё раз" onPress={onRetry} />}
          {onCancel ? <CancelButton isInRow={IS_ROW[attachment.kind]} onCancel={onCancel} /> : null}
        </>
      ) : null}
    </View>
  );
}

function CancelButton({ isInRow, onCancel }: { isInRow?: boolean; onCancel(): void }) {
  const { colors } = useTheme();
  return isInRow ? (
    <IconButton
      icon="trash-2"
      size={16}
      color={colors.bubbleOwnMeta}
      hitSlop={10}
      label={CANCEL_LABEL}
      style={styles.trash}
      onPress={onCancel}
    />
  ) : (
    <IconButton
      icon="x"
      size={14}
      color="#FFFFFF"
      hitSlop={6}
      label={CANCEL_LABEL}
      style={styles.discard}
      onPress={onCancel}
    />
  );
}

const styles = StyleSheet.create({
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
  trash: { position: 'absolute', top: 0, bottom: 0, right: 0, justifyContent: 'center' },
});
