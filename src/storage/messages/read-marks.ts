import { getAccountDb, getLocalDb } from '../local-db';
import { ADVANCE_READ_MARK, insertRows, unsentReadMarkCondition } from '../rows';

/**
 * How far the user has read each chat, as far as the device knows. Comments are chats, too. Marks only move
 * forward.
 */
export interface OwnReadMark {
  conversationId: string;
  /** Decimal string. */
  sequence: string;
}

/** The server has received the mark up to `toldSequence`. */
const COLUMNS = ['conversationId', 'sequence', 'toldSequence'];

/** `isSent`: the server already knows them. */
export async function advanceOwnReadMarks(
  marks: OwnReadMark[],
  { isSent }: { isSent: boolean },
  dbPromise = getLocalDb(),
): Promise<void> {
  const rows = marks.map(({ conversationId, sequence }) => [conversationId, sequence, isSent ? sequence : 0]);
  await insertRows(await dbPromise, 'own_read_marks', COLUMNS, rows, ADVANCE_READ_MARK);
}

export async function listUnsentReadMarks(): Promise<OwnReadMark[]> {
  const db = await getAccountDb();
  return db.getAll<OwnReadMark>(
    `SELECT conversationId, CAST(sequence AS TEXT) AS sequence FROM own_read_marks
      WHERE sequence > toldSequence`,
  );
}

/**
 * Returns whether the server's unread count of a chat is too high, because it has not received the read mark
 * yet. The caller ignores such a count until the next sync. Always false for comments: no sync covers them.
 */
export async function hasUnsentReadMark(conversationId: string): Promise<boolean> {
  const db = await getLocalDb();
  const chat = await db.getFirst(
    `SELECT 1 FROM local_conversations AS chat WHERE conversationId = ? AND ${unsentReadMarkCondition('chat.conversationId')}`,
    [conversationId],
  );
  return chat !== null;
}

/** How far another user has read. */
export interface PeerReadMark extends OwnReadMark {
  userId: string;
  readAt: string;
}

/** Stores marks of direct chats only: the list shows none for groups, and there would be many. */
export async function advancePeerReadMarks(marks: PeerReadMark[]): Promise<void> {
  if (marks.length === 0) return;
  const db = await getLocalDb();
  await db.run(
    `INSERT INTO peer_read_marks (conversationId, userId, sequence, readAt)
      SELECT chat.conversationId, json_extract(mark.value, '$.userId'), CAST(json_extract(mark.value, '$.sequence') AS INTEGER),
        json_extract(mark.value, '$.readAt')
      FROM json_each(?) AS mark
      JOIN local_conversations AS chat ON chat.conversationId = json_extract(mark.value, '$.conversationId')
      WHERE chat.type = 'direct'
      ON CONFLICT(conversationId, userId) DO UPDATE SET sequence = excluded.sequence, readAt = excluded.readAt
      WHERE excluded.sequence > sequence`,
    [JSON.stringify(marks)],
  );
}

export async function listPeerReadMarks(): Promise<PeerReadMark[]> {
  const db = await getLocalDb();
  return db.getAll<PeerReadMark>(
    'SELECT conversationId, userId, CAST(sequence AS TEXT) AS sequence, readAt FROM peer_read_marks',
  );
}
