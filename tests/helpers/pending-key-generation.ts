/**
 * Node aborts the whole run if the thread of a test file exits while it generates a key. So each file waits
 * for its keys, and generates no more once its tests are done.
 */
import { afterAll } from 'vitest';

const { generateKey } = SubtleCrypto.prototype;
const pendingKeys: Promise<unknown>[] = [];
let areTestsDone = false;

SubtleCrypto.prototype.generateKey = function (this: SubtleCrypto, ...args: Parameters<typeof generateKey>) {
  if (areTestsDone) return new Promise(() => {});
  const key = generateKey.apply(this, args);
  pendingKeys.push(key);
  return key;
} as typeof generateKey;

afterAll(async () => {
  areTestsDone = true;
  await Promise.allSettled(pendingKeys);
});
