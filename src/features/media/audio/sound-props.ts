import type { MessageAttachment } from '@/model/contents/attachments';

export interface SoundProps {
  attachment: MessageAttachment;
  /** In the colours of the user's own messages. */
  own: boolean;
  senderName?: string | null;
  senderAvatarUri?: string | null;
  selectionMode?: boolean;
  onToggleSelect?(): void;
  onLongPress?(): void;
  /** Closes a message without a text. */
  last?: boolean;
  /** In a list of its own, outside a message. */
  standalone?: boolean;
}
