import {
  copyDatabase as copyIntoFile,
  openDatabase as openFile,
  openDatabaseFromImage as openInWorker,
} from './sql-expo';
import type { RawDb } from './sql-types';

export { deleteDatabase } from './sql-expo';
export type { RawDb, SqlValue } from './sql-types';

export const sqlHost: { kind: 'phone' | 'browser' | 'test' } = { kind: 'browser' };

/** The engine holds all its files at once, so one lock stands for every database of the app. */
const FILES_LOCK = 'kestrup-database-files';

let filesLock: Promise<boolean> | null = null;

/** Taken once and kept until the page goes away: it tells other tabs that the files are in use. */
function holdFiles(): Promise<boolean> {
  filesLock ??= new Promise((resolve) => {
    navigator.locks
      .request(FILES_LOCK, { ifAvailable: true }, (lock) => {
        resolve(lock !== null);
        return lock ? new Promise(() => {}) : undefined;
      })
      .catch(() => resolve(true));
  });
  return filesLock;
}

export async function isDatabaseHeldElsewhere(_name: string): Promise<boolean> {
  if (!navigator.locks) return false;
  const held = await holdFiles();
  if (!held) filesLock = null; // ask again next time: the other tab may have closed
  return !held;
}

export async function openDatabase(name: string): Promise<RawDb> {
  if (await isDatabaseHeldElsewhere(name)) throw new Error('the database files are in use by another tab');
  return openFile(name);
}

export async function openMemoryDatabase(): Promise<RawDb> {
  return (await import('./sql-in-page')).openInPage();
}

/** The opened database lives in memory; the image itself is not written to. */
export async function openDatabaseFromImage(image: Uint8Array): Promise<RawDb> {
  return (await import('./sql-in-page')).openInPage(image);
}

/** Replaces the whole content of the file `to` by that of `from`, which lives in memory. */
export async function copyDatabase(from: RawDb, to: RawDb): Promise<void> {
  const copy = await openInWorker(await from.serialize());
  try {
    await copyIntoFile(copy, to);
  } finally {
    await copy.close();
  }
}
