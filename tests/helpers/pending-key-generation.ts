import { afterAll } from 'vitest';

/** Node aborts the whole run if the thread of a test file exits while it generates a key. */

const { generateKey } = SubtleCrypto.prototype;
const begun: Promise<unknown>[] = [];
let hasEnded = false;

SubtleCrypto.prototype.generateKey = function (this: SubtleCrypto, ...wish: Parameters<typeof generateKey>) {
  if (hasEnded) return new Promise(() => {});
  const key = generateKey.apply(this, wish);
  begun.push(key);
  return key;
} as typeof generateKey;

afterAll(async () => {
  hasEnded = true;
  await Promise.allSettled(begun);
});
