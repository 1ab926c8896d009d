import { onPageHide } from '@/platform/app-state';
import { getActiveAccountScope, onAccountScopeChange } from '@/session/account-scope';
import { readNote, writeNote } from '@/storage/page-session';

/** Where the reader left each chat, for as long as the app runs. Chats left at their end have no entry. */
export interface ChatPosition {
  /** The topmost entry in view and how far its top lies below the top of the timeline. */
  key: string;
  top: number;
  messageId: string | null;
}

const NOTE = 'chat-positions';

/**
 * A reloaded page goes on where it was, for the same person only. The chat may be drawn before the page
 * knows who is signed in: a note that is still there then is his, since signing out removes it.
 */
function readKept(scope: string | null): Map<string, ChatPosition> {
  const kept = JSON.parse(readNote(NOTE) ?? 'null');
  return new Map(kept && (!scope || kept.scope === scope) ? kept.positions : []);
}

let positions = readKept(getActiveAccountScope());
onAccountScopeChange((scope) => {
  if (!scope) writeNote(NOTE, null);
  positions = readKept(scope);
});
onPageHide(() => {
  writeNote(NOTE, JSON.stringify({ scope: getActiveAccountScope(), positions: [...positions] }));
});

export function savedPosition(chatId: string): ChatPosition | null {
  return positions.get(chatId) ?? null;
}

export function savePosition(chatId: string, position: ChatPosition | null) {
  if (position) positions.set(chatId, position);
  else positions.delete(chatId);
}
