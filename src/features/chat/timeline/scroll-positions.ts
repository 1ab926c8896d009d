import { perAccount } from '@/core/account-store';
import { persistAcrossReload } from '@/core/reload-state';

/** Where the user left each chat, for as long as the app runs. Chats left at their end have no entry. */
export interface ChatScrollPosition {
  /** The topmost visible entry, and the distance of its top from the top of the timeline. */
  key: string;
  top: number;
  messageId: string | null;
}

const getPositions = perAccount((): Map<string, ChatScrollPosition> => new Map(readSavedPositions()));
const readSavedPositions = persistAcrossReload('chat-positions', () => [...getPositions()]);

/** `positionKey` is a chat, or one of its topics. */
export function getScrollPosition(positionKey: string): ChatScrollPosition | null {
  return getPositions().get(positionKey) ?? null;
}

export function saveScrollPosition(positionKey: string, position: ChatScrollPosition | null) {
  if (position) getPositions().set(positionKey, position);
  else getPositions().delete(positionKey);
}
