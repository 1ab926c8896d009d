import { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';
import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import { readRecord } from './browser-records';
import { withCrossTabLock } from './cross-tab-lock';
import { deleteDatabaseImage, readDatabaseImage, writeDatabaseImage } from './database-images';
import { freedFiles, lostDatabases } from './gone-tabs';
import { createImageSaves } from './image-saves';
import { joinWrites } from './joined-writes';
import { foundNoRoom, type SyncFile } from './memory-files';
import { type Asker, createAnswers, isWriting, type SqlQuestion } from './sql-answers';
import { EngineDb, engineWith, loadEngine, restoreImage } from './sql-engine';
import { imageOf, inMemory } from './sql-places';
import { withSettings } from './sql-settings';
import { shareAmongTabs } from './sql-tabs';
import type { WorkerAnswer } from './worker-calls';

/** Keeps databases in files of the browser. Only a worker gets files that answer at once, as the engine needs them. */

/** The name of their folder since the first version. */
const FOLDER = 'expo-sqlite';
/** A new database takes one, another what the engine notes beside it, and large answers a few while they are sorted. */
const SPARE_FILES = 5;

/** The engine's word for a full device. */
const NO_ROOM = 13;

interface FileEntry extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<SyncFile>;
}

/** Browsers forget to answer for an entry that their collector has taken meanwhile, and the engine's files hold none. */
const opening = new Set<FileEntry>();

/** What the last write has answered. */
let writtenBytes = 0;

function watchEntries() {
  const entries = FileSystemFileHandle.prototype as FileEntry;
  const { createSyncAccessHandle } = entries;
  entries.createSyncAccessHandle = async function (this: FileEntry) {
    opening.add(this);
    try {
      const file = await createSyncAccessHandle.call(this);
      const write = file.write.bind(file);
      file.write = (...args) => {
        writtenBytes = write(...args);
        return writtenBytes;
      };
      return file;
    } finally {
      opening.delete(this);
    }
  };
}
// Some browsers have no such files, or none in private windows.
if ('FileSystemFileHandle' in self) watchEntries();

const LOOK_EVERY_MS = 3 * 60_000;

/** Chromium loses all files of a private window ten minutes after somebody has last looked for one. */
async function lookForFiles() {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle(FOLDER);
  await folder.keys().next();
}

/** The tab that had them before lets go of them within a moment. */
const TAKING_ATTEMPTS = 50;
const TAKING_PAUSE_MS = 50;

/** Held by the tab with the files while each tab had a database of its own. It lets go of nothing and answers nobody. */
const FORMER_KEEPER = 'database-files';

/** Beside such a tab all others keep everything in memory, and begin anew when it is gone. */
async function checkFormerKeeper() {
  const { held = [] } = await navigator.locks.query();
  if (!held.some(({ name }) => name === `kestrup-${FORMER_KEEPER}`)) return;
  void withCrossTabLock(FORMER_KEEPER, async () => freedFiles.tell(null));
  throw new Error('a tab of a former version has the files');
}

async function takeFolder(module: object): Promise<AccessHandlePoolVFS> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await AccessHandlePoolVFS.create(FOLDER, module);
    } catch (error) {
      if ((error as Error).name !== 'NoModificationAllowedError') throw error;
      if (attempt === TAKING_ATTEMPTS) {
        await checkFormerKeeper();
        throw error;
      }
      await new Promise((resolve) => setTimeout(resolve, TAKING_PAUSE_MS));
    }
  }
}

const takeFiles = engineWith(async (module) => {
  const files = await takeFolder(module);
  setInterval(() => void lookForFiles().catch(() => {}), LOOK_EVERY_MS); // who needs a file hears what is wrong
  const write = files.jWrite.bind(files);
  // An error thrown through the engine would leave it in the middle of its work. A short write is a broken disk to it.
  files.jWrite = (...args) => {
    try {
      const code = write(...args);
      return code !== 0 && foundNoRoom(writtenBytes, args[1].byteLength) ? NO_ROOM : code;
    } catch (error) {
      if ((error as Error).name === 'QuotaExceededError') return NO_ROOM;
      throw error;
    }
  };
  joinWrites(files);
  return files;
});

const startInMemory = engineWith((module) => MemoryVFS.create('memory', module));

/**
 * A browser has no memory that connections could share, and without it only a sole user gets the write-ahead log:
 * otherwise every write would wait for the disk, some 20 ms.
 */
const LOCKING = 'PRAGMA locking_mode = EXCLUSIVE;';
/** The engine remembers up to 16 MB of a file. With the usual 2, a large change is written and read again and again. */
const MEMORY = 'PRAGMA cache_size = -16000;';

async function openFile(name: string): Promise<EngineDb> {
  const { sqlite, files } = await takeFiles();
  const missing = Math.max(0, files.getSize() + SPARE_FILES - files.getCapacity());
  await files.addCapacity(missing).catch(() => {}); // a full device has no more, and opens the databases that are there
  return withSettings(new EngineDb(sqlite, await sqlite.open_v2(name)), LOCKING + MEMORY);
}

/**
 * Where the browser has no files for it. The next tab that keeps it, or the next start, begins with its image.
 * `isInUse`: pages have opened it already, in a tab that has gone.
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
    await writeDatabaseImage(`${image}-kept`, kept); // the next save writes over it
    await db.close().catch(() => {});
    return openEmpty();
  }
}

interface Opened {
  db: Promise<EngineDb>;
  /** Another one each time. */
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
    // What the engine notes beside the file would stay as large as the image.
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
  getReady(self.name).catch(() => {}); // opening it again tells what is wrong
});

loadEngine().catch(() => {}); // the opening tells what is wrong

/** While the page's scripts load, the database gets ready that was open last. Its name comes with the worker's. */
async function getReady(name: string) {
  const isSignedIn = (await readRecord('secrets', 'access_token')) !== undefined;
  if (name && isSignedIn) await get(name);
}

export interface SqlWorkerAnswer extends WorkerAnswer {
  result?: unknown;
}

self.onmessage = ({ data: { id, ...question } }: MessageEvent<SqlQuestion & { id: number }>) => {
  ask(question).then(
    (result) => self.postMessage({ id, result } satisfies SqlWorkerAnswer),
    ({ name, message }: Error) =>
      self.postMessage({ id, error: { name, message } } satisfies SqlWorkerAnswer),
  );
};
