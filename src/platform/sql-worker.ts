import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { readRecord } from './browser-records';
import { deleteDatabaseImage, readDatabaseImage, writeDatabaseImage } from './database-images';
import { lostDatabases } from './gone-tabs';
import { createImageSaves } from './image-saves';
import { type Asker, createAnswers, isWriting, type SqlQuestion } from './sql-answers';
import { EngineDb, engineWith, loadEngine, restoreImage } from './sql-engine';
import { takeFiles } from './sql-files';
import { imageOf, inMemory } from './sql-places';
import { withSettings } from './sql-settings';
import { shareAmongTabs } from './sql-tabs';
import type { WorkerAnswer } from './worker-calls';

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
  const { sqlite, files } = await takeFiles();
  const missing = Math.max(0, files.getSize() + SPARE_FILES - files.getCapacity());
  // A full device cannot add any, but still opens existing databases. Errors surface when a file is needed.
  await files.addCapacity(missing).catch(() => {});
  return withSettings(new EngineDb(sqlite, await sqlite.open_v2(name)), LOCKING + MEMORY);
}

/**
 * For browsers without database files. The next tab that takes over, or the next start, loads the image.
 * `isInUse`: pages have already opened the database, in a tab that is gone.
 */
async function openInMemory(image: string, isInUse: boolean): Promise<EngineDb> {
  const { sqlite } = await startInMemory();
  const openEmpty = async () => new EngineDb(sqlite, await sqlite.open_v2(':memory:'));
  const db = await openEmpty();
  const kept = await readDatabaseImage(image);
  if (!kept) {
    if (isInUse) lostDatabases.tell(null);
    return db;
  }
  try {
    await restoreImage(db.pointer, kept);
    await db.ask([['SELECT count(*) FROM sqlite_master']]);
    return db;
  } catch {
    await writeDatabaseImage(`${image}-kept`, kept); // the next save overwrites the original
    await db.close().catch(() => {});
    return openEmpty();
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
  const image = imageOf(name);
  const db = image === null ? openFile(name) : openInMemory(image, isInUse);
  const fresh = { db, opening: crypto.randomUUID() };
  opened.set(name, fresh);
  db.catch(() => opened.delete(name));
  return fresh;
}

const get = (name: string) => openOnce(name, true).db;

const answer = createAnswers({
  get,
  async open(name) {
    const { db, opening } = openOnce(name, false);
    await db;
    return opening;
  },
  serialize: async (name) => (await get(name)).serialize(),
  async restore(name, image) {
    const target = await get(name);
    const { sqlite } = await takeFiles();
    const source = await sqlite.open_v2(':memory:');
    try {
      await restoreImage(source, image);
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
    const image = imageOf(name);
    if (image !== null) {
      saves.forget(image);
      return deleteDatabaseImage(image);
    }
    const { files } = await takeFiles();
    for (const ending of ['', '-journal', '-wal']) files.jDelete(name + ending, 0);
  },
});

const saves = createImageSaves(
  (image) => answer({ call: 'serialize', args: [inMemory(image)] }, null) as Promise<Uint8Array>,
);

async function answerAndSave(question: SqlQuestion, asker: Asker | null): Promise<unknown> {
  const image = imageOf(String(question.args[0]));
  if (image !== null && question.call === 'save') return saves.save(image);
  const result = await answer(question, asker);
  if (image !== null && isWriting(question)) saves.noteWrite(image);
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

export interface SqlWorkerAnswer extends WorkerAnswer {
  result?: unknown;
}

self.onmessage = ({ data: { id, ...question } }: MessageEvent<SqlQuestion & { id: number }>) => {
  if (id === 0) return self.postMessage({ id } satisfies SqlWorkerAnswer); // immediately: `ask` may wait for another tab
  ask(question).then(
    (result) => self.postMessage({ id, result } satisfies SqlWorkerAnswer),
    ({ name, message }: Error) =>
      self.postMessage({ id, error: { name, message } } satisfies SqlWorkerAnswer),
  );
};
