import { getReadCursors, markConversationRead } from '@/api/messages-api';
import { onAccountScopeChange } from '@/core/account-scope';
import { createDevLogger } from '@/core/dev-logger';
import { forThisAccount, isDecoyMode } from '@/core/this-account';
import type { ReadCursor } from '@/model/types/messages';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useUnreadStore } from '@/store/unread-store';
import { parseSequence } from './chain';
import { UNREAD_REFRESH_DELAY_MS } from './constants';
import type { PeerReadCursor, ReadActions, Slice } from './types';

const log = createDevLogger('message-store');

/** The furthest mark this device has sent for each chat, so that its own echo is no news. */
const ownReadMarks = new Map<string, bigint>();
// Two accounts of one device can be in the same chat, and have read different parts of it.
onAccountScopeChange(() => ownReadMarks.clear());

let unreadRefreshTimer: ReturnType<typeof setTimeout> | undefined;

export function noteOwnRead(conversationId: string, sequence: string): void {
  const position = parseSequence(sequence);
  if (position === null) return;
  if (position > (ownReadMarks.get(conversationId) ?? -1n)) ownReadMarks.set(conversationId, position);
}

/** How far this device has told the server that its user has read. */
export const ownReadMark = (conversationId: string): bigint | null =>
  ownReadMarks.get(conversationId) ?? null;

export function isOwnReadEcho(conversationId: string, sequence: string): boolean {
  const mark = ownReadMarks.get(conversationId);
  const position = parseSequence(sequence);
  return mark !== undefined && position !== null && position <= mark;
}

async function sendReadMark(conversationId: string, sequence: string): Promise<void> {
  if (isDecoyMode()) return; // the server knows nothing of these chats
  noteOwnRead(conversationId, sequence);
  try {
    await markConversationRead(conversationId, { sequence });
  } catch (error) {
    // The next mark of the chat goes further anyway; the device shows it read already.
    log('read mark not sent', { conversationId, error });
    return;
  }
  clearTimeout(unreadRefreshTimer);
  unreadRefreshTimer = setTimeout(
    () => void useUnreadStore.getState().refresh('chat_opened'),
    UNREAD_REFRESH_DELAY_MS,
  );
}

/** Marks a chat read up to a message while some further down are still unread. */
export function markConversationReadProgressive(
  conversationId: string,
  sequence: string,
  remainingUnread: number,
): void {
  const list = useConversationListStore.getState();
  const ignore = (error: unknown) => log('unread state not stored', { conversationId, error });
  list.setUnreadCount(conversationId, remainingUnread).catch(ignore);
  if (remainingUnread === 0) list.setUnreadMention(conversationId, false).catch(ignore);
  void sendReadMark(conversationId, sequence);
}

/** The chat counts as read at once; the server hears of it behind. */
export function markConversationReadLocalFirst(conversationId: string, sequence: string): void {
  markConversationReadProgressive(conversationId, sequence, 0);
}

type Cursors = Record<string, Record<string, ReadCursor>>;

/** Cursors only move forward. Returns the same object when none did. */
export function advanceReadCursors(cursors: Cursors, updates: PeerReadCursor[]): Cursors {
  let next = cursors;
  for (const { conversationId, userId, sequence, readAt } of updates) {
    const position = parseSequence(sequence);
    const held = next[conversationId]?.[userId];
    if (position === null || (held && position <= (parseSequence(held.lastReadSeq) ?? -1n))) continue;
    next = {
      ...next,
      [conversationId]: { ...next[conversationId], [userId]: { lastReadSeq: sequence, readAt } },
    };
  }
  return next;
}

export const createReadSlice: Slice<ReadActions> = (set, get) => ({
  async loadReadCursors(conversationId) {
    if (isDecoyMode()) return;
    try {
      const before = get().readCursorsByConversation[conversationId];
      const entries = await forThisAccount(getReadCursors(conversationId));
      const cursors: Record<string, ReadCursor> = {};
      for (const { userId, lastReadSeq, readAt } of entries) {
        if (lastReadSeq !== null) cursors[userId] = { lastReadSeq, readAt };
      }
      set(({ readCursorsByConversation: known }) => {
        // What was read while the answer was under way may be missing in it.
        const readSince = Object.entries(known[conversationId] ?? {})
          .filter(([userId, cursor]) => cursor !== before?.[userId])
          .map(([userId, { lastReadSeq, readAt }]) => ({
            conversationId,
            userId,
            sequence: lastReadSeq,
            readAt,
          }));
        const told = { ...known, [conversationId]: cursors };
        return { readCursorsByConversation: advanceReadCursors(told, readSince) };
      });
    } catch (error) {
      log('loadReadCursors failed', { conversationId, error });
    }
  },

  applyPeerReadCursors(updates) {
    set((state) => {
      const cursors = advanceReadCursors(state.readCursorsByConversation, updates);
      return cursors === state.readCursorsByConversation ? state : { readCursorsByConversation: cursors };
    });
  },
});
