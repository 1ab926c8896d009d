import { createSignInCheck } from '@/core/account-scope';
import {
  DATA_CHANGED_ERROR,
  type SqlPrecondition,
  type SqlResult,
  type SqlStep,
  type SqlValue,
  serializeRows,
} from '@/platform/sql';
import { getLocalDb, type LocalDb } from './local-db';
import { DB_QUEUE_RELEASE_MS, withTimeout } from './serial-queue';

export { runWebDbOperation } from './serial-queue';

let tail: Promise<unknown> = Promise.resolve();

/**
 * Runs writes of several statements one at a time. Resolves with undefined if another account has signed in
 * meanwhile.
 */
export function runExclusive<T>(task: () => Promise<T>): Promise<T | undefined> {
  const isSameSignIn = createSignInCheck();
  const result = tail.then(() => (isSameSignIn() ? task() : undefined));
  tail = result.catch(() => {});
  return result;
}

/**
 * Runs several writes that are known in advance, in one transaction and one call of the engine. Resolves with
 * undefined if another account has signed in meanwhile.
 */
export async function writeBatch(
  steps: SqlStep[],
  dbPromise = getLocalDb(),
): Promise<SqlResult[] | undefined> {
  const db = await dbPromise;
  return runExclusive(() => db.batch(steps, { transaction: true }));
}

/** Reads run immediately, writes wait for the end of the body. */
export interface Transaction {
  getFirst<T>(sql: string, params?: SqlValue[]): Promise<T | null>;
  getAll<T>(sql: string, params?: SqlValue[]): Promise<T[]>;
  run(sql: string, params?: SqlValue[]): Promise<void>;
}

/**
 * Like `writeBatch`, for writes that depend on earlier reads. The database is not locked meanwhile: if
 * something that `body` has read changes before it writes, `body` runs again, so it must first reset the
 * outer variables that it sets. The next writes of this page wait for it to finish: awaiting one inside
 * `body` would deadlock.
 */
export async function writeTransaction(
  body: (transaction: Transaction) => Promise<void>,
  dbPromise = getLocalDb(),
): Promise<void> {
  const db = await dbPromise;
  await runExclusive(async () => {
    let isWritten = false;
    while (!isWritten) isWritten = await tryToWrite(db, body);
  });
}

/** Returns false if something that `body` has read changed before the write. */
async function tryToWrite(db: LocalDb, body: (transaction: Transaction) => Promise<void>): Promise<boolean> {
  const preconditions: SqlPrecondition[] = [];
  const steps: SqlStep[] = [];
  const getAll = async <T>(sql: string, params?: SqlValue[]) => {
    const rows = await db.getAll<T>(sql, params);
    preconditions.push([[sql, params], serializeRows(rows)]);
    return rows;
  };
  const transaction: Transaction = {
    getAll,
    getFirst: async <T>(sql: string, params?: SqlValue[]) => (await getAll<T>(sql, params))[0] ?? null,
    async run(sql, params) {
      steps.push([sql, params]);
    },
  };
  await withTimeout(body(transaction), DB_QUEUE_RELEASE_MS, 'transaction');
  if (steps.length === 0) return true;
  try {
    await db.batch([...steps], { transaction: true, seen: preconditions });
    return true;
  } catch (error) {
    if ((error as Error).name === DATA_CHANGED_ERROR) return false;
    throw error;
  }
}
