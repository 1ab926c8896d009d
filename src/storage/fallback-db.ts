/**
 * Recovers data from images, which are serialized copies of databases: those kept in memory because no file
 * could be used, and the unsent data of corrupt ones.
 */
import { backUpDatabaseImage } from '@/platform/database-image-saver';
import { deleteDatabaseImage, listDatabaseImages } from '@/platform/database-images';
import { copyDatabase, openMemoryDatabase, type RawDb, type SqlValue } from '@/platform/sql';
import { createDevLogger } from '@/tools/dev-logger';
import { isDatabaseCorruptError } from './db-errors';
import { openDbImage } from './db-images';
import { ADVANCE_READ_MARK, insertRows } from './rows';
import { createTables, initializeSchema } from './schema';

const log = createDevLogger('local-db-compat');

/** Data that the server does not have yet. Uploads come before the messages that wait for them. */
const UNSENT_CONDITIONS = {
  local_attachment_transfers: "WHERE direction = 'upload'",
  pending_outgoing_messages: '',
  pending_operations: '',
  message_plans: '',
};
const UNSENT_TABLES = Object.keys(UNSENT_CONDITIONS);

/** The server may lack these, too. The higher mark always wins. */
const READ_MARKS = 'own_read_marks';

/**
 * Saves the unsent data of a corrupt database in an image. It is imported when the database is next opened.
 */
export async function backUpUnsentData(corruptDb: RawDb, name: string): Promise<void> {
  const db = await openMemoryDatabase();
  try {
    await createTables(db, [...UNSENT_TABLES, READ_MARKS]);
    await copyUnsentData(corruptDb, db);
    await backUpDatabaseImage(`${name}-rescued`, await db.serialize());
  } finally {
    await db.close().catch(() => {});
  }
}

/** `name` itself is the image of an in-memory database. */
const listImageNames = async (name: string) =>
  (await listDatabaseImages().catch(() => [])).filter(
    (image) => image === name || image.startsWith(`${name}-`),
  );

/** Returns whether there is anything for `importFallback`. */
export const hasFallback = async (name: string) => (await listImageNames(name)).length > 0;

/** Imports the images into a file that works again. Never rejects, so the database opens in any case. */
export async function importFallback(db: RawDb, name: string): Promise<void> {
  try {
    await importImage(db, name);
  } catch (error) {
    log('importing the fallback database failed', { error: String(error) });
  }
  await importUnsentData(db, name);
}

async function importImage(db: RawDb, name: string) {
  const image = await openDbImage(name);
  if (!image) return;
  if ((await isUnused(db)) && (await isIntact(image))) {
    await copyDatabase(image, db);
    await initializeSchema(db);
  } else {
    await copyUnsentData(image, db);
  }
  await image.close().catch(() => {});
  await deleteDatabaseImage(name);
  log('imported the data kept in an image');
}

async function isUnused(db: RawDb): Promise<boolean> {
  const selects = ['local_conversations', ...UNSENT_TABLES].map((table) => `SELECT 1 FROM ${table}`);
  return !(await db.getFirst(`${selects.join(' UNION ALL ')} LIMIT 1`));
}

async function isIntact(db: RawDb): Promise<boolean> {
  const result = await db.getFirst<{ quick_check: string }>('PRAGMA quick_check(1)');
  return result?.quick_check === 'ok';
}

/** Imports unsent messages and changes into `db` from all images except the database's own. */
export async function importUnsentData(db: RawDb, name: string): Promise<void> {
  for (const imageName of await listImageNames(name)) {
    if (imageName === name) continue;
    try {
      const image = await openDbImage(imageName);
      if (!image) continue;
      await copyUnsentData(image, db).finally(() => image.close().catch(() => {}));
      await db.save?.();
      await deleteDatabaseImage(imageName);
    } catch (error) {
      // The image stays, and the next start retries: importing the same data twice is harmless.
      log('importing unsent messages from an image failed', { imageName, error: String(error) });
    }
  }
}

async function copyUnsentData(from: RawDb, to: RawDb): Promise<void> {
  for (const [table, condition] of Object.entries(UNSENT_CONDITIONS)) {
    await copyRows(from, to, table, condition, 'ON CONFLICT DO NOTHING');
  }
  await copyRows(from, to, READ_MARKS, 'WHERE sequence > toldSequence', ADVANCE_READ_MARK);
}

async function copyRows(from: RawDb, to: RawDb, table: string, condition: string, conflictClause: string) {
  const select = `SELECT * FROM ${table} ${condition}`;
  const rows = await from.getAll<Record<string, SqlValue>>(select).catch((error) => {
    if (isDatabaseCorruptError(error)) return []; // another attempt would read no more
    throw error;
  });
  const [first] = rows;
  if (!first) return;
  const columns = Object.keys(first);
  const values = rows.map((row) => columns.map((column) => row[column] ?? null));
  await insertRows(to, table, columns, values, conflictClause);
}
