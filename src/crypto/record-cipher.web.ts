import { createWorkerCalls, type WorkerAnswer } from '@/platform/worker-calls';

/** A record keeps a page from drawing for 10 ms and more: a worker seals and opens them. */
const ask = createWorkerCalls<WorkerAnswer & { bytes: Uint8Array }>(
  () => new Worker(new URL('./record-worker', window.location.href)),
);

async function work(task: 'seal' | 'open', bytes: Uint8Array, index: number, key: Uint8Array) {
  // Only bytes that fill their memory can be handed over; a part of larger ones would take all of them along.
  const own = bytes.byteLength === bytes.buffer.byteLength ? bytes : bytes.slice();
  return (await ask({ task, bytes: own, index, key }, [own.buffer])).bytes;
}

export const sealRecord = (plain: Uint8Array, index: number, key: Uint8Array): Promise<Uint8Array> =>
  work('seal', plain, index, key);

export const openRecord = (record: Uint8Array, key: Uint8Array, index: number): Promise<Uint8Array> =>
  work('open', record, index, key);
