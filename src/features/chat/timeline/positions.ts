import { perAccount } from '@/core/account-store';
import { noteForReload } from '@/core/notes';

/** Where the user left each chat, for as long as the app runs. Chats left at their end have no entry. */
export interface ChatPosition {
  /** The topmost visible entry, and the distance of its top from the top of the timeline. */
  key: string;
  top: number;
  messageId: string | null;
}

const accountPositions = perAccount((): Map<string, ChatPosition> => new Map(readLeft()));
const readLeft = noteForReload('chat-positions', () => [...accountPositions()]);

/** `place` is a chat, or one of its topics. */
export function savedPosition(place: string): ChatPosition | null {
  return accountPositions().get(place) ?? null;
}

export function savePosition(place: string, position: ChatPosition | null) {
  if (position) accountPositions().set(place, position);
  else accountPositions().delete(place);
}
