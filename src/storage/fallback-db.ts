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
import { isDatabaseCorruptError, isEngineTrap } from './db-errors';
import { reloadOnce } from './page-session';
import { insertRows } from './rows';
import { initializeSchema } from './schema';
import { runWebDbOperation } from './serial-queue';

/**
 * Where the database file cannot be used (another tab has it, or the browser allows none) everything lives in memory;
 * an image of it is kept for the next start.
 */

const log = createDevLogger('local-db-compat');

const SAVE_DELAY_MS = 800;
const ENGINE_TRAP = 'sqlite-wasm-trap-reload';
const HEADER = 'SQLite format 3\0';
/** What a database that goes on has to take over from an image: the server does not have it yet. */
const UNSENT = ['pending_outgoing_messages', 'pending_operations'];

function looksLikeSqliteImage(image: Uint8Array): boolean {
  if (image.length < 512 || image.length % 512 !== 0) return false;
  return [...HEADER].every((letter, index) => image[index] === letter.charCodeAt(0));
}

/** A tab beside another one keeps an image of its own, or each would write over the other's. */
const secondTabImage = (name: string) => `${name}-second-tab`;
/** One that the engine could not open, though nothing says that it is broken. */
const keptImage = (name: string) => `${name}-kept`;

export async function openFallback(name: string, { besideAnotherTab = false } = {}): Promise<RawDb> {
  const ownImage = besideAnotherTab ? secondTabImage(name) : name;
  const db = savedAfterWrites((await restore(ownImage)) ?? (await openEmpty()), ownImage);
  if (besideAnotherTab) return db;
  try {
    const taken = await takeOverUnsent(db, name);
    // The other images may go only when this one has their messages.
    if (taken.length > 0 && (await save(name))) await Promise.all(taken.map(deleteDatabaseImage));
  } catch (error) {
    log('unsent messages of other images not taken over', { error: String(error) });
  }
  return db;
}

async function openEmpty(): Promise<RawDb> {
  const db = await openMemoryDatabase();
  await initializeSchema(db);
  return db;
}

async function openImage(imageName: string): Promise<RawDb | null> {
  const image = await readDatabaseImage(imageName).catch(() => null);
  if (!image || !looksLikeSqliteImage(image)) return null;
  const db = await openDatabaseFromImage(image);
  await initializeSchema(db);
  return db;
}

async function restore(imageName: string): Promise<RawDb | null> {
  try {
    return await openImage(imageName);
  } catch (error) {
    log('stored image could not be restored — starting fresh', { error: String(error) });
    if (isDatabaseCorruptError(error)) return null;
    if (isEngineTrap(error)) await reloadOnce(ENGINE_TRAP);
    // The next save writes over it.
    const image = await readDatabaseImage(imageName);
    if (image) await writeDatabaseImage(keptImage(imageName), image);
    return null;
  }
}

/** Brings what was kept in images into the database that can be used again. Never fails the open. */
export async function importFallback(db: RawDb, name: string): Promise<void> {
  try {
    const image = await openImage(name);
    if (image) {
      const chats = await db.getFirst<{ count: number }>('SELECT COUNT(*) AS count FROM local_conversations');
      if (chats?.count) {
        await addUnsent(image, db);
      } else {
        await copyDatabase(image, db);
        await initializeSchema(db);
      }
      await image.close().catch(() => {});
      await deleteDatabaseImage(name);
      log('took over what was kept in an image');
    }
    for (const taken of await takeOverUnsent(db, name)) await deleteDatabaseImage(taken);
  } catch (error) {
    log('fallback -> real database import skipped', { error: String(error) });
  }
}

/** Answers the images whose unsent messages and changes are in `db` now. */
async function takeOverUnsent(db: RawDb, name: string): Promise<string[]> {
  const taken: string[] = [];
  for (const imageName of [secondTabImage(name), keptImage(name), keptImage(secondTabImage(name))]) {
    const image = await openImage(imageName).catch(() => null); // it stays for a better day
    if (!image) continue;
    await addUnsent(image, db);
    await image.close().catch(() => {});
    taken.push(imageName);
  }
  return taken;
}

async function addUnsent(from: RawDb, to: RawDb) {
  for (const table of UNSENT) await addMissingRows(from, to, table);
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

/** Whether the image has everything now. */
async function save(name: string): Promise<boolean> {
  const waiting = unsaved.get(name);
  if (!waiting) return true;
  clearTimeout(waiting.timer);
  unsaved.delete(name);
  try {
    const image = await runWebDbOperation(() => waiting.db.serialize());
    // Never over the last good one.
    if (!looksLikeSqliteImage(image)) throw new Error(`no SQLite image, ${image.length} bytes`);
    await writeDatabaseImage(name, image);
    return true;
  } catch (error) {
    log('fallback save failed — will retry on next write', { error: String(error) });
    // Also when the page is left before that write.
    if (!unsaved.has(name)) unsaved.set(name, waiting);
    if (isEngineTrap(error)) await reloadOnce(ENGINE_TRAP);
    return false;
  }
}

export async function flushFallbackSavesNow(): Promise<void> {
  await Promise.all([...unsaved.keys()].map(save));
}

onPageHide(() => void flushFallbackSavesNow());
onAppStateChange((state) => {
  if (state !== 'active') void flushFallbackSavesNow();
});
