/** Changes that the server has not received yet. */
import type { ConversationPrefs } from '@/model/types/chats';
import { retryAfterStorageCleanup } from '@/platform/storage-cleanup';
import { parseJson } from '@/tools/parse-json';
import { isDeviceFullError } from './db-errors';
import { type Transaction, writeTransaction } from './db-queues';
import { isOperationDone, markOperationsDone, unmarkOperationsDone } from './done-operations';
import { getAccountDb, type LocalDb } from './local-db';
import { JSON_LIST } from './rows';
import type { NewPendingOperation, PendingOperation } from './types';

type StoredOperation = Omit<PendingOperation, 'payload'> & { payload: string | null };

function readPayload(json: string | null): Record<string, unknown> | null {
  const payload = parseJson(json);
  return typeof payload === 'object' && payload !== null ? (payload as Record<string, unknown>) : null;
}

/**
 * Adds a change to the end of the queue, even if the clock was set back in the meantime. Replaces an older
 * change with the same key.
 */
export async function enqueuePendingOperation(operation: NewPendingOperation): Promise<void> {
  const { operationId, dedupeKey, kind, conversationId, targetId, mergePayload } = operation;
  let replacedId: string | undefined;
  await writeTransaction(async (transaction) => {
    let { payload } = operation;
    if (mergePayload) {
      const older = await transaction.getFirst<StoredOperation>(
        'SELECT * FROM pending_operations WHERE dedupeKey = ?',
        [dedupeKey],
      );
      replacedId = older?.operationId;
      if (older && !isOperationDone(older.operationId))
        payload = { ...readPayload(older.payload), ...payload };
    }
    await transaction.run('DELETE FROM pending_operations WHERE dedupeKey = ?', [dedupeKey]);
    await transaction.run(
      `INSERT INTO pending_operations (operationId, dedupeKey, kind, conversationId, targetId, payload, createdAt)
        VALUES (?, ?, ?, ?, ?, ?, MAX(?, (SELECT COALESCE(MAX(createdAt), '') FROM pending_operations)))`,
      [
        operationId,
        dedupeKey,
        kind,
        conversationId,
        targetId,
        payload && JSON.stringify(payload),
        new Date().toISOString(),
      ],
    );
  }, getAccountDb());
  if (replacedId) unmarkOperationsDone([replacedId]);
}

/** Oldest first, including changes that were imported later from a database image. */
export async function listPendingOperations(): Promise<PendingOperation[]> {
  const db = await getAccountDb();
  const rows = await db.getAll<StoredOperation>('SELECT * FROM pending_operations ORDER BY createdAt, rowid');
  return excludeDone(rows).map((row) => ({ ...row, payload: readPayload(row.payload) }));
}

/** Chat settings that may have to be queued. */
export interface ChatPrefsChange extends ConversationPrefs {
  /** The chat's last message when it was hidden; a later one brings the chat back. */
  hiddenAfter?: string;
}

type PendingPrefs = Omit<ChatPrefsChange, 'mutedUntil'> & { mutedUntil?: string | null };

/**
 * Returns, by chat, the settings that the server has not received yet. Until then they take precedence over
 * its responses. `db` is the open transaction that stores such a response.
 */
export async function readPendingPrefs(db: Pick<LocalDb, 'getAll'>): Promise<Map<string, PendingPrefs>> {
  const rows = await db.getAll<StoredOperation>(
    "SELECT * FROM pending_operations WHERE kind = 'conversation_prefs'",
  );
  return new Map(
    excludeDone(rows).map(({ conversationId, payload }) => {
      const prefs: PendingPrefs = readPayload(payload) ?? {};
      // Muting without an end replaces a mute that had one.
      return [conversationId, 'muted' in prefs ? { mutedUntil: null, ...prefs } : prefs];
    }),
  );
}

/**
 * Cancels pending requests to hide these chats, which a newer message has brought back. `db` is the open
 * transaction that stores it.
 */
export async function cancelPendingHides(db: Transaction, conversationIds: string[]): Promise<void> {
  if (conversationIds.length === 0) return;
  await db.run(
    `UPDATE pending_operations SET payload = json_set(json_remove(payload, '$.hiddenAfter'), '$.hidden', json('false'))
      WHERE kind = 'conversation_prefs' AND conversationId IN ${JSON_LIST}`,
    [JSON.stringify(conversationIds)],
  );
}

const excludeDone = (rows: StoredOperation[]) =>
  rows.filter(({ operationId }) => !isOperationDone(operationId));

export async function deletePendingOperation(operationId: string): Promise<void> {
  await deleteOrMarkDone(await getAccountDb(), [operationId]);
}

/** Deletes what a full device could not delete before. Does nothing while the device is still full. */
export async function deleteDoneOperations(): Promise<void> {
  const db = await getAccountDb();
  const rows = await db.getAll<StoredOperation>('SELECT * FROM pending_operations');
  const doneIds = rows.map(({ operationId }) => operationId).filter(isOperationDone);
  if (doneIds.length > 0) await deleteOrMarkDone(db, doneIds);
}

async function deleteOrMarkDone(db: LocalDb, operationIds: string[]): Promise<void> {
  const ids = JSON.stringify(operationIds);
  try {
    await retryAfterStorageCleanup(() =>
      db.run(`DELETE FROM pending_operations WHERE operationId IN ${JSON_LIST}`, [ids]),
    );
    unmarkOperationsDone(operationIds);
  } catch (error) {
    markOperationsDone(operationIds); // even if the engine failed: the server has them
    if (!isDeviceFullError(error)) throw error;
  }
}

export async function recordPendingOperationFailure(
  operationId: string,
  errorMessage: string,
): Promise<void> {
  const db = await getAccountDb();
  await db.run(
    'UPDATE pending_operations SET attemptCount = attemptCount + 1, lastErrorMessage = ? WHERE operationId = ?',
    [errorMessage, operationId],
  );
}
