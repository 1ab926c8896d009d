import { restoreSharedDatabase } from './sql-in-worker';
import type { RawDb } from './sql-types';

export {
  deleteSharedDatabase as deleteDatabase,
  onWriteInOtherTab,
  openFileDatabase as openDatabase,
} from './sql-in-worker';
export * from './sql-types';

/** For this page only. */
export async function openMemoryDatabase(): Promise<RawDb> {
  return (await import('./sql-in-page')).openDatabaseInPage();
}

/** Opens the image as an in-memory database. The image itself is not changed. */
export async function openDatabaseFromImage(image: Uint8Array): Promise<RawDb> {
  return (await import('./sql-in-page')).openDatabaseInPage(image);
}

/** Replaces the whole content of the file `to` with that of `from`, which is in memory. */
export async function copyDatabase(from: RawDb, to: RawDb): Promise<void> {
  await restoreSharedDatabase(to, await from.serialize());
}
