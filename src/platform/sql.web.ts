import { unlessHeldElsewhere } from './cross-tab-lock';
import { holdFiles, lastOpening, openFile, openForOnce, restoreFile } from './sql-in-worker';
import type { RawDb } from './sql-types';

export { deleteFile as deleteDatabase } from './sql-in-worker';
export * from './sql-types';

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

/** Until then a page that is only loaded again has its files back. */
const LEFT_MS = 3000;

/** The last look into a database that was left. */
let seen = '';

/**
 * For a page beside the one that has the files: `use` gets the database once the other is gone, and only for that moment.
 * While it has them `onLeft` is kept, and called afterwards.
 */
export async function lookIntoLeftDatabase(
  name: string,
  use: (db: RawDb) => Promise<void>,
  onLeft: () => void,
): Promise<void> {
  const look = `${name} ${lastOpening()}`;
  if (look === seen) return; // nobody has opened it since
  const lookInto = async () => {
    await openForOnce(name, use);
    seen = look;
  };
  await unlessHeldElsewhere('database-files', lookInto, () => setTimeout(onLeft, LEFT_MS));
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
