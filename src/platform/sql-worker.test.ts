import { readFile } from 'node:fs/promises';
import { beforeAll, expect, test, vi } from 'vitest';
import { memoryFiles, openMemoryFile } from './memory-files';
import { toMemoryDatabaseName } from './sql-database-names';
import type { SqlRequest } from './sql-requests';
import type { SqlWorkerResponse } from './sql-worker';

vi.mock('./cross-tab-lock', () => import('./cross-tab-lock.web'));
vi.mock('./cross-tab-channel', () => import('./cross-tab-channel.web'));
// A user is signed in, and no database image is saved.
vi.mock('./indexed-db', () => ({
  readRecord: async (store: string) => (store === 'secrets' ? {} : undefined),
}));
// Loads the engine of the web app from its file.
vi.mock('../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm', () => ({ default: 'engine' }));
vi.stubGlobal('fetch', async () => {
  const engine = await readFile('node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm');
  return new Response(engine, { headers: { 'content-type': 'application/wasm' } });
});

/** What the browser returns for a write of this many bytes. */
let countWritten = (bytes: number) => bytes;
let folderReads = 0;

/** The engine also passes arrays of 4-byte numbers. */
const bytesOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new Uint8Array(buffer, byteOffset, byteLength);

class Entry {
  readonly kind = 'file';
  constructor(readonly name: string) {}
  async createSyncAccessHandle() {
    const file = await openMemoryFile(this.name);
    return {
      ...file,
      read: (bytes: Uint8Array, options: { at: number }) => file.read(bytesOf(bytes), options),
      write: (bytes: Uint8Array, options: { at: number }) =>
        countWritten(file.write(bytesOf(bytes), options)),
    };
  }
  async getFile() {
    return memoryFiles.get(this.name);
  }
}
const entries = () => [...memoryFiles.keys()].map((name) => [name, new Entry(name)] as const);
const folder = {
  getDirectoryHandle: async () => folder,
  getFileHandle: async (name: string) => new Entry(name),
  removeEntry: async (name: string) => void memoryFiles.delete(name),
  async *[Symbol.asyncIterator]() {
    yield* entries();
  },
  async *values() {
    for (const [, entry] of entries()) yield entry;
  },
  async *keys() {
    folderReads += 1;
    yield* memoryFiles.keys();
  },
};

const worker = {
  name: 'opened last.db', // the last used database, which the worker opens when it starts
  FileSystemFileHandle: Entry,
  postMessage: (_response: SqlWorkerResponse & { id: number }) => {},
  onmessage: (_request: { data: SqlRequest & { id: number } }) => {},
};

let lastId = 0;
function sendTo(name: string, call: SqlRequest['call'], ...args: unknown[]): Promise<SqlWorkerResponse> {
  lastId += 1;
  const id = lastId;
  return new Promise((resolve) => {
    worker.postMessage = (response) => void (response.id === id && resolve(response));
    worker.onmessage({ data: { id, call, args: [name, ...args] } });
  });
}
const send = (call: SqlRequest['call'], ...args: unknown[]) => sendTo('chats.db', call, ...args);

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  vi.stubGlobal('self', worker);
  vi.stubGlobal('FileSystemFileHandle', Entry);
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => folder }, locks: navigator.locks });
  await import('./sql-worker');
  await send('open');
  expect(await send('exec', 'CREATE TABLE texts (text)')).not.toHaveProperty('error');
});

test('a database that is opened while another one is being prepared is not mixed up with it', async () => {
  expect(await sendTo('opened last.db', 'exec', 'CREATE TABLE texts (text)')).not.toHaveProperty('error');
});

test.each([
  ['too few bytes', (bytes: number) => bytes - 1, 'full'],
  ['the error code of a full device', () => 4_294_967_288, 'full'],
  ['the error code of a missing file', () => 4_294_967_292, 'disk I/O error'],
])('a write that returns %s fails, and the next one succeeds', async (_what, count, reason) => {
  countWritten = count;
  const { error } = await send('exec', "INSERT INTO texts VALUES ('a')");
  countWritten = (bytes) => bytes;
  expect(error?.message).toContain(reason);
  expect(await send('exec', "INSERT INTO texts VALUES ('b')")).not.toHaveProperty('error');
});

test('a database opens even if there is no space for spare files', async () => {
  const { getFileHandle } = folder;
  folder.getFileHandle = () => Promise.reject(new DOMException('no room', 'QuotaExceededError'));
  const opened = await sendTo('other chats.db', 'open');
  folder.getFileHandle = getFileHandle;
  expect(opened).not.toHaveProperty('error');
});

test('a full device finds its databases even though it could not finish a spare file', async () => {
  const start = async () => {
    vi.resetModules();
    return (await import('./sql-files')).loadFileEngine();
  };
  const { files } = await start();
  const capacity = files.getCapacity();
  await files.close();
  memoryFiles.set('unfinished', new Blob());
  countWritten = () => {
    throw new DOMException('no room', 'QuotaExceededError');
  };
  const restarted = await start().finally(() => {
    countWritten = (bytes) => bytes;
  });
  expect(restarted.files.getCapacity()).toBe(capacity);
});

test('an idle window keeps looking up its files, so that the browser does not lose them', async () => {
  await vi.advanceTimersByTimeAsync(9 * 60_000);
  expect(folderReads).toBeGreaterThan(1);
});

test('where databases are kept in memory, pages are notified if the tab with their database closed before its first image was saved', async () => {
  const channel = new BroadcastChannel('kestrup-lost-database');
  const listener = vi.fn();
  channel.onmessage = listener;
  const query = [['SELECT 1']];
  await sendTo(toMemoryDatabaseName('opened here'), 'open');
  await sendTo(toMemoryDatabaseName('opened here'), 'ask', query);
  await sendTo(toMemoryDatabaseName('opened elsewhere'), 'ask', query);
  await sendTo(toMemoryDatabaseName('opened elsewhere'), 'ask', query);
  await vi.waitFor(() => expect(listener).toHaveBeenCalledOnce());
  channel.close();
});
