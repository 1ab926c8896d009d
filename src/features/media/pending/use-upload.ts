import { formatFileSize } from '@/model/contents/attachments';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { getTransferProgress } from '../use-attachment-file';

export function useUpload(transferId: string | null) {
  const transfer = useAttachmentTransferStore(({ transfers }) => transfers[transferId ?? '']);
  const compression = useAttachmentTransferStore(({ prepare }) => prepare[transferId ?? '']);
  const status = transfer?.status;
  const isStopped = status === 'failed' || status === 'paused' || status === 'cancelled';
  const isCompressing = compression !== undefined && !isStopped;
  const uploadProgress = getTransferProgress(transfer);
  const plainSize = transfer?.plainSize ?? null;
  return {
    attachmentId: transfer?.attachmentId,
    isStopped,
    isCancelled: status === 'cancelled',
    /** The file existed only in a page that was closed, or has been deleted. */
    isLost: transfer?.errorMessage === 'Source file not found',
    isCompressing,
    progress: isCompressing ? compression.progress : uploadProgress,
    sizeText:
      plainSize === null
        ? null
        : `${formatFileSize(Math.round(uploadProgress * plainSize))} / ${formatFileSize(plainSize)}`,
  };
}
