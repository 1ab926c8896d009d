import { perWorld } from '@/core/account-store';

/** The message that brought a song or a voice. */
export interface SongRef {
  messageId: string;
  conversationId: string;
  senderId: string | null;
  createdAt: string;
}

/** By attachment id. Whoever shows songs remembers them: they are heard and listed longer than its screen is there. */
const refs = perWorld(() => new Map<string, SongRef>());

export function rememberSongRef(attachmentId: string, ref: SongRef) {
  refs().set(attachmentId, ref);
}

export const songRefOf = (attachmentId: string): SongRef | undefined => refs().get(attachmentId);
