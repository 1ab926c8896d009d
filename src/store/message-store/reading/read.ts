import { getReadCursors, markConversationRead } from '@/api/messages-api';
import { ownUserId } from '@/core/this-account';
import { tellReadMarks } from '@/messaging/read-marks';
import type { ConversationReadUpdatedEvent, MessageAckEvent } from '@/model/server-events';
import type { ReadCursor } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';
import { getMessageById, raisePeerReadMarks } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { messageState } from '../state';
import type { PeerReadCursor } from '../types';
import { isOwnReadEcho, keepOwnRead, learnOwnRead, showReadElsewhere } from './own-marks';
import { advanceReadCursors } from './read-cursors';
import { refreshTotals, showUnreadCount } from './unread-counts';

/** What is unread by the user, and how far the others have read. */

const log = createDevLogger('message-store');

/** `rows` are newest first. The server's own notices do not count. */
export const findFirstUnread = (conversationId: string, rows: MessageRow[]): MessageRow | undefined =>
  rows.findLast(
    ({ isOwn, isDeleted, sequence, senderId }) =>
      !isOwn &&
      !isDeleted &&
      sequence !== null &&
      senderId !== null &&
      !isOwnReadEcho(conversationId, sequence),
  );

/** The own account has read a chat, here or on another device. */
export function handleConversationReadUpdated(event: ConversationReadUpdatedEvent): void {
  refreshTotals();
  const position = event.sequence ?? event.lastReadSeq;
  if (position) learnOwnRead(event.conversationId, position);
}

/** The chat's own view tells how far it was read, and how many messages further down are still unread. */
export function markConversationReadProgressive(
  conversationId: string,
  sequence: string,
  remainingUnread: number,
): void {
  const ignore = (error: unknown) => log('unread state not stored', { conversationId, error });
  showUnreadCount(conversationId, remainingUnread).catch(ignore);
  keepOwnRead({ conversationId, sequence }).catch(ignore);
}

/** The chat counts as read at once, also in its own view; the server hears of it behind. */
export function markConversationReadLocalFirst(conversationId: string, sequence: string): void {
  markConversationReadProgressive(conversationId, sequence, 0);
  showReadElsewhere(conversationId, sequence);
}

/**
 * A notification names the message alone, if any. Ends when the server was told, or cannot be now: an app that was started
 * for the press may end then.
 */
export async function markConversationReadFromNotification(
  conversationId: string,
  messageId: string | null,
): Promise<void> {
  try {
    const message = messageId && (await getMessageById(messageId));
    if (message) {
      showReadElsewhere(conversationId, message.sequence);
      await keepOwnRead(message);
      await tellReadMarks();
    } else if (messageId) {
      await markConversationRead(conversationId, { messageId });
    }
  } finally {
    await showUnreadCount(conversationId, 0);
  }
}

/** The list shows them before their chats are opened again. */
function keepPeerReads(cursors: PeerReadCursor[]): void {
  const others = cursors.filter(({ userId }) => userId !== ownUserId());
  raisePeerReadMarks(others).catch((error) => log('read marks of others not kept', { error })); // opening the chat asks again
}

/** Asks the server how far each member has read. Answers whether it has told. */
export async function loadReadCursors(conversationId: string, isDirect = false): Promise<boolean> {
  const cursorsHere = () => messageState.getState().readCursorsByConversation;
  try {
    const before = cursorsHere()[conversationId];
    const told: Record<string, ReadCursor> = {};
    for (const { userId, lastReadSeq, readAt } of await getReadCursors(conversationId)) {
      if (lastReadSeq !== null) told[userId] = { lastReadSeq, readAt };
      // No mark in a group does not make all unread: members may see what was written before they joined.
      const readUpTo = lastReadSeq ?? (isDirect ? '0' : null);
      if (readUpTo && userId === ownUserId()) learnOwnRead(conversationId, readUpTo);
    }
    const listed = (cursors: Record<string, ReadCursor> = {}) =>
      Object.entries(cursors).map(([userId, { lastReadSeq: sequence, readAt }]) => ({
        ...{ conversationId, userId, sequence, readAt },
      }));
    keepPeerReads(listed(told));
    // What was read while the answer was under way may be missing in it.
    const readSince = listed(cursorsHere()[conversationId]).filter(
      ({ userId }) => cursorsHere()[conversationId]?.[userId] !== before?.[userId],
    );
    messageState.setState({
      readCursorsByConversation: advanceReadCursors({ ...cursorsHere(), [conversationId]: told }, readSince),
    });
    return true;
  } catch (error) {
    log('loadReadCursors failed', { conversationId, error });
    return false;
  }
}

export function applyPeerReadCursors(updates: PeerReadCursor[]): void {
  const before = messageState.getState().readCursorsByConversation;
  const readCursorsByConversation = advanceReadCursors(before, updates);
  if (readCursorsByConversation === before) return;
  messageState.setState({ readCursorsByConversation });
  keepPeerReads(updates);
}

export function handleIncomingAck(event: MessageAckEvent): void {
  const { conversationId, userId, sequence, state, readAt = new Date().toISOString() } = event;
  if (state !== 'READ') return;
  applyPeerReadCursors([{ conversationId, userId, sequence, readAt }]);
}
