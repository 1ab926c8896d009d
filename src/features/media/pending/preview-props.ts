import type { OutgoingAttachment } from '@/model/contents/attachments';
import type { useUpload } from './use-upload';

export const CANCEL = 'Отменить отправку';
export const FILE_UNAVAILABLE = 'Файл недоступен';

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

export type PreviewProps = PendingAttachmentPreviewProps & { upload: ReturnType<typeof useUpload> };
