import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { beforeAll, expect, test, vi } from 'vitest';
import type { FileRequest, FileResponse, StorageMode } from './stored-files-worker';

setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;
const nextTask = () => new Promise((done) => setTimeout(done));

let writeResult = 0;
const accessHandle = { getSize: () => 7, write: () => writeResult, flush() {}, close() {} };

/** Behaves like a browser's file handle, which never responds once it is garbage-collected. */
class ForgetfulEntry {
  createSyncAccessHandle() {
    return openLater(new WeakRef(this));
  }
}

async function openLater(entry: WeakRef<ForgetfulEntry>) {
  await nextTask();
  collectGarbage();
  if (!entry.deref()) return new Promise(() => {});
  return accessHandle;
}

const folder = { getDirectoryHandle: async () => folder, getFileHandle: async () => new ForgetfulEntry() };

const responses: FileResponse[] = [];
const worker = { postMessage: (response: FileResponse) => responses.push(response) } as unknown as Worker;

async function sendRequest(request: FileRequest): Promise<FileResponse> {
  const message: FileRequest & StorageMode & { id: number } = { id: 1, ...request, isInMemory: false };
  worker.onmessage!({ data: message } as MessageEvent);
  await vi.waitFor(() => expect(responses).toHaveLength(1));
  return responses.pop()!;
}

beforeAll(async () => {
  vi.stubGlobal('self', worker);
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => folder } });
  await import('./stored-files-worker');
});

test('a file opens even if garbage is collected meanwhile', async () => {
  expect(await sendRequest({ op: 'open', name: 'attachments/photo' })).toEqual({ id: 1, size: 7 });
});

test.each([
  ['succeeds if the browser returns the number of bytes', 3, undefined],
  ['reports a full device if the browser returns fewer bytes', 2, 'QuotaExceededError'],
  ['reports a missing file if the browser returns that error code', 4_294_967_292, 'NotFoundError'],
])('a write %s', async (_, result, errorName) => {
  writeResult = result;
  const { error } = await sendRequest({
    op: 'write',
    name: 'attachments/photo',
    offset: 0,
    bytes: new Uint8Array(3),
  });
  expect(error?.name).toBe(errorName);
});

test('a download without a response ends after two minutes, as a lost connection', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', (_url: string, { signal }: { signal: AbortSignal }) => {
    return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  });
  const response = sendRequest({
    op: 'fetch',
    name: 'film',
    offset: 0,
    url: '/film',
    headers: {},
    transfer: 1,
  });
  await vi.advanceTimersByTimeAsync(120_000);
  expect((await response).error?.name).toBe('TypeError');
});
