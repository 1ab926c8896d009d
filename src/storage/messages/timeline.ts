/**
 * Reads everything a chat shows in one call, so that a message that is just being sent is neither missing nor
 * duplicated.
 */
import type { SqlStep } from '@/platform/sql';
import { getLocalDb } from '../local-db';
import { JSON_LIST, parseList } from '../rows';
import type { MessageReaction, MessageView, PendingOutgoingMessage } from '../types';
import type { StoredMessage } from './history';
import { type StoredOutgoing, toPendingOutgoing } from './outbox';
import { selectNewerCount, sequenceCondition } from './position-sql';

/** A message with everything that its row needs. */
export interface TimelineMessage extends StoredMessage {
  /** Null if not decrypted yet. */
  view: Pick<MessageView, 'renderText' | 'decodeStatus'> | null;
  reactions: MessageReaction[];
}

type TimelineRow = StoredMessage &
  MessageView & {
    /** A JSON list */
    reactions: string;
  };

const SELECT_TIMELINE = `SELECT view.renderText, view.decodeStatus, message.*,
    (SELECT json_group_array(json_object('userId', userId, 'emoji', emoji, 'attachmentId', attachmentId)) FROM
      (SELECT userId, emoji, NULL AS attachmentId FROM local_message_reactions WHERE messageId = message.messageId
        UNION ALL
        SELECT userId, emoji, attachmentId FROM local_attachment_reactions WHERE messageId = message.messageId)
    ) AS reactions
  FROM local_messages AS message LEFT JOIN local_message_views AS view ON view.messageId = message.messageId`;

function toTimelineMessage({
  renderText,
  decodeStatus,
  reactions,
  ...message
}: TimelineRow): TimelineMessage {
  const parsedReactions = parseList<MessageReaction>(reactions) ?? [];
  return {
    ...message,
    view: decodeStatus ? { renderText, decodeStatus } : null,
    reactions: parsedReactions.map(({ attachmentId, ...reaction }) =>
      attachmentId ? { ...reaction, attachmentId } : reaction,
    ),
  };
}

/**
 * `from`: a message and the newer ones, oldest first. `below`: the messages before one, newest first; null
 * starts at the end of the chat.
 */
export type MessageRange = { from: string } | { below: string | null };

function selectRange(conversationId: string, range: MessageRange, limit: number): SqlStep {
  const isAscending = 'from' in range;
  const start = isAscending ? range.from : range.below;
  const condition = start === null ? '' : sequenceCondition(isAscending ? '>=' : '<');
  return [
    `${SELECT_TIMELINE} WHERE message.conversationId = ? ${condition}
      ORDER BY CAST(sequence AS INTEGER) ${isAscending ? 'ASC' : 'DESC'} LIMIT ?`,
    [conversationId, ...(start === null ? [] : [start]), limit],
  ];
}

/** Includes hidden messages: without them, `prevSequence` would suggest that messages are missing. */
export async function readMessageRange(
  conversationId: string,
  range: MessageRange,
  limit: number,
): Promise<TimelineMessage[]> {
  const db = await getLocalDb();
  return (await db.getAll<TimelineRow>(...selectRange(conversationId, range, limit))).map(toTimelineMessage);
}

export async function readTimelineMessages(messageIds: string[]): Promise<TimelineMessage[]> {
  if (messageIds.length === 0) return [];
  const db = await getLocalDb();
  const rows = await db.getAll<TimelineRow>(`${SELECT_TIMELINE} WHERE message.messageId IN ${JSON_LIST}`, [
    JSON.stringify(messageIds),
  ]);
  return rows.map(toTimelineMessage);
}

export type UnsentMessage = PendingOutgoingMessage & { isDelivered: boolean };
type UnsentRow = StoredOutgoing & { isDelivered: number };

/** Selects all unsent messages of a chat, or those with the given local ids. */
const selectUnsent = (conversationId: string, ownId: string | null, ids?: string[]): SqlStep => [
  `SELECT *, EXISTS (SELECT 1 FROM local_messages AS message
      WHERE message.conversationId = pending.conversationId AND message.senderId = ?
        AND message.clientMessageId = pending.clientMessageId) AS isDelivered
    FROM pending_outgoing_messages AS pending
    WHERE conversationId = ? AND sendStatus <> 'sent' ${ids ? `AND localPendingId IN ${JSON_LIST}` : ''}
    ORDER BY createdAt, rowid`,
  [ownId, conversationId, ...(ids ? [JSON.stringify(ids)] : [])],
];

const toUnsentMessage = ({ isDelivered, ...row }: UnsentRow): UnsentMessage => ({
  ...toPendingOutgoing(row),
  isDelivered: isDelivered === 1,
});

export async function readUnsentMessages(
  conversationId: string,
  ownId: string | null,
  localPendingIds: string[],
): Promise<UnsentMessage[]> {
  if (localPendingIds.length === 0) return [];
  const db = await getLocalDb();
  const rows = await db.getAll<UnsentRow>(...selectUnsent(conversationId, ownId, localPendingIds));
  return rows.map(toUnsentMessage);
}

/** Returns the newest messages, newest first, and the unsent ones, oldest first. */
export async function readNewestMessages(
  conversationId: string,
  ownId: string | null,
  limit: number,
): Promise<{ messages: TimelineMessage[]; unsent: UnsentMessage[] }> {
  const db = await getLocalDb();
  const [newest, unsent] = await db.batch<[TimelineRow, UnsentRow]>([
    selectRange(conversationId, { below: null }, limit),
    selectUnsent(conversationId, ownId),
  ]);
  return { messages: newest.rows.map(toTimelineMessage), unsent: unsent.rows.map(toUnsentMessage) };
}

export interface Surroundings {
  /** Oldest first, starting at the position itself. */
  newer: TimelineMessage[];
  /** Newest first. */
  older: TimelineMessage[];
  /** All visible messages after the position, including those that were not loaded. */
  newerCount: number;
  unsent: UnsentMessage[];
}

export async function readMessagesAround(
  conversationId: string,
  sequence: string,
  ownId: string | null,
  limits: { newer: number; older: number },
): Promise<Surroundings> {
  const db = await getLocalDb();
  const [newer, older, counted, unsent] = await db.batch<
    [TimelineRow, TimelineRow, { count: number }, UnsentRow]
  >([
    selectRange(conversationId, { from: sequence }, limits.newer),
    selectRange(conversationId, { below: sequence }, limits.older),
    selectNewerCount(conversationId, sequence),
    selectUnsent(conversationId, ownId),
  ]);
  return {
    newer: newer.rows.map(toTimelineMessage),
    older: older.rows.map(toTimelineMessage),
    newerCount: counted.rows[0]?.count ?? 0,
    unsent: unsent.rows.map(toUnsentMessage),
  };
}
