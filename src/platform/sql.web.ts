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

/** The engine keeps each database, and what it notes beside one, in a file of its folder, and makes six by itself. */
const ENGINE_FOLDER = 'expo-sqlite';
const ENGINE_FILES = 16;

let room: Promise<void> | null = null;

/** Without a free file the sixth person to sign in would have no database. The engine takes up what it finds at its start. */
async function makeRoom() {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle(ENGINE_FOLDER, {
    create: true,
  });
  let count = 0;
  for await (const _name of folder.keys()) count += 1;
  for (; count < ENGINE_FILES; count++) {
    await folder.getFileHandle(`free-${crypto.randomUUID()}`, { create: true });
  }
}

export async function openDatabase(name: string): Promise<RawDb> {
  if (await isDatabaseHeldElsewhere(name)) throw new Error('the database files are in use by another tab');
  room ??= makeRoom().catch(() => {}); // the engine's own files do for most
  await room;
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
