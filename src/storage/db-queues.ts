import { signInWatch } from '@/core/account-scope';
import type { RawDb } from '@/platform/sql';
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
 * The one way to write with several statements: all of them count, or none. The body sends them to `raw`; through
 * `getLocalDb` they would wait for their own transaction to end.
 */
export async function writeTransaction(body: (raw: RawDb) => Promise<void>): Promise<void> {
  const db = await getLocalDb();
  await runExclusive(() => db.transact(body));
}
