import type { OutgoingAttachment } from '@/model/contents/attachments';
import type { useUpload } from './use-upload';

export const CANCEL = 'Отменить отправку';
export const LOST = 'Файл недоступен';

export interface PendingAttachmentPreviewProps {
  attachment: OutgoingAttachment;
  transferId: string | null;
  /** Sends again what has stopped. */
  onRetry(): void;
  /** Somebody does not want to send it. */
  onCancel?(): void;
  maxWidth?: number;
  /** Closes a message without a text. */
  last?: boolean;
  /** For a tile of several pictures, which share one ring. */
  tileWidth?: number;
  tileHeight?: number;
  hideProgress?: boolean;
}

export type PreviewProps = PendingAttachmentPreviewProps & { upload: ReturnType<typeof useUpload> };
