/** What the user has not read, and how far others have read. */
import { getReadCursors, markConversationRead } from '@/api/messages-api';
import { ownUserId } from '@/core/current-account';
import { sendReadMarks } from '@/messaging/read-marks';
import type { ConversationReadUpdatedEvent, MessageAckEvent } from '@/model/server-events';
import type { ReadCursor } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';
import { advancePeerReadMarks, getMessageById } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { messageState } from '../state';
import type { PeerReadCursor } from '../types';
import { applyServerReadMark, isOwnReadEcho, saveOwnReadMark, showReadElsewhere } from './own-read-marks';
import { advanceReadCursors } from './read-cursors';
import { refreshUnreadTotals, showUnreadCount } from './unread-counts';

const log = createDevLogger('message-store');

/** `rows` are newest first. The server's notices do not count. */
export const findFirstUnread = (conversationId: string, rows: MessageRow[]): MessageRow | undefined =>
  rows.findLast(
    ({ isOwn, isDeleted, sequence, senderId }) =>
      !isOwn &&
      !isDeleted &&
      sequence !== null &&
      senderId !== null &&
      !isOwnReadEcho(conversationId, sequence),
  );

/** Handles the event that the user has read a chat, here or on another device. */
export function handleConversationReadUpdated(event: ConversationReadUpdatedEvent): void {
  refreshUnreadTotals();
  const position = event.sequence ?? event.lastReadSeq;
  if (position) applyServerReadMark(event.conversationId, position);
}

/** Records how far a chat was read in its own view, and how many later messages are still unread. */
export function markConversationReadProgressive(
  conversationId: string,
  sequence: string,
  remainingUnread: number,
): void {
  const logError = (error: unknown) => log('storing the unread state failed', { conversationId, error });
  // The mark comes first: if the app closed before storing it, the server would never receive it.
  saveOwnReadMark({ conversationId, sequence }).catch(logError);
  showUnreadCount(conversationId, remainingUnread).catch(logError);
}

/** Marks the chat as read immediately, also in its own view, and reports it to the server afterwards. */
export function markConversationReadLocalFirst(conversationId: string, sequence: string): void {
  markConversationReadProgressive(conversationId, sequence, 0);
  showReadElsewhere(conversationId, sequence);
}

/**
 * Marks a chat as read from a notification, which identifies only the message, if any. Resolves when the
 * server has been notified or cannot be reached: an app that was started for the tap may end then.
 */
export async function markConversationReadFromNotification(
  conversationId: string,
  messageId: string | null,
): Promise<void> {
  try {
    const message = messageId && (await getMessageById(messageId));
    if (message) {
      showReadElsewhere(conversationId, message.sequence);
      await saveOwnReadMark(message);
      await sendReadMarks();
    } else if (messageId) {
      await markConversationRead(conversationId, { messageId });
    }
  } finally {
    await showUnreadCount(conversationId, 0);
  }
}

/** Stores the cursors, so that the list shows them before their chats are opened again. */
function savePeerReadMarks(cursors: PeerReadCursor[]): void {
  const others = cursors.filter(({ userId }) => userId !== ownUserId());
  // If this fails, opening the chat requests them again.
  advancePeerReadMarks(others).catch((error) => log('storing the read marks of others failed', { error }));
}

/** Requests how far each member has read. Resolves with whether the server responded. */
export async function loadReadCursors(conversationId: string, isDirect = false): Promise<boolean> {
  const getCursors = () => messageState.getState().readCursorsByConversation;
  try {
    const cursorsBefore = getCursors()[conversationId];
    const received: Record<string, ReadCursor> = {};
    for (const { userId, lastReadSeq, readAt } of await getReadCursors(conversationId)) {
      if (lastReadSeq !== null) received[userId] = { lastReadSeq, readAt };
      // In a group, a missing mark does not mean that everything is unread: members may see messages from
      // before they joined.
      const readUpTo = lastReadSeq ?? (isDirect ? '0' : null);
      if (readUpTo && userId === ownUserId()) applyServerReadMark(conversationId, readUpTo);
    }
    const toPeerCursors = (cursors: Record<string, ReadCursor> = {}) =>
      Object.entries(cursors).map(([userId, { lastReadSeq: sequence, readAt }]) => {
        return { conversationId, userId, sequence, readAt };
      });
    savePeerReadMarks(toPeerCursors(received));
    // The response may lack what was read while it was in flight.
    const readSince = toPeerCursors(getCursors()[conversationId]).filter(
      ({ userId }) => getCursors()[conversationId]?.[userId] !== cursorsBefore?.[userId],
    );
    messageState.setState({
      readCursorsByConversation: advanceReadCursors(
        { ...getCursors(), [conversationId]: received },
        readSince,
      ),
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
  savePeerReadMarks(updates);
}

export function handleIncomingAck(event: MessageAckEvent): void {
  const { conversationId, userId, sequence, state, readAt = new Date().toISOString() } = event;
  if (state !== 'READ') return;
  applyPeerReadCursors([{ conversationId, userId, sequence, readAt }]);
}
