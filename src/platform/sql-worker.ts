import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { lostDatabaseChannel } from './closed-tabs';
import { createDatabaseImageSaver } from './database-image-saver';
import { deleteDatabaseImage, readDatabaseImage, writeDatabaseImage } from './database-images';
import { readRecord } from './indexed-db';
import { getDatabaseImageName, toMemoryDatabaseName } from './sql-database-names';
import { EngineDb, engineWith, loadEngine, restoreDatabaseImage } from './sql-engine';
import { loadFileEngine } from './sql-files';
import { applyPragmas } from './sql-pragmas';
import { createSqlRequestHandler, isWriteRequest, type RequestingTab, type SqlRequest } from './sql-requests';
import { shareAmongTabs } from './sql-tabs';
import type { WorkerResponse } from './worker-calls';

/** Keeps databases in the browser's files, or in memory if there are none. */

/** The engine needs one for a new database, one for its log, and a few to sort large results. */
const SPARE_FILES = 5;

const startInMemory = engineWith((module) => MemoryVFS.create('memory', module));

/**
 * Browsers have no memory that connections could share. Without it, the write-ahead log requires exclusive
 * access, and without the log, every write would wait some 20 ms for the disk.
 */
const LOCKING = 'PRAGMA locking_mode = EXCLUSIVE;';
/**
 * Caches up to 16 MB of a file. With the default of 2 MB, a large change is written and reread repeatedly.
 */
const MEMORY = 'PRAGMA cache_size = -16000;';

async function openFile(name: string): Promise<EngineDb> {
  const { sqlite, files } = await loadFileEngine();
  const missing = Math.max(0, files.getSize() + SPARE_FILES - files.getCapacity());
  // A full device cannot add any, but still opens existing databases. Errors surface when a file is needed.
  await files.addCapacity(missing).catch(() => {});
  return applyPragmas(new EngineDb(sqlite, await sqlite.open_v2(name)), LOCKING + MEMORY);
}

/**
 * For browsers without database files. The next tab that takes over, or the next start, loads the image.
 * `isInUse`: pages have already opened the database, in a tab that is gone.
 */
async function openInMemory(image: string, isInUse: boolean): Promise<EngineDb> {
  const { sqlite } = await startInMemory();
  const openEmptyDb = async () => new EngineDb(sqlite, await sqlite.open_v2(':memory:'));
  const db = await openEmptyDb();
  const kept = await readDatabaseImage(image);
  if (!kept) {
    if (isInUse) lostDatabaseChannel.send(null);
    return db;
  }
  try {
    await restoreDatabaseImage(db.pointer, kept);
    await db.ask([['SELECT count(*) FROM sqlite_master']]);
    return db;
  } catch {
    await writeDatabaseImage(`${image}-kept`, kept); // the next save overwrites the original
    await db.close().catch(() => {});
    return openEmptyDb();
  }
}

interface Opened {
  db: Promise<EngineDb>;
  /** Unique for every time the database is opened. */
  opening: string;
}

const opened = new Map<string, Opened>();

function openOnce(name: string, isInUse: boolean): Opened {
  const known = opened.get(name);
  if (known) return known;
  const image = getDatabaseImageName(name);
  const db = image === null ? openFile(name) : openInMemory(image, isInUse);
  const fresh = { db, opening: crypto.randomUUID() };
  opened.set(name, fresh);
  db.catch(() => opened.delete(name));
  return fresh;
}

const get = (name: string) => openOnce(name, true).db;

const answer = createSqlRequestHandler({
  get,
  async open(name) {
    const { db, opening } = openOnce(name, false);
    await db;
    return opening;
  },
  serialize: async (name) => (await get(name)).serialize(),
  async restore(name, image) {
    const target = await get(name);
    const { sqlite } = await loadFileEngine();
    const source = await sqlite.open_v2(':memory:');
    try {
      await restoreDatabaseImage(source, image);
      await sqlite.backup(target.pointer, 'main', source, 'main');
    } finally {
      await sqlite.close(source);
    }
    // Otherwise the write-ahead log would stay as large as the image.
    await target.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  },
  async remove(name, seen) {
    const known = opened.get(name);
    if (known && seen && known.opening !== seen) return;
    opened.delete(name);
    await known?.db.then((db) => db.close()).catch(() => {});
    const image = getDatabaseImageName(name);
    if (image !== null) {
      saves.forget(image);
      return deleteDatabaseImage(image);
    }
    const { files } = await loadFileEngine();
    for (const ending of ['', '-journal', '-wal']) files.jDelete(name + ending, 0);
  },
});

const saves = createDatabaseImageSaver(
  (image) => answer({ call: 'serialize', args: [toMemoryDatabaseName(image)] }, null) as Promise<Uint8Array>,
);

async function answerAndSave(question: SqlRequest, asker: RequestingTab | null): Promise<unknown> {
  const image = getDatabaseImageName(String(question.args[0]));
  if (image !== null && question.call === 'save') return saves.save(image);
  const result = await answer(question, asker);
  if (image !== null && isWriteRequest(question)) saves.noteWrite(image);
  return result;
}

const ask = shareAmongTabs(answerAndSave, () => {
  getReady(self.name).catch(() => {}); // opening it again reports the error
});

loadEngine().catch(() => {}); // opening a database reports the error

/** Opens the last used database while the page's scripts load. The worker is named after it. */
async function getReady(name: string) {
  const isSignedIn = (await readRecord('secrets', 'access_token')) !== undefined;
  if (name && isSignedIn) await get(name);
}

export interface SqlWorkerResponse extends WorkerResponse {
  result?: unknown;
}

self.onmessage = ({ data: { id, ...question } }: MessageEvent<SqlRequest & { id: number }>) => {
  if (id === 0) return self.postMessage({ id } satisfies SqlWorkerResponse); // immediately: `ask` may wait for another tab
  ask(question).then(
    (result) => self.postMessage({ id, result } satisfies SqlWorkerResponse),
    ({ name, message }: Error) =>
      self.postMessage({ id, error: { name, message } } satisfies SqlWorkerResponse),
  );
};
