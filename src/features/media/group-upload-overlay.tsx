import { StyleSheet, View } from 'react-native';
import { type AttachmentTransfer, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { CircularProgress } from './circular-progress';

interface GroupUploadOverlayProps {
  /** Null for an image without a transfer yet. */
  transferIds: (string | null)[];
  /** Cancels sending the images. Omitted where they can be cancelled only together with the whole post. */
  onCancel?(): void;
}

/** One progress ring for images that are sent together. An image whose upload has stopped says so itself. */
export function GroupUploadOverlay({ transferIds, onCancel }: GroupUploadOverlayProps) {
  const progress = useAttachmentTransferStore(({ transfers }) =>
    getTotalProgress(transferIds.flatMap((id) => transfers[id ?? ''] ?? [])),
  );
  if (progress === null) return null;
  return (
    <View style={styles.overlay} pointerEvents="box-none">
      <View style={styles.backdrop}>
        <CircularProgress
          progress={progress}
          size={48}
          icon={onCancel ? 'x' : 'arrow-up'}
          label="Отменить отправку"
          onPress={onCancel}
        />
      </View>
    </View>
  );
}

/** Returns null if no transfer is in progress. */
function getTotalProgress(transfers: AttachmentTransfer[]): number | null {
  const running = transfers.filter(({ status }) => status === 'in_progress');
  if (running.length === 0) return null;
  const total = running.reduce((sum, { totalBytes }) => sum + (totalBytes ?? 0), 0);
  const sent = running.reduce((sum, { completedBytes }) => sum + (completedBytes ?? 0), 0);
  return total > 0 ? sent / total : 0;
}

const styles = StyleSheet.create({
  overlay: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  backdrop: { padding: 8, borderRadius: 32, backgroundColor: 'rgba(0,0,0,0.45)' },
});
