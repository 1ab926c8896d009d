import { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';
import { batchWrites } from './batched-writes';
import { releasedFilesChannel } from './closed-tabs';
import { withCrossTabLock } from './cross-tab-lock';
import { isStorageFull, type SyncFile } from './memory-files';
import { engineWith } from './sql-engine';

/** The browser's files as the engine needs them. Only workers have synchronous access to files. */

/** The name of the folder since the first version. */
const FOLDER = 'expo-sqlite';
/** The engine's error code for a full device. */
const NO_ROOM = 13;

interface FileEntry extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<SyncFile>;
}

/** Keeps handles referenced while they open: browsers never respond for a garbage-collected file handle. */
const opening = new Set<FileEntry>();

/** The result of the last write. */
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

const openFolder = async () => (await navigator.storage.getDirectory()).getDirectoryHandle(FOLDER);

/** Chromium loses all files of a private window ten minutes after the last time one was looked up. */
async function lookForFiles() {
  await (await openFolder()).keys().next();
}

/** The size of the header that the engine writes to each file before the database. */
const HEAD_BYTES = 4096;

/**
 * A full device leaves files with incomplete headers, and the engine would run out of space repairing them.
 */
async function deleteUnfinished() {
  const folder = await openFolder();
  for await (const entry of folder.values()) {
    const isUnfinished = entry.kind === 'file' && (await entry.getFile()).size < HEAD_BYTES;
    if (isUnfinished) await folder.removeEntry(entry.name);
  }
}

/** The tab that used them before releases them within a moment. */
const TAKING_ATTEMPTS = 50;
const TAKING_PAUSE_MS = 50;

/**
 * The lock of an earlier version with a database per tab: the tab with the files never shares or frees them.
 */
const FORMER_KEEPER = 'database-files';

/** While such a tab is open, all others keep everything in memory. They start over when it is gone. */
async function checkFormerKeeper() {
  const { held = [] } = await navigator.locks.query();
  if (!held.some(({ name }) => name === `kestrup-${FORMER_KEEPER}`)) return;
  void withCrossTabLock(FORMER_KEEPER, async () => releasedFilesChannel.send(null));
  throw new Error('a tab with an earlier version of the app holds the database files');
}

async function takeFolder(module: object): Promise<AccessHandlePoolVFS> {
  let isTidy = false;
  for (let attempt = 1; ; attempt++) {
    try {
      return await AccessHandlePoolVFS.create(FOLDER, module);
    } catch (error) {
      const { name } = error as Error;
      if (name === 'QuotaExceededError' && !isTidy) {
        await deleteUnfinished();
        isTidy = true;
        continue;
      }
      if (name !== 'NoModificationAllowedError') throw error;
      if (attempt === TAKING_ATTEMPTS) {
        await checkFormerKeeper();
        throw error;
      }
      await new Promise((resolve) => setTimeout(resolve, TAKING_PAUSE_MS));
    }
  }
}

/** The engine with these files. No other tab can use them at the same time. */
export const loadFileEngine = engineWith(async (module) => {
  const files = await takeFolder(module);
  setInterval(() => void lookForFiles().catch(() => {}), LOOK_EVERY_MS); // errors surface when a file is needed
  const write = files.jWrite.bind(files);
  // An error thrown through the engine would interrupt its work halfway, and it mistakes a short write for a
  // disk error.
  files.jWrite = (...args) => {
    try {
      const code = write(...args);
      return code !== 0 && isStorageFull(writtenBytes, args[1].byteLength) ? NO_ROOM : code;
    } catch (error) {
      if ((error as Error).name === 'QuotaExceededError') return NO_ROOM;
      throw error;
    }
  };
  batchWrites(files);
  return files;
});
