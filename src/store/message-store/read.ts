import { getReadCursors, markConversationRead } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import { forThisAccount, isDecoyMode } from '@/core/this-account';
import type { MessageAckEvent } from '@/model/server-events';
import type { ReadCursor } from '@/model/types/messages';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useUnreadStore } from '@/store/unread-store';
import { parseSequence } from './chain';
import { UNREAD_REFRESH_DELAY_MS } from './constants';
import { messageState } from './state';
import type { PeerReadCursor } from './types';

const log = createDevLogger('message-store');

/** The furthest mark this device has sent for each chat, so that its own echo is no news. */
const ownReadMarks = perAccount(() => new Map<string, bigint>());

let unreadRefreshTimer: ReturnType<typeof setTimeout> | undefined;

export function noteOwnRead(conversationId: string, sequence: string): void {
  const position = parseSequence(sequence);
  if (position === null) return;
  const marks = ownReadMarks();
  if (position > (marks.get(conversationId) ?? -1n)) marks.set(conversationId, position);
}

/** How far this device has told the server that its user has read. */
export const ownReadMark = (conversationId: string): bigint | null =>
  ownReadMarks().get(conversationId) ?? null;

export function isOwnReadEcho(conversationId: string, sequence: string): boolean {
  const mark = ownReadMarks().get(conversationId);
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

/** Asks the server how far each member has read. */
export async function loadReadCursors(conversationId: string): Promise<void> {
  if (isDecoyMode()) return;
  const cursorsHere = () => messageState.getState().readCursorsByConversation;
  try {
    const before = cursorsHere()[conversationId];
    const entries = await forThisAccount(getReadCursors(conversationId));
    const told: Record<string, ReadCursor> = {};
    for (const { userId, lastReadSeq, readAt } of entries) {
      if (lastReadSeq !== null) told[userId] = { lastReadSeq, readAt };
    }
    // What was read while the answer was under way may be missing in it.
    const readSince = Object.entries(cursorsHere()[conversationId] ?? {})
      .filter(([userId, cursor]) => cursor !== before?.[userId])
      .map(([userId, { lastReadSeq, readAt }]) => ({
        conversationId,
        userId,
        sequence: lastReadSeq,
        readAt,
      }));
    messageState.setState({
      readCursorsByConversation: advanceReadCursors({ ...cursorsHere(), [conversationId]: told }, readSince),
    });
  } catch (error) {
    log('loadReadCursors failed', { conversationId, error });
  }
}

export function applyPeerReadCursors(updates: PeerReadCursor[]): void {
  messageState.setState((state) => {
    const cursors = advanceReadCursors(state.readCursorsByConversation, updates);
    return cursors === state.readCursorsByConversation ? state : { readCursorsByConversation: cursors };
  });
}

export function handleIncomingAck(event: MessageAckEvent): void {
  const { conversationId, userId, sequence, state, readAt = new Date().toISOString() } = event;
  if (state !== 'READ' || isDecoyMode()) return;
  applyPeerReadCursors([{ conversationId, userId, sequence, readAt }]);
}
