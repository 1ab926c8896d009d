import { MISSED_OUTCOMES } from '@/model/calls';
import type { LocalCallRecord } from '@/model/types/calls';
import { CALL_FIELDS } from './fields';
import { getLocalDb } from './local-db';
import { createRowReader, createRowWriter, JSON_LIST } from './rows';

const toCall = createRowReader(CALL_FIELDS);
const createCallSteps = createRowWriter('local_calls', CALL_FIELDS);

/** Newest first. `before` is an ISO 8601 string. */
export async function listLocalCalls({
  limit = 30,
  before,
}: {
  limit?: number;
  before?: string;
} = {}): Promise<LocalCallRecord[]> {
  const db = await getLocalDb();
  const rows = await db.getAll<Record<string, unknown>>(
    `SELECT * FROM local_calls ${before ? 'WHERE createdAt < ?' : ''} ORDER BY createdAt DESC LIMIT ?`,
    before ? [before, limit] : [limit],
  );
  return rows.map(toCall);
}

export async function upsertLocalCalls(calls: LocalCallRecord[]): Promise<void> {
  const db = await getLocalDb();
  for (const step of createCallSteps(calls)) await db.run(...step);
}

export async function removeLocalCall(callId: string): Promise<void> {
  const db = await getLocalDb();
  await db.run('DELETE FROM local_calls WHERE callId = ?', [callId]);
}

export async function clearLocalCalls(): Promise<void> {
  const db = await getLocalDb();
  await db.run('DELETE FROM local_calls');
}

/**
 * Counts missed calls after `time`, an ISO 8601 string, or all of them. Leaves out hidden chats, so as not to
 * reveal them.
 */
export async function countMissedCallsSince(time = ''): Promise<number> {
  const db = await getLocalDb();
  const row = await db.getFirst<{ count: number }>(
    `SELECT COUNT(*) AS count FROM local_calls
      WHERE isOutgoing = 0 AND outcome IN ${JSON_LIST} AND createdAt > ?
        AND conversationId NOT IN (SELECT conversationId FROM local_conversations WHERE secret = 1)`,
    [JSON.stringify(MISSED_OUTCOMES), time],
  );
  return row?.count ?? 0;
}
