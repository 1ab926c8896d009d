import { onAppStateChange, onPageHide } from '@/platform/app-state';
import { deleteDatabaseImage, readDatabaseImage, writeDatabaseImage } from '@/platform/database-images';
import {
  copyDatabase,
  openDatabaseFromImage,
  openMemoryDatabase,
  type RawDb,
  type SqlValue,
} from '@/platform/sql';
import { createDevLogger } from '@/session/dev-logger';
import { insertRows } from './rows';
import { initializeSchema } from './schema';
import { runWebDbOperation } from './serial-queue';

/**
 * Where the database file cannot be used (another tab has it, or the browser allows none) everything lives in memory;
 * an image of it is kept for the next start.
 */

const log = createDevLogger('local-db-compat');

const SAVE_DELAY_MS = 800;
const HEADER = 'SQLite format 3\0';
/** What a database that goes on has to take over from an image: the server does not have it yet. */
const UNSENT = ['pending_outgoing_messages', 'pending_operations'];

function looksLikeSqliteImage(image: Uint8Array): boolean {
  if (image.length < 512 || image.length % 512 !== 0) return false;
  return [...HEADER].every((letter, index) => image[index] === letter.charCodeAt(0));
}

export async function openFallback(name: string): Promise<RawDb> {
  return savedAfterWrites((await restore(name)) ?? (await openEmpty()), name);
}

async function openEmpty(): Promise<RawDb> {
  const db = await openMemoryDatabase();
  await initializeSchema(db);
  return db;
}

async function openImage(name: string): Promise<RawDb | null> {
  const image = await readDatabaseImage(name).catch(() => null);
  if (!image || !looksLikeSqliteImage(image)) return null;
  const db = await openDatabaseFromImage(image);
  await initializeSchema(db);
  return db;
}

async function restore(name: string): Promise<RawDb | null> {
  try {
    return await openImage(name);
  } catch (error) {
    log('stored image could not be restored — starting fresh', { error: String(error) });
    return null;
  }
}

/** Brings what was kept in an image into the database that can be used again. Never fails the open. */
export async function importFallback(db: RawDb, name: string): Promise<void> {
  try {
    const image = await openImage(name);
    if (!image) return;
    const chats = await db.getFirst<{ count: number }>('SELECT COUNT(*) AS count FROM local_conversations');
    if (chats?.count) {
      for (const table of UNSENT) await addMissingRows(image, db, table);
    } else {
      await copyDatabase(image, db);
      await initializeSchema(db);
    }
    await image.close().catch(() => {});
    await deleteDatabaseImage(name);
    log('took over what was kept in an image');
  } catch (error) {
    log('fallback -> real database import skipped', { error: String(error) });
  }
}

async function addMissingRows(from: RawDb, to: RawDb, table: string) {
  const rows = await from.getAll<Record<string, SqlValue>>(`SELECT * FROM ${table}`);
  const [first] = rows;
  if (!first) return;
  const columns = Object.keys(first);
  const values = rows.map((row) => columns.map((column) => row[column] ?? null));
  await insertRows(to, table, columns, values, 'ON CONFLICT DO NOTHING');
}

// Saving

/** Databases with writes that their image lacks. */
const unsaved = new Map<string, { db: RawDb; timer: ReturnType<typeof setTimeout> }>();

function savedAfterWrites(db: RawDb, name: string): RawDb {
  const saving = async <T>(write: Promise<T>): Promise<T> => {
    const result = await write;
    clearTimeout(unsaved.get(name)?.timer);
    unsaved.set(name, { db, timer: setTimeout(() => void save(name), SAVE_DELAY_MS) });
    return result;
  };
  return {
    exec: (sql) => saving(db.exec(sql)),
    run: (sql, params) => saving(db.run(sql, params)),
    getFirst: (sql, params) => db.getFirst(sql, params),
    getAll: (sql, params) => db.getAll(sql, params),
    withTransaction: (body) => saving(db.withTransaction(body)),
    serialize: () => db.serialize(),
    close: () => db.close(),
  };
}

async function save(name: string): Promise<void> {
  const waiting = unsaved.get(name);
  if (!waiting) return;
  clearTimeout(waiting.timer);
  unsaved.delete(name);
  try {
    const image = await runWebDbOperation(() => waiting.db.serialize());
    // Never over the last good one.
    if (!looksLikeSqliteImage(image)) throw new Error(`no SQLite image, ${image.length} bytes`);
    await writeDatabaseImage(name, image);
  } catch (error) {
    log('fallback save failed — will retry on next write', { error: String(error) });
  }
}

export async function flushFallbackSavesNow(): Promise<void> {
  await Promise.all([...unsaved.keys()].map(save));
}

onPageHide(() => void flushFallbackSavesNow());
onAppStateChange((state) => {
  if (state !== 'active') void flushFallbackSavesNow();
});
