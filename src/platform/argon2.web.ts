import type { Argon2Options } from './argon2-types';
import { createWorkerCalls, type WorkerResponse } from './worker-calls';

export type { Argon2Options } from './argon2-types';

const callWorker = createWorkerCalls<WorkerResponse & { key: Uint8Array }>(
  () => new Worker('/argon2-worker.js'),
);

export async function argon2id(
  password: Uint8Array,
  salt: Uint8Array,
  options: Argon2Options,
): Promise<Uint8Array> {
  return (await callWorker({ password, salt, ...options })).key;
}
