/** Databases without a file: they are kept in memory, and the next start loads their image. */
import { backUpDatabaseImage, createDatabaseImageSaver } from '@/platform/database-image-saver';
import { deleteDatabaseImage, readDatabaseImage } from '@/platform/database-images';
import type { RawDb } from '@/platform/sql';
import { createDevLogger } from '@/tools/dev-logger';
import { openDbImage, openEmptyDb } from './db-images';
import { runWebDbOperation } from './serial-queue';

const log = createDevLogger('local-db-compat');

const databases = new Map<string, RawDb>();
const saves = createDatabaseImageSaver((name) => runWebDbOperation(() => databases.get(name)!.serialize()));

export async function openPersistedMemoryDb(name: string): Promise<RawDb> {
  const db = (await loadImage(name)) ?? (await openEmptyDb());
  databases.set(name, db);
  const trackWrite = async <T>(write: Promise<T>): Promise<T> => {
    const result = await write;
    saves.scheduleSave(name);
    return result;
  };
  return {
    exec: (sql) => trackWrite(db.exec(sql)),
    run: (sql, params) => trackWrite(db.run(sql, params)),
    getFirst: (sql, params) => db.getFirst(sql, params),
    getAll: (sql, params) => db.getAll(sql, params),
    batch: (steps, options) =>
      options?.transaction ? trackWrite(db.batch(steps, options)) : db.batch(steps, options),
    serialize: () => db.serialize(),
    close: () => db.close(),
    save: () => saves.save(name),
  };
}

async function loadImage(name: string): Promise<RawDb | null> {
  try {
    return await openDbImage(name);
  } catch (error) {
    log('stored image could not be restored — starting fresh', { error: String(error) });
    const image = await readDatabaseImage(name);
    if (image) await backUpDatabaseImage(`${name}-kept`, image); // the next save overwrites the original
    return null;
  }
}

export async function deletePersistedMemoryDb(name: string): Promise<void> {
  saves.cancelSaves(name);
  await deleteDatabaseImage(name);
}
