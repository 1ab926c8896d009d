import { looksLikeSqliteImage } from '@/platform/database-image-saver';
import { deleteDatabaseImage, readDatabaseImage } from '@/platform/database-images';
import { openDatabaseFromImage, openMemoryDatabase, type RawDb } from '@/platform/sql';
import { createDevLogger } from '@/tools/dev-logger';
import { isDatabaseCorruptError } from './db-errors';
import { initializeSchema } from './schema';

const log = createDevLogger('local-db-compat');

export async function openEmptyDb(): Promise<RawDb> {
  const db = await openMemoryDatabase();
  await initializeSchema(db);
  return db;
}

/**
 * Returns null if there is no image. Deletes a corrupt one, which every start would otherwise try to read
 * again.
 */
export async function openDbImage(imageName: string): Promise<RawDb | null> {
  const image = await readDatabaseImage(imageName).catch(() => null);
  if (!image) return null;
  let db: RawDb | undefined;
  try {
    if (!looksLikeSqliteImage(image)) throw new Error('file is not a database');
    db = await openDatabaseFromImage(image);
    await initializeSchema(db);
    return db;
  } catch (error) {
    await db?.close().catch(() => {});
    if (!isDatabaseCorruptError(error)) throw error;
    log('removing a corrupt image', { imageName, error: String(error) });
    await deleteDatabaseImage(imageName).catch(() => {});
    return null;
  }
}
