import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test, vi } from 'vitest';
import type { FileAnswer, FilePlace, FileRequest } from './stored-files-worker';

setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;
const nextTask = () => new Promise((done) => setTimeout(done));

const bytes = { getSize: () => 7, flush() {}, close() {} };

/** Like a browser's: what nobody holds any more never answers. */
class ForgetfulEntry {
  createSyncAccessHandle() {
    return openLater(new WeakRef(this));
  }
}

async function openLater(entry: WeakRef<ForgetfulEntry>) {
  await nextTask();
  collectGarbage();
  if (!entry.deref()) return new Promise(() => {});
  return bytes;
}

const folder = { getDirectoryHandle: async () => folder, getFileHandle: async () => new ForgetfulEntry() };

test('a file opens although the garbage is collected meanwhile', async () => {
  const answers: FileAnswer[] = [];
  const worker = { postMessage: (answer: FileAnswer) => answers.push(answer) } as unknown as Worker;
  vi.stubGlobal('self', worker);
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => folder } });
  await import('./stored-files-worker');
  const question: FileRequest & FilePlace & { id: number } = {
    id: 1,
    op: 'open',
    name: 'attachments/photo',
    isInMemory: false,
  };
  worker.onmessage!({ data: question } as MessageEvent);
  await vi.waitFor(() => expect(answers).toEqual([{ id: 1, size: 7 }]));
});
