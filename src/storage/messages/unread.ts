import type { SqlStep } from '@/platform/sql';
import { getLocalDb } from '../local-db';

/** Where the unread messages of a chat start, as far as the device knows. Sequences are decimal strings. */
export interface UnreadState {
  /** How far the user has read; null if unknown. */
  readUpTo: string | null;
  /** The first message after it that counts as unread. */
  first: string | null;
  /** The first message after it whose predecessor is missing on the device. */
  firstAfterGap: string | null;
  /** Unread messages on the device. */
  count: number;
  /** The count in the chat list or, for comments, in the message they belong to. */
  listedCount: number;
  /** The chat's newest message is missing on the device. */
  lacksNewest: boolean;
  isNoticesChat: boolean;
}

const READ_MARK = `(SELECT MAX(sequence) FROM
  (SELECT CAST(?3 AS INTEGER) AS sequence UNION ALL SELECT sequence FROM own_read_marks WHERE conversationId = ?1))`;
const ABOVE_MARK = `FROM local_messages AS message
  WHERE message.conversationId = ?1 AND CAST(message.sequence AS INTEGER) > ${READ_MARK}`;

/** Like the server, counts notices (which have no sender) only in the chat of system notices. */
const IS_COUNTED = `message.senderId IS NOT ?2 AND message.hiddenLocally = 0 AND message.deletedAt IS NULL
  AND (message.senderId IS NOT NULL OR EXISTS
    (SELECT 1 FROM local_conversations AS chat WHERE chat.conversationId = message.conversationId AND chat.type = 'system'))`;

const AFTER_GAP = `CAST(message.prevSequence AS INTEGER) > ${READ_MARK} AND NOT EXISTS
  (SELECT 1 FROM local_messages AS before
    WHERE before.conversationId = message.conversationId AND before.sequence = message.prevSequence)`;

const FIRST = 'ORDER BY CAST(message.sequence AS INTEGER) LIMIT 1';

const LACKS_NEWEST = `CAST(lastMessageSequence AS INTEGER) > COALESCE(
  (SELECT CAST(sequence AS INTEGER) FROM local_messages
    WHERE local_messages.conversationId = local_conversations.conversationId
    ORDER BY CAST(sequence AS INTEGER) DESC LIMIT 1), 0)`;

interface SequenceRow {
  sequence: string | null;
}

/** `pendingMark`: a read mark that may not be stored on the device yet. */
export async function readUnreadState(
  conversationId: string,
  ownId: string | null,
  pendingMark: string | null = null,
): Promise<UnreadState> {
  const queryAboveMark = (sql: string): SqlStep => [sql, [conversationId, ownId, pendingMark]];
  const queryChat = (sql: string): SqlStep => [sql, [conversationId]];
  const db = await getLocalDb();
  const [mark, first, gap, counted, listed, commentedMessage] = await db.batch<
    [
      SequenceRow,
      SequenceRow,
      SequenceRow,
      { count: number },
      { type: string; unreadCount: number; lacksNewest: number | null },
      { unreadCount: number | null },
    ]
  >([
    queryAboveMark(`SELECT CAST(${READ_MARK} AS TEXT) AS sequence`),
    queryAboveMark(`SELECT message.sequence ${ABOVE_MARK} AND ${IS_COUNTED} ${FIRST}`),
    queryAboveMark(`SELECT message.sequence ${ABOVE_MARK} AND ${AFTER_GAP} ${FIRST}`),
    queryAboveMark(`SELECT COUNT(*) AS count ${ABOVE_MARK} AND ${IS_COUNTED}`),
    queryChat(
      `SELECT type, unreadCount, ${LACKS_NEWEST} AS lacksNewest FROM local_conversations
        WHERE conversationId = ?`,
    ),
    queryChat(
      'SELECT discussionUnreadCount AS unreadCount FROM local_messages WHERE discussionConversationId = ?',
    ),
  ]);
  const count = counted.rows[0]?.count ?? 0;
  const chat = listed.rows[0];
  const listedCount = chat?.unreadCount ?? commentedMessage.rows[0]?.unreadCount ?? 0;
  const isNewestMissing = chat?.lacksNewest ?? null;
  // For comments, which are in no list, the newest message is unknown. Then only the counts can be compared.
  const lacksNewest = isNewestMissing === null ? listedCount > count : isNewestMissing === 1;
  return {
    readUpTo: mark.rows[0]?.sequence ?? null,
    first: first.rows[0]?.sequence ?? null,
    firstAfterGap: gap.rows[0]?.sequence ?? null,
    count,
    listedCount,
    lacksNewest,
    isNoticesChat: chat?.type === 'system',
  };
}
