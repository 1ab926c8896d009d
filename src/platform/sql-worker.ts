import { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';
import { readRecord } from './browser-records';
import { holdForThisPage } from './cross-tab-lock';
import { EngineDb, engineWith, loadEngine, restoreImage } from './sql-engine';
import { withSettings } from './sql-settings';
import type { BatchOptions, SqlStep } from './sql-types';
import type { WorkerAnswer } from './worker-calls';

/** Keeps databases in files of the browser. Only a worker gets files that answer at once, as the engine needs them. */

/** The name of their folder since the first version. */
const FOLDER = 'expo-sqlite';
/** A new database takes one, another what the engine notes beside it, and large answers a few while they are sorted. */
const SPARE_FILES = 5;

/** The engine's word for a full device. */
const NO_ROOM = 13;

interface FileEntry extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<unknown>;
}

/** Browsers forget to answer for an entry that their collector has taken meanwhile, and the engine's files hold none. */
const opening = new Set<FileEntry>();

function holdOpeningEntries() {
  const entries = FileSystemFileHandle.prototype as FileEntry;
  const { createSyncAccessHandle } = entries;
  entries.createSyncAccessHandle = async function (this: FileEntry) {
    opening.add(this);
    try {
      return await createSyncAccessHandle.call(this);
    } finally {
      opening.delete(this);
    }
  };
}
// Private windows have no such files.
if ('FileSystemFileHandle' in self) holdOpeningEntries();

/** From then on no other tab can open them. */
const takeFiles = engineWith(async (module) => {
  const files = await AccessHandlePoolVFS.create(FOLDER, module);
  const write = files.jWrite.bind(files);
  // An error thrown through the engine would leave it in the middle of its work, and a short write means a broken disk.
  files.jWrite = (...args) => {
    try {
      return write(...args) === 0 ? 0 : NO_ROOM;
    } catch (error) {
      if ((error as Error).name === 'QuotaExceededError') return NO_ROOM;
      throw error;
    }
  };
  return files;
});

/** One name stands for every database: the files are taken together. It is this worker's as long as the page lives. */
const hold = () => holdForThisPage('database-files');

/**
 * A browser has no memory that connections could share, and without it only a sole user gets the write-ahead log:
 * otherwise every write would wait for the disk, some 20 ms.
 */
const LOCKING = 'PRAGMA locking_mode = EXCLUSIVE;';
/** The engine remembers up to 16 MB of a file. With the usual 2, a large change is written and read again and again. */
const MEMORY = 'PRAGMA cache_size = -16000;';

async function openFile(name: string): Promise<EngineDb> {
  const { sqlite, files } = await takeFiles();
  await files.addCapacity(Math.max(0, files.getSize() + SPARE_FILES - files.getCapacity()));
  return withSettings(new EngineDb(sqlite, await sqlite.open_v2(name)), LOCKING + MEMORY);
}

/** Opened before anybody has asked for it. */
let early: { name: string; db: Promise<EngineDb> } | null = null;

function takeEarly(name: string): Promise<EngineDb> | null {
  if (early?.name !== name) return null;
  const { db } = early;
  early = null;
  return db;
}

/** While the page's scripts load, the database gets ready that was open last. Its name comes with the worker's. */
async function getReady(name: string) {
  loadEngine().catch(() => {}); // the opening tells what is wrong
  const isSignedIn = (await readRecord('secrets', 'access_token')) !== undefined;
  if (!name || !isSignedIn || !(await hold())) return;
  early = { name, db: openFile(name) };
  early.db.catch(() => {}); // told to whoever asks for it
}
getReady(self.name).catch(() => {});

const databases: EngineDb[] = [];

/** Databases go by their place in the list of those that were opened. */
const calls = {
  hold,
  async open(name: string): Promise<number> {
    return databases.push(await (takeEarly(name) ?? openFile(name))) - 1;
  },
  exec: (db: number, sql: string) => databases[db]!.exec(sql),
  ask: (db: number, steps: SqlStep[], options?: BatchOptions) => databases[db]!.ask(steps, options),
  serialize: (db: number) => databases[db]!.serialize(),
  close: (db: number) => databases[db]!.close(),
  async restore(db: number, image: Uint8Array) {
    const { sqlite } = await takeFiles();
    const source = await sqlite.open_v2(':memory:');
    try {
      await restoreImage(source, image);
      await sqlite.backup(databases[db]!.pointer, 'main', source, 'main');
    } finally {
      await sqlite.close(source);
    }
    // What the engine notes beside the file would stay as large as the image.
    await databases[db]!.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  },
  async remove(name: string) {
    await takeEarly(name)
      ?.then((db) => db.close())
      .catch(() => {});
    const { files } = await takeFiles();
    for (const ending of ['', '-journal', '-wal']) files.jDelete(name + ending, 0);
  },
};

export type SqlCalls = typeof calls;

export interface SqlQuestion {
  call: keyof SqlCalls;
  args: unknown[];
}

export interface SqlWorkerAnswer extends WorkerAnswer {
  result?: unknown;
}

let last: Promise<unknown> = Promise.resolve();

self.onmessage = ({ data: { id, call, args } }: MessageEvent<SqlQuestion & { id: number }>) => {
  last = last
    .then(() => (calls[call] as (...args: unknown[]) => unknown)(...args))
    .then(
      (result) => self.postMessage({ id, result } satisfies SqlWorkerAnswer),
      ({ name, message }: Error) =>
        self.postMessage({ id, error: { name, message } } satisfies SqlWorkerAnswer),
    );
};
