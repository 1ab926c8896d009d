import { createWorkerCalls, toTransferableBytes, type WorkerResponse } from '@/platform/worker-calls';
import type { RecordTask } from './record-worker';

/** Encrypting or decrypting a record would block the page for 10 ms or more, so a worker does it. */
const callWorker = createWorkerCalls<WorkerResponse & { bytes: Uint8Array }>(
  () => new Worker(new URL('./record-worker', window.location.href)),
);

async function runTask(task: RecordTask): Promise<Uint8Array> {
  const bytes = toTransferableBytes(task.bytes);
  return (await callWorker({ ...task, bytes }, { transfer: [bytes.buffer] })).bytes;
}

/** Encrypts a record. The buffer of `plain` may be unusable afterwards. */
export const encryptRecord = (plain: Uint8Array, key: Uint8Array, index: number): Promise<Uint8Array> =>
  runTask({ task: 'seal', bytes: plain, index, key });

/** Decrypts a record. The buffer of `record` may be unusable afterwards. */
export const decryptRecord = (record: Uint8Array, key: Uint8Array, index: number): Promise<Uint8Array> =>
  runTask({ task: 'open', bytes: record, index, key });

/** Returns the SHA-256 of a piece of a file, whose buffer may be unusable afterwards. */
export const digestPiece = (bytes: Uint8Array): Promise<Uint8Array> => runTask({ task: 'digest', bytes });
