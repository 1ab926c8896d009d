import { holdForThisPage } from './cross-tab-lock';
import {
  copyDatabase as copyIntoFile,
  openDatabase as openFile,
  openDatabaseFromImage as openInWorker,
} from './sql-expo';
import type { RawDb } from './sql-types';

export { deleteDatabase } from './sql-expo';
export type * from './sql-types';

export const sqlHost: { kind: 'phone' | 'browser' | 'test' } = { kind: 'browser' };

/** The engine holds all its files at once, so one name stands for every database of the app. */
const FILES = 'database-files';
/** A page that is closing, or was just loaded again, lets go of them within a moment. */
const HOLD_ATTEMPTS = 5;
const HOLD_PAUSE_MS = 100;

export async function isDatabaseHeldElsewhere(_name: string): Promise<boolean> {
  for (let attempt = 1; !(await holdForThisPage(FILES)); attempt++) {
    if (attempt === HOLD_ATTEMPTS) return true;
    await new Promise((resolve) => setTimeout(resolve, HOLD_PAUSE_MS));
  }
  return false;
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
