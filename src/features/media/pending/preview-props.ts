import type { OutgoingAttachment } from '@/model/contents/attachments';
import type { useUpload } from './use-upload';

export const CANCEL_LABEL = 'Отменить отправку';
export const FILE_UNAVAILABLE = 'Файл недоступен';

/** Props of `PendingAttachmentPreview`, which lays the retry button over a stopped upload of any kind. */
export interface PendingAttachmentPreviewProps {
  attachment: OutgoingAttachment;
  transferId: string | null;
  /** Retries an upload that has stopped. */
  onRetry(): void;
  /** Cancels the upload. */
  onCancel?(): void;
  maxWidth?: number;
  /** The last attachment of a message without text. The message time is displayed beside it. */
  last?: boolean;
  /** Size of a tile among several images, which share one progress ring. */
  tileWidth?: number;
  tileHeight?: number;
  hideProgress?: boolean;
}

/** Props of the preview for one kind of file, such as `PendingImage`. */
export type PreviewProps = PendingAttachmentPreviewProps & { upload: ReturnType<typeof useUpload> };
