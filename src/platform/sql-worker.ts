/** Keeps databases in files, or in memory if the browser does not support that. */
import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { lostDatabaseChannel } from './closed-tabs';
import { backUpDatabaseImage, createDatabaseImageSaver } from './database-image-saver';
import { deleteDatabaseImage, readDatabaseImage } from './database-images';
import { readRecord } from './indexed-db';
import { getDatabaseImageName, toMemoryDatabaseName } from './sql-database-names';
import { createEngineLoader, EngineDb, loadEngine, restoreDatabaseImage } from './sql-engine';
import { loadFileEngine } from './sql-files';
import { applyPragmas } from './sql-pragmas';
import { createSqlRequestHandler, isWriteRequest, type RequestingTab, type SqlRequest } from './sql-requests';
import { shareAmongTabs } from './sql-tabs';
import type { WorkerResponse } from './worker-calls';

/** The engine needs one for a new database, one for its log, and a few to sort large results. */
const SPARE_FILES = 5;

const startInMemory = createEngineLoader((module) => MemoryVFS.create('memory', module));

/**
 * Browsers have no memory that connections could share. Without it, the write-ahead log requires exclusive
 * access, and without the log, every write would wait some 20 ms for the disk.
 */
const LOCKING = 'PRAGMA locking_mode = EXCLUSIVE;';
/**
 * Caches up to 16 MB of a file. With the default of 2 MB, a large change is written and reread repeatedly.
 */
const CACHE_SIZE = 'PRAGMA cache_size = -16000;';

async function openFile(name: string): Promise<EngineDb> {
  const { sqlite, files } = await loadFileEngine();
  const missingFiles = Math.max(0, files.getSize() + SPARE_FILES - files.getCapacity());
  // A full device cannot add any, but still opens existing databases. Errors surface when a file is needed.
  await files.addCapacity(missingFiles).catch(() => {});
  return applyPragmas(new EngineDb(sqlite, await sqlite.open_v2(name)), LOCKING + CACHE_SIZE);
}

/**
 * For browsers without database files. After changes, an image of the database is saved, which the next start
 * or the next tab that takes over loads.
 * `isInUse`: pages have already opened the database, in a tab that has closed.
 */
async function openInMemory(imageName: string, isInUse: boolean): Promise<EngineDb> {
  const { sqlite } = await startInMemory();
  const openEmptyDb = async () => new EngineDb(sqlite, await sqlite.open_v2(':memory:'));
  const db = await openEmptyDb();
  const savedImage = await readDatabaseImage(imageName);
  if (!savedImage) {
    if (isInUse) lostDatabaseChannel.send(null);
    return db;
  }
  try {
    await restoreDatabaseImage(db.pointer, savedImage);
    await db.runBatch([['SELECT count(*) FROM sqlite_master']]);
    return db;
  } catch {
    await backUpDatabaseImage(`${imageName}-kept`, savedImage); // the next save overwrites the original
    await db.close().catch(() => {});
    return openEmptyDb();
  }
}

interface OpenDatabase {
  db: Promise<EngineDb>;
  /** Unique for every time the database is opened. */
  openingId: string;
}

const openDatabases = new Map<string, OpenDatabase>();

function openOnce(name: string, isInUse: boolean): OpenDatabase {
  const existing = openDatabases.get(name);
  if (existing) return existing;
  const imageName = getDatabaseImageName(name);
  const db = imageName === null ? openFile(name) : openInMemory(imageName, isInUse);
  const entry = { db, openingId: crypto.randomUUID() };
  openDatabases.set(name, entry);
  db.catch(() => openDatabases.delete(name));
  return entry;
}

const getDatabase = (name: string) => openOnce(name, /* isInUse */ true).db;

const handleRequest = createSqlRequestHandler({
  get: getDatabase,
  async open(name) {
    const { db, openingId } = openOnce(name, /* isInUse */ false);
    await db;
    return openingId;
  },
  serialize: async (name) => (await getDatabase(name)).serialize(),
  async restore(name, image) {
    const target = await getDatabase(name);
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
  async remove(name, expectedId) {
    const existing = openDatabases.get(name);
    if (existing && expectedId && existing.openingId !== expectedId) return;
    openDatabases.delete(name);
    await existing?.db.then((db) => db.close()).catch(() => {});
    const imageName = getDatabaseImageName(name);
    if (imageName !== null) {
      imageSaver.cancelSaves(imageName);
      return deleteDatabaseImage(imageName);
    }
    const { files } = await loadFileEngine();
    for (const suffix of ['', '-journal', '-wal']) files.jDelete(name + suffix, 0);
  },
});

const imageSaver = createDatabaseImageSaver(
  (name) =>
    handleRequest({ call: 'serialize', args: [toMemoryDatabaseName(name)] }, null) as Promise<Uint8Array>,
);

async function handleAndSave(request: SqlRequest, requester: RequestingTab | null): Promise<unknown> {
  const imageName = getDatabaseImageName(String(request.args[0]));
  if (imageName !== null && request.call === 'save') return imageSaver.save(imageName);
  const result = await handleRequest(request, requester);
  if (imageName !== null && isWriteRequest(request)) imageSaver.scheduleSave(imageName);
  return result;
}

const sendRequest = shareAmongTabs(handleAndSave, () => {
  preopenLastDatabase(self.name).catch(() => {}); // opening it again reports the error
});

loadEngine().catch(() => {}); // opening a database reports the error

/** Opens the last used database while the page's scripts load. The worker is named after it. */
async function preopenLastDatabase(name: string) {
  const isSignedIn = (await readRecord('secrets', 'access_token')) !== undefined;
  if (name && isSignedIn) await getDatabase(name);
}

export interface SqlWorkerResponse extends WorkerResponse {
  result?: unknown;
}

self.onmessage = ({ data: { id, ...request } }: MessageEvent<SqlRequest & { id: number }>) => {
  // Responds immediately, because `sendRequest` may wait for another tab.
  if (id === 0) return self.postMessage({ id } satisfies SqlWorkerResponse);
  sendRequest(request).then(
    (result) => self.postMessage({ id, result } satisfies SqlWorkerResponse),
    ({ name, message }: Error) =>
      self.postMessage({ id, error: { name, message } } satisfies SqlWorkerResponse),
  );
};
