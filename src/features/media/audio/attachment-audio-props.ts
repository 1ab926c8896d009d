import type { MessageAttachment } from '@/model/contents/attachments';

export interface AttachmentAudioProps {
  attachment: MessageAttachment;
  /** Uses the colours of the user's own messages. */
  own: boolean;
  senderName?: string | null;
  senderAvatarUri?: string | null;
  selectionMode?: boolean;
  onToggleSelect?(): void;
  onLongPress?(): void;
  /** The last attachment of a message without text. The message time is displayed beside it. */
  last?: boolean;
  /** In a separate list, outside a message. */
  standalone?: boolean;
}
