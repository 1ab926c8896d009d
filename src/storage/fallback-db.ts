import { createDevLogger } from '@/core/dev-logger';
import { onAppStateChange, onPageHide } from '@/platform/app-state';
import { holdForThisPage } from '@/platform/cross-tab-lock';
import {
  deleteDatabaseImage,
  listDatabaseImages,
  readDatabaseImage,
  writeDatabaseImage,
} from '@/platform/database-images';
import {
  copyDatabase,
  openDatabaseFromImage,
  openMemoryDatabase,
  type RawDb,
  type SqlValue,
} from '@/platform/sql';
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

interface Place {
  /** Another tab has the files: several tabs must not write over each other's images. */
  besideAnotherTab?: boolean;
}

const FURTHER_TABS_MAX = 20;

/** Taken once: a lower number that becomes free may still have the images of the tab that was closed. */
let tabNumber: Promise<number> | undefined;

async function takeTabNumber(): Promise<number> {
  let tab = 2;
  while (tab < FURTHER_TABS_MAX && !(await holdForThisPage(`tab-${tab}`))) tab += 1;
  return tab;
}

async function imageOf(name: string, { besideAnotherTab }: Place): Promise<string> {
  if (!besideAnotherTab) return name;
  tabNumber ??= takeTabNumber();
  return `${name}-tab-${await tabNumber}`;
}

/** One that the engine could not open, though nothing says that it is broken. */
const keptImage = (imageName: string) => `${imageName}-kept`;

export async function openFallback(name: string, place: Place = {}): Promise<RawDb> {
  const ownImage = await imageOf(name, place);
  const db = savedAfterWrites((await restore(ownImage)) ?? (await openEmpty()), ownImage);
  if (place.besideAnotherTab) return db;
  const taken = await takeOverUnsent(db, name);
  // The other images may go only when this one has their messages.
  if (taken.length > 0 && (await save(name))) await deleteImages(taken);
  return db;
}

export async function openEmpty(): Promise<RawDb> {
  const db = await openMemoryDatabase();
  await initializeSchema(db);
  return db;
}

/** Null when there is none. A broken one is removed: it would be read at every start, and in vain. */
async function openImage(imageName: string): Promise<RawDb | null> {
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
    log('a broken image is removed', { imageName, error: String(error) });
    await deleteDatabaseImage(imageName).catch(() => {});
    return null;
  }
}

async function restore(imageName: string): Promise<RawDb | null> {
  try {
    return await openImage(imageName);
  } catch (error) {
    log('stored image could not be restored — starting fresh', { error: String(error) });
    if (isEngineTrap(error)) await reloadOnce(ENGINE_TRAP);
    // The next save writes over it.
    const image = await readDatabaseImage(imageName);
    if (image) await writeDatabaseImage(keptImage(imageName), image);
    return null;
  }
}

/** Keeps what only a broken database has. Its next opening takes it over. */
export async function rescueUnsent(broken: RawDb, name: string): Promise<void> {
  await writeUnsent(broken, `${name}-rescued`);
}

/** For a database in memory that turned out broken: it begins anew with what is unsent. */
export async function abandonFallback(broken: RawDb, name: string, place: Place): Promise<void> {
  const ownImage = await imageOf(name, place);
  clearTimeout(unsaved.get(ownImage)?.timer);
  unsaved.delete(ownImage);
  await writeUnsent(broken, ownImage).catch(() => deleteDatabaseImage(ownImage));
  await broken.close().catch(() => {});
}

async function writeUnsent(from: RawDb, imageName: string) {
  const db = await openEmpty();
  await addUnsent(from, db);
  await writeDatabaseImage(imageName, await db.serialize());
  await db.close();
}

const imagesOf = async (name: string) =>
  (await listDatabaseImages().catch(() => [])).filter(
    (image) => image === name || image.startsWith(`${name}-`),
  );

/** Whether there is anything for `importFallback`. */
export const hasFallback = async (name: string) => (await imagesOf(name)).length > 0;

