import { getReadCursors } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { oncePerBurst } from '@/core/burst';
import { ownUserId } from '@/core/this-account';
import { keepReadMark } from '@/messaging/read-marks';
import type { ConversationReadUpdatedEvent, MessageAckEvent } from '@/model/server-events';
import type { ReadCursor } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';
import { raiseOwnReadMarks, raisePeerReadMarks, readUnreadState, type UnreadState } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { messageState } from '../state';
import { parseSequence } from '../timeline/chain';
import { timelineOf } from '../timeline/timelines';
import type { PeerReadCursor } from '../types';
import { advanceReadCursors } from './read-cursors';
import { refreshTotals, showUnreadCount } from './unread-counts';

/** How far the user and the others have read. */

const log = createDevLogger('message-store');

const KEEPING_DELAY_MS = 300;

/** How far the user himself has read each chat, as far as this device knows. */
const ownReadMarks = perAccount(() => new Map<string, bigint>());

export function noteOwnRead(conversationId: string, sequence: string): void {
  const position = parseSequence(sequence);
  if (position === null) return;
  const marks = ownReadMarks();
  if (position > (marks.get(conversationId) ?? -1n)) marks.set(conversationId, position);
}

/** Null as long as nobody has told it. */
export const ownReadMark = (conversationId: string): bigint | null =>
  ownReadMarks().get(conversationId) ?? null;

export function isOwnReadEcho(conversationId: string, sequence: string): boolean {
  const mark = ownReadMark(conversationId);
  const position = parseSequence(sequence);
  return mark !== null && position !== null && position <= mark;
}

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

interface Countable {
  sequence: string;
  senderId: string | null;
  deletedAt: string | null;
}

/** The unread messages are the newest ones of others: their number tells how far the user has read. */
export function markFromCount(
  newestFirst: Countable[],
  unreadCount: number,
  userId: string | null,
  isNoticesChat: boolean,
): string | null {
  if (unreadCount === 0) return newestFirst[0]?.sequence ?? null;
  const counted = newestFirst.filter(
    ({ senderId, deletedAt }) => !deletedAt && senderId !== userId && (senderId !== null || isNoticesChat),
  );
  const first = counted[unreadCount - 1];
  return first ? String(BigInt(first.sequence) - 1n) : null;
}

/** Marks that the server has told and that are not written down yet: after a sign-in it tells of every chat. */
const learnedMarks = perAccount(() => new Map<string, string>());

async function keepLearnedMarks(): Promise<void> {
  const learned = learnedMarks();
  if (learned.size === 0) return;
  const marks = [...learned].map(([conversationId, sequence]) => ({ conversationId, sequence }));
  learned.clear();
  await raiseOwnReadMarks(marks, { isTold: true });
}

/** What the device has above the user's mark. */
export async function readUnread(conversationId: string, userId: string | null): Promise<UnreadState> {
  await keepLearnedMarks();
  const unread = await readUnreadState(conversationId, userId);
  if (unread.readUpTo !== null) noteOwnRead(conversationId, unread.readUpTo);
  return unread;
}

const keepSoon = oncePerBurst(
  () => keepLearnedMarks().catch((error) => log('read marks not kept', { error })), // the next opening asks again
  KEEPING_DELAY_MS,
);

/** The server tells how far the user has read, here or on another device. */
export function learnOwnRead(conversationId: string, sequence: string): void {
  if (isOwnReadEcho(conversationId, sequence)) return;
  noteOwnRead(conversationId, sequence);
  learnedMarks().set(conversationId, sequence);
  keepSoon();
  if (!timelineOf(conversationId)) return;
  const own = { conversationId, userId: ownUserId() ?? '', sequence, readAt: new Date().toISOString() };
  messageState.setState(({ readCursorsByConversation, readElsewhere }) => ({
    readElsewhere: { conversationId, sequence, tick: (readElsewhere?.tick ?? 0) + 1 },
    readCursorsByConversation: advanceReadCursors(readCursorsByConversation, [own]),
  }));
}

/** The own account has read a chat, here or on another device. */
export function handleConversationReadUpdated(event: ConversationReadUpdatedEvent): void {
  refreshTotals();
  const position = event.sequence ?? event.lastReadSeq;
  if (position) learnOwnRead(event.conversationId, position);
}

/** Marks a chat read up to a message while some further down are still unread. */
export function markConversationReadProgressive(
  conversationId: string,
  sequence: string,
  remainingUnread: number,
): void {
  const ignore = (error: unknown) => log('unread state not stored', { conversationId, error });
  showUnreadCount(conversationId, remainingUnread).catch(ignore);
  noteOwnRead(conversationId, sequence);
  keepReadMark({ conversationId, sequence }).catch(ignore);
}

/** The chat counts as read at once; the server hears of it behind. */
export function markConversationReadLocalFirst(conversationId: string, sequence: string): void {
  markConversationReadProgressive(conversationId, sequence, 0);
}

/** The list shows them before their chats are opened again. */
function keepPeerReads(cursors: PeerReadCursor[]): void {
  const others = cursors.filter(({ userId }) => userId !== ownUserId());
  raisePeerReadMarks(others).catch((error) => log('read marks of others not kept', { error })); // opening the chat asks again
}

/** Asks the server how far each member has read. True when it says that the user has read nothing yet. */
export async function loadReadCursors(conversationId: string): Promise<boolean> {
  const cursorsHere = () => messageState.getState().readCursorsByConversation;
  try {
    const before = cursorsHere()[conversationId];
    const entries = await getReadCursors(conversationId);
    const told: Record<string, ReadCursor> = {};
    for (const { userId, lastReadSeq, readAt } of entries) {
      if (lastReadSeq === null) continue;
      told[userId] = { lastReadSeq, readAt };
      if (userId === ownUserId()) learnOwnRead(conversationId, lastReadSeq);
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
    return entries.some(({ userId, lastReadSeq }) => userId === ownUserId() && lastReadSeq === null);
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
