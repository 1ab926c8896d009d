import { holdFiles, openFile, restoreFile } from './sql-in-worker';
import type { RawDb } from './sql-types';

export { deleteFile as deleteDatabase } from './sql-in-worker';
export type * from './sql-types';

/** A page that is closing, or was just loaded again, lets go of them within a moment. */
const HOLD_ATTEMPTS = 5;
const HOLD_PAUSE_MS = 100;

export async function isDatabaseHeldElsewhere(): Promise<boolean> {
  for (let attempt = 1; !(await holdFiles()); attempt++) {
    if (attempt === HOLD_ATTEMPTS) return true;
    await new Promise((resolve) => setTimeout(resolve, HOLD_PAUSE_MS));
  }
  return false;
}

export async function openDatabase(name: string): Promise<RawDb> {
  if (await isDatabaseHeldElsewhere()) throw new Error('the database files are in use by another tab');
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
  await restoreFile(to, await from.serialize());
}
