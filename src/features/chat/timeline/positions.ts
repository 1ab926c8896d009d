import { getActiveAccountScope, onAccountScopeChange } from '@/core/account-scope';
import { perAccount } from '@/core/account-store';
import { onPageHide } from '@/platform/app-state';
import { readNote, writeNote } from '@/storage/page-session';

/** Where the reader left each chat, for as long as the app runs. Chats left at their end have no entry. */
export interface ChatPosition {
  /** The topmost entry in view and how far its top lies below the top of the timeline. */
  key: string;
  top: number;
  messageId: string | null;
}

const NOTE = 'chat-positions';

/** A reloaded page goes on where it was, for the same person only. */
function readKept(scope: string | null): Map<string, ChatPosition> {
  const kept = JSON.parse(readNote(NOTE) ?? 'null');
  return new Map(scope && kept?.scope === scope ? kept.positions : []);
}

const accountPositions = perAccount(() => readKept(getActiveAccountScope()));
onAccountScopeChange((scope) => {
  if (!scope) writeNote(NOTE, null);
});
onPageHide(() => {
  const scope = getActiveAccountScope();
  // A page that goes before it knows whose it is leaves the note to the next one.
  if (scope) writeNote(NOTE, JSON.stringify({ scope, positions: [...accountPositions()] }));
});

export function savedPosition(chatId: string): ChatPosition | null {
  return accountPositions().get(chatId) ?? null;
}

export function savePosition(chatId: string, position: ChatPosition | null) {
  if (position) accountPositions().set(chatId, position);
  else accountPositions().delete(chatId);
}