/** Brings what was kept in images into the database that can be used again. Never fails the open. */
export async function importFallback(db: RawDb, name: string): Promise<void> {
  try {
    await importImage(db, name);
  } catch (error) {
    log('fallback -> real database import skipped', { error: String(error) });
  }
  await deleteImages(await takeOverUnsent(db, name));
}

async function importImage(db: RawDb, name: string) {
  const image = await openImage(name);
  if (!image) return;
  if ((await isUnused(db)) && (await isSound(image))) {
    await copyDatabase(image, db);
    await initializeSchema(db);
  } else {
    await addUnsent(image, db);
  }
  await image.close().catch(() => {});
  await deleteDatabaseImage(name);
  log('took over what was kept in an image');
}

async function isUnused(db: RawDb): Promise<boolean> {
  const rows = ['local_conversations', ...UNSENT].map((table) => `SELECT 1 FROM ${table}`);
  return !(await db.getFirst(`${rows.join(' UNION ALL ')} LIMIT 1`));
}

async function isSound(db: RawDb): Promise<boolean> {
  const finding = await db.getFirst<{ quick_check: string }>('PRAGMA quick_check(1)');
  return finding?.quick_check === 'ok';
}

/** Answers the images, of other tabs and kept ones, whose unsent messages and changes are in `db` now. */
async function takeOverUnsent(db: RawDb, name: string): Promise<string[]> {
  const taken: string[] = [];
  for (const imageName of await imagesOf(name)) {
    if (imageName === name) continue;
    try {
      const image = await openImage(imageName);
      if (!image) continue;
      await addUnsent(image, db);
      await image.close().catch(() => {});
      taken.push(imageName);
    } catch (error) {
      // It stays for a better day.
      log('unsent messages of an image not taken over', { imageName, error: String(error) });
    }
  }
  return taken;
}

/** One that stays is taken over once more, which changes nothing. */
async function deleteImages(names: string[]) {
  await Promise.all(names.map((name) => deleteDatabaseImage(name).catch(() => {})));
}

async function addUnsent(from: RawDb, to: RawDb) {
  for (const table of UNSENT) await addMissingRows(from, to, table);
}

async function addMissingRows(from: RawDb, to: RawDb, table: string) {
  const rows = await from.getAll<Record<string, SqlValue>>(`SELECT * FROM ${table}`).catch((error) => {
    if (isDatabaseCorruptError(error)) return []; // no other day will bring them back
    throw error;
  });
  const [first] = rows;
  if (!first) return;
  const columns = Object.keys(first);
  const values = rows.map((row) => columns.map((column) => row[column] ?? null));
  await insertRows(to, table, columns, values, 'ON CONFLICT DO NOTHING');
}

// Saving

type Unsaved = { db: RawDb; timer: ReturnType<typeof setTimeout> };

/** Databases with writes that their image lacks. */
const unsaved = new Map<string, Unsaved>();
/** How the last save of each went, or goes. */
const saves = new Map<string, Promise<boolean>>();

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
    batch: (steps, options) =>
      options?.transaction ? saving(db.batch(steps, options)) : db.batch(steps, options),
    withTransaction: (body) => saving(db.withTransaction(body)),
    serialize: () => db.serialize(),
    close: () => db.close(),
  };
}

/** Whether the image has everything now. */
function save(name: string): Promise<boolean> {
  const waiting = unsaved.get(name);
  if (waiting) {
    clearTimeout(waiting.timer);
    unsaved.delete(name);
    saves.set(name, writeImage(name, waiting));
  }
  return saves.get(name) ?? Promise.resolve(true);
}

async function writeImage(name: string, waiting: Unsaved): Promise<boolean> {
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
  await Promise.all([...new Set([...unsaved.keys(), ...saves.keys()])].map(save));
}

onPageHide(() => void flushFallbackSavesNow());
onAppStateChange((state) => {
  if (state !== 'active') void flushFallbackSavesNow();
});
