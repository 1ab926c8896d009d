import { restoreShared } from './sql-in-worker';
import type { RawDb } from './sql-types';

export {
  deleteShared as deleteDatabase,
  onWrittenElsewhere,
  openFile as openDatabase,
} from './sql-in-worker';
export * from './sql-types';

/** For this page alone. */
export async function openMemoryDatabase(): Promise<RawDb> {
  return (await import('./sql-in-page')).openInPage();
}

/** The opened database lives in memory; the image itself is not written to. */
export async function openDatabaseFromImage(image: Uint8Array): Promise<RawDb> {
  return (await import('./sql-in-page')).openInPage(image);
}

/** Replaces the whole content of the file `to` by that of `from`, which lives in memory. */
export async function copyDatabase(from: RawDb, to: RawDb): Promise<void> {
  await restoreShared(to, await from.serialize());
}
