import { beforeEach, expect, test, vi } from 'vitest';
import { createWorkerCalls } from './worker-calls';

/** Responds with the bytes it receives. */
class FakeWorker extends EventTarget {
  onmessage = (_response: { data: object }) => {};
  terminate = vi.fn();
  constructor(readonly isLost: boolean) {
    super();
  }
  postMessage(message: object, transfer: Transferable[] = []) {
    const data = structuredClone(message, { transfer });
    if (!this.isLost) queueMicrotask(() => this.onmessage({ data }));
  }
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('navigator', { serviceWorker: { controller: {} } });
});

test('a worker that the browser lost during its start is terminated, and another one receives the same request', async () => {
  const workers = [new FakeWorker(/* isLost */ true), new FakeWorker(/* isLost */ false)];
  const start = vi.fn(() => workers[start.mock.calls.length - 1] as unknown as Worker);
  const callWorker = createWorkerCalls<{ id: number; bytes: Uint8Array }>(start);
  const bytes = new Uint8Array([7]);
  const response = callWorker({ bytes }, { transfer: [bytes.buffer] });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(workers.map(({ terminate }) => terminate.mock.calls.length)).toEqual([1, 0]);
  expect(start).toHaveBeenCalledTimes(2);
  expect((await response).bytes).toEqual(new Uint8Array([7]));
});

test('after the device has slept, a worker can respond before another one is started', async () => {
  const worker = new FakeWorker(/* isLost */ true);
  const start = vi.fn(() => worker as unknown as Worker);
  const response = createWorkerCalls(start)({});
  vi.advanceTimersToNextTimer(); // time has passed while the device slept
  await vi.advanceTimersByTimeAsync(100);
  worker.onmessage({ data: { id: 1 } });
  await response;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(start).toHaveBeenCalledOnce();
});
