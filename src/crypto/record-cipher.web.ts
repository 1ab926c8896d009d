import { createWorkerCalls, ownBytes, type WorkerAnswer } from '@/platform/worker-calls';

/** A record keeps a page from drawing for 10 ms and more: a worker seals and opens them. */
const ask = createWorkerCalls<WorkerAnswer & { bytes: Uint8Array }>(
  () => new Worker(new URL('./record-worker', window.location.href)),
);

async function work(task: 'seal' | 'open', bytes: Uint8Array, index: number, key: Uint8Array) {
  const own = ownBytes(bytes);
  return (await ask({ task, bytes: own, index, key }, { given: [own.buffer] })).bytes;
}

export const sealRecord = (plain: Uint8Array, index: number, key: Uint8Array): Promise<Uint8Array> =>
  work('seal', plain, index, key);

export const openRecord = (record: Uint8Array, key: Uint8Array, index: number): Promise<Uint8Array> =>
  work('open', record, index, key);
