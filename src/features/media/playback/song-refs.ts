import { perAccountAndMode } from '@/core/account-store';

/** The message that contains a song or a voice message. */
export interface SongRef {
  messageId: string;
  conversationId: string;
  senderId: string | null;
  createdAt: string;
}

/**
 * By attachment id. Screens that show songs record them, because songs are played and listed after the screen
 * has closed.
 */
const songRefs = perAccountAndMode(() => new Map<string, SongRef>());

export function rememberSongRef(attachmentId: string, ref: SongRef) {
  songRefs().set(attachmentId, ref);
}

export const songRefOf = (attachmentId: string): SongRef | undefined => songRefs().get(attachmentId);
