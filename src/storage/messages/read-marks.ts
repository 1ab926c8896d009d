import { getLocalDb } from '../local-db';
import { insertRows } from '../rows';

/** How far the user has read each chat, as far as the device knows. Comments are chats, too. Marks only move forward. */
export interface OwnReadMark {
  conversationId: string;
  /** Decimal text. */
  sequence: string;
}

const COLUMNS = ['conversationId', 'sequence', 'toldSequence'];
const RAISE = `ON CONFLICT(conversationId) DO UPDATE SET sequence = MAX(sequence, excluded.sequence),
  toldSequence = MAX(toldSequence, excluded.toldSequence)`;

/** `isTold`: the server knows it. */
export async function raiseOwnReadMarks(
  marks: OwnReadMark[],
  { isTold }: { isTold: boolean },
): Promise<void> {
  const rows = marks.map(({ conversationId, sequence }) => [conversationId, sequence, isTold ? sequence : 0]);
  await insertRows(await getLocalDb(), 'own_read_marks', COLUMNS, rows, RAISE);
}

export async function listUntoldReadMarks(): Promise<OwnReadMark[]> {
  const db = await getLocalDb();
  return db.getAll<OwnReadMark>(
    `SELECT conversationId, CAST(sequence AS TEXT) AS sequence FROM own_read_marks
      WHERE sequence > toldSequence`,
  );
}
