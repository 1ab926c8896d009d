/**
 * Gives the SQL engine access to the browser's files. It needs synchronous access, which only workers have.
 */
import { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';
import { batchWrites } from './batched-writes';
import { releasedFilesChannel } from './closed-tabs';
import { withCrossTabLock } from './cross-tab-lock';
import { isStorageFull, type SyncFile } from './memory-files';
import { createEngineLoader } from './sql-engine';

/** The name of the folder since the first version. */
const FOLDER = 'expo-sqlite';
/** The engine's error code for a full device. */
const SQLITE_FULL = 13;

interface FileEntry extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<SyncFile>;
}

/** Keeps handles referenced while they open: browsers never respond for a garbage-collected file handle. */
const openingHandles = new Set<FileEntry>();

/** The result of the last write. */
let writtenBytes = 0;

function patchFileHandles() {
  const entries = FileSystemFileHandle.prototype as FileEntry;
  const { createSyncAccessHandle } = entries;
  entries.createSyncAccessHandle = async function (this: FileEntry) {
    openingHandles.add(this);
    try {
      const file = await createSyncAccessHandle.call(this);
      const write = file.write.bind(file);
      file.write = (...args) => {
        writtenBytes = write(...args);
        return writtenBytes;
      };
      return file;
    } finally {
      openingHandles.delete(this);
    }
  };
}
// Some browsers have no such files, or none in private windows.
if ('FileSystemFileHandle' in self) patchFileHandles();

const KEEP_ALIVE_INTERVAL_MS = 3 * 60_000;

const openFolder = async () => (await navigator.storage.getDirectory()).getDirectoryHandle(FOLDER);

/** Chromium loses all files of a private window ten minutes after the last time one was looked up. */
async function keepFilesAlive() {
  await (await openFolder()).keys().next();
}

/** The size of the header that the engine writes to each file before the database. */
const HEADER_BYTES = 4096;

/**
 * A full device leaves files with incomplete headers, and the engine would run out of space repairing them.
 */
async function deleteIncompleteFiles() {
  const folder = await openFolder();
  for await (const entry of folder.values()) {
    const isIncomplete = entry.kind === 'file' && (await entry.getFile()).size < HEADER_BYTES;
    if (isIncomplete) await folder.removeEntry(entry.name);
  }
}

/** The tab that used the files before releases them within a moment, so opening them is retried. */
const OPEN_ATTEMPTS = 50;
const OPEN_RETRY_MS = 50;

/**
 * The lock of an earlier version with a database per tab: the tab with the files never shares or frees them.
 */
const LEGACY_LOCK = 'database-files';

/** While such a tab is open, all others keep everything in memory. They reload when it has closed. */
async function assertNoLegacyTab() {
  const { held = [] } = await navigator.locks.query();
  if (!held.some(({ name }) => name === `kestrup-${LEGACY_LOCK}`)) return;
  void withCrossTabLock(LEGACY_LOCK, async () => releasedFilesChannel.send(null));
  throw new Error('a tab with an earlier version of the app holds the database files');
}

async function openFileSystem(module: object): Promise<AccessHandlePoolVFS> {
  let isCleanedUp = false;
  for (let attempt = 1; ; attempt++) {
    try {
      return await AccessHandlePoolVFS.create(FOLDER, module);
    } catch (error) {
      const { name } = error as Error;
      if (name === 'QuotaExceededError' && !isCleanedUp) {
        await deleteIncompleteFiles();
        isCleanedUp = true;
        continue;
      }
      if (name !== 'NoModificationAllowedError') throw error;
      if (attempt === OPEN_ATTEMPTS) {
        await assertNoLegacyTab();
        throw error;
      }
      await new Promise((resolve) => setTimeout(resolve, OPEN_RETRY_MS));
    }
  }
}

/** The engine with these files. No other tab can use them at the same time. */
export const loadFileEngine = createEngineLoader(async (module) => {
  const files = await openFileSystem(module);
  // Errors surface when a file is needed.
  setInterval(() => void keepFilesAlive().catch(() => {}), KEEP_ALIVE_INTERVAL_MS);
  const write = files.jWrite.bind(files);
  // An error thrown through the engine would interrupt its work halfway, and it mistakes a short write for a
  // disk error.
  files.jWrite = (...args) => {
    try {
      const code = write(...args);
      return code !== 0 && isStorageFull(writtenBytes, args[1].byteLength) ? SQLITE_FULL : code;
    } catch (error) {
      if ((error as Error).name === 'QuotaExceededError') return SQLITE_FULL;
      throw error;
    }
  };
  batchWrites(files);
  return files;
});
