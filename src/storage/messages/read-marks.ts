import { getLocalDb } from '../local-db';

/** How far the user has read each chat, as far as the device knows. Comments are chats, too. Marks only move forward. */
export interface OwnReadMark {
  conversationId: string;
  /** Decimal text. */
  sequence: string;
}

/** `isTold`: the server knows it. */
export async function raiseOwnReadMark(
  { conversationId, sequence }: OwnReadMark,
  { isTold }: { isTold: boolean },
): Promise<void> {
  const db = await getLocalDb();
  await db.run(
    `INSERT INTO own_read_marks (conversationId, sequence, toldSequence) VALUES (?, ?, ?)
      ON CONFLICT(conversationId) DO UPDATE SET sequence = MAX(sequence, excluded.sequence),
        toldSequence = MAX(toldSequence, excluded.toldSequence)`,
    [conversationId, sequence, isTold ? sequence : 0],
  );
}

export async function listUntoldReadMarks(): Promise<OwnReadMark[]> {
  const db = await getLocalDb();
  return db.getAll<OwnReadMark>(
    `SELECT conversationId, CAST(sequence AS TEXT) AS sequence FROM own_read_marks
      WHERE sequence > toldSequence`,
  );
}
