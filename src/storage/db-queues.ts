import { signInWatch } from '@/core/account-scope';
import type { RawDb, SqlAnswer, SqlStep } from '@/platform/sql';
import { getLocalDb } from './local-db';

export { runWebDbOperation } from './serial-queue';

let tail: Promise<unknown> = Promise.resolve();

/** One write of several statements after the other. Answers nothing when another account signed in meanwhile. */
export function runExclusive<T>(task: () => Promise<T>): Promise<T | undefined> {
  const isSameSignIn = signInWatch();
  const result = tail.then(() => (isSameSignIn() ? task() : undefined));
  tail = result.catch(() => {});
  return result;
}

/**
 * Several writes that can be told beforehand: all of them count, or none, and they cost one wait. Answers nothing when
 * another account signed in meanwhile.
 */
export async function writeBatch(steps: SqlStep[], opening = getLocalDb()): Promise<SqlAnswer[] | undefined> {
  const db = await opening;
  return runExclusive(() => db.batch(steps, { transaction: true }));
}

/**
 * The same where a write depends on what was read before it. The body sends them to `raw`; through
 * `getLocalDb` they would wait for their own transaction to end.
 */
export async function writeTransaction(
  body: (raw: RawDb) => Promise<void>,
  opening = getLocalDb(),
): Promise<void> {
  const db = await opening;
  await runExclusive(() => db.transact(body));
}
