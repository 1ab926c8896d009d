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

/** `place` is a chat, or one of its topics. */
export function savedPosition(place: string): ChatPosition | null {
  return accountPositions().get(place) ?? null;
}

export function savePosition(place: string, position: ChatPosition | null) {
  if (position) accountPositions().set(place, position);
  else accountPositions().delete(place);
}
