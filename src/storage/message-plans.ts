import { parseJson } from '@/tools/parse-json';
import { getAccountDb } from './local-db';

/** What remains to be done to a message once it, or its new files, have reached the server. */
export interface MessagePlan {
  planId: string;
  /**
   * "message_files": an edit that adds files, which have to be uploaded first. "message_recall": the message
   * was deleted while it was being sent.
   */
  kind: 'message_files' | 'message_recall';
  conversationId: string;
  payload: Record<string, unknown>;
}

export async function saveMessagePlan({ planId, kind, conversationId, payload }: MessagePlan): Promise<void> {
  const db = await getAccountDb();
  await db.run(
    `INSERT INTO message_plans (planId, kind, conversationId, payload, createdAt) VALUES (?, ?, ?, ?, ?)
      ON CONFLICT DO NOTHING`,
    [planId, kind, conversationId, JSON.stringify(payload), new Date().toISOString()],
  );
}

/** Oldest first. */
export async function listMessagePlans(
  kind: MessagePlan['kind'],
): Promise<(MessagePlan & { createdAt: string })[]> {
  const db = await getAccountDb();
  const rows = await db.getAll<Omit<MessagePlan, 'payload'> & { payload: string; createdAt: string }>(
    'SELECT * FROM message_plans WHERE kind = ? ORDER BY createdAt, rowid',
    [kind],
  );
  return rows.map((row) => ({ ...row, payload: parseJson(row.payload) as MessagePlan['payload'] }));
}

export async function deleteMessagePlan(planId: string): Promise<void> {
  const db = await getAccountDb();
  await db.run('DELETE FROM message_plans WHERE planId = ?', [planId]);
}
