import { createDevLogger } from '@/core/dev-logger';
import { onAppStateChange, onPageHide } from '@/platform/app-state';
import { holdForThisPage, unlessHeldElsewhere } from '@/platform/cross-tab-lock';
import {
  deleteDatabaseImage,
  listDatabaseImages,
  readDatabaseImage,
  writeDatabaseImage,
} from '@/platform/database-images';
import {
  copyDatabase,
  lookIntoLeftDatabase,
  openDatabaseFromImage,
  openMemoryDatabase,
  type RawDb,
  type SqlStep,
  type SqlValue,
} from '@/platform/sql';
import { isDatabaseCorruptError, isEngineTrap } from './db-errors';
import { noticeFullDevice } from './full-device';
import { reloadOnce } from './page-marks';
import { insertRows, RAISE_READ_MARK } from './rows';
import { createTables, initializeSchema } from './schema';
import { runWebDbOperation } from './serial-queue';

/**
 * Where the database file cannot be used (another tab has it, or the browser allows none) everything lives in memory;
 * an image of it is kept for the next start.
 */

const log = createDevLogger('local-db-compat');

const SAVE_DELAY_MS = 800;
/** For what the server has, too. A large database takes long to write. */
const FURTHER_TAB_SAVE_MS = 60_000;
const ENGINE_TRAP = 'sqlite-wasm-trap-reload';
const HEADER = 'SQLite format 3\0';

/**
 * What a database that goes on has to take over from an image: the server does not have it yet. Uploads come before the
 * messages that wait for them.
 */
const UNSENT = {
  local_attachment_transfers: "WHERE direction = 'upload'",
  pending_outgoing_messages: '',
  pending_operations: '',
};
const UNSENT_TABLES = Object.keys(UNSENT);

/** The server may lack these, too. Nobody takes them away: the higher mark counts everywhere. */
const READ_MARKS = 'own_read_marks';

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

/** Of a further tab. It is small and so written at once; of what is unsent, it alone counts. */
const unsentImage = (imageName: string) => `${imageName}-unsent`;

/** One that the engine could not open, though nothing says that it is broken. */
const keptImage = (imageName: string) => `${imageName}-kept`;

export async function openFallback(name: string, place: Place = {}): Promise<RawDb> {
  const ownImage = await imageOf(name, place);
  const restored = (await restore(ownImage)) ?? (await openEmpty());
  if (place.besideAnotherTab) {
    await restoreUnsent(restored, ownImage);
    return savedAfterWrites(restored, noteOfFurtherTab(restored, ownImage));
  }
  const db = savedAfterWrites(restored, () => saveLater(name, () => restored.serialize()));
  await takeOverUnsent(db, name);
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

/** The tab's whole image may be older, and know as unsent what has left since. */
async function restoreUnsent(db: RawDb, ownImage: string) {
  const unsent = await restore(unsentImage(ownImage));
  if (!unsent) return;
  await deleteUnsent(db);
  await addUnsent(unsent, db);
  await unsent.close().catch(() => {});
}

async function deleteUnsent(db: RawDb) {
  for (const [table, condition] of Object.entries(UNSENT)) await db.run(`DELETE FROM ${table} ${condition}`);
}

/** Keeps what only a broken database has. Its next opening takes it over. */
export async function rescueUnsent(broken: RawDb, name: string): Promise<void> {
  await writeDatabaseImage(`${name}-rescued`, await serializeUnsent(broken));
}

/** For a database in memory that turned out broken: it begins anew with what is unsent. */
export async function abandonFallback(broken: RawDb, name: string, place: Place): Promise<void> {
  const ownImage = await imageOf(name, place);
  for (const image of [ownImage, unsentImage(ownImage)]) {
    clearTimeout(unsaved.get(image)?.timer);
    unsaved.delete(image);
  }
  const unsent = await serializeUnsent(broken).catch(() => null);
  if (unsent) await writeDatabaseImage(place.besideAnotherTab ? unsentImage(ownImage) : ownImage, unsent);
  if (!unsent || place.besideAnotherTab) await deleteDatabaseImage(ownImage);
  await broken.close().catch(() => {});
}

async function serializeUnsent(from: RawDb): Promise<Uint8Array> {
  const db = await openMemoryDatabase();
  try {
    await createTables(db, [...UNSENT_TABLES, READ_MARKS]);
    await addUnsent(from, db);
    return await db.serialize();
  } finally {
    await db.close().catch(() => {});
  }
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
  await takeOverUnsent(db, name);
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
  const rows = ['local_conversations', ...UNSENT_TABLES].map((table) => `SELECT 1 FROM ${table}`);
  return !(await db.getFirst(`${rows.join(' UNION ALL ')} LIMIT 1`));
}

async function isSound(db: RawDb): Promise<boolean> {
  const finding = await db.getFirst<{ quick_check: string }>('PRAGMA quick_check(1)');
  return finding?.quick_check === 'ok';
}

/**
 * Brings the unsent messages and changes of other images into `db`: those of tabs that were closed, and kept ones.
 * Answers whether there were any. `onTabClosed` is called when more can be had.
 */
export async function takeOverUnsent(
  db: Pick<RawDb, 'run'>,
  name: string,
  onTabClosed?: () => void,
  place: Place = {},
): Promise<boolean> {
  let foundAny = false;
  const tabOf = (imageName: string) => /-(tab-\d+)/.exec(imageName.slice(name.length))?.[1];
  const ownImage = await imageOf(name, place);
  const ownTab = tabOf(ownImage);
  const images = await imagesOf(name);
  for (const imageName of images) {
    const tab = tabOf(imageName);
    // The kept ones are left to the first tab.
    if (ownTab ? !tab || tab === ownTab : imageName === name) continue;
    const takeOver = async () => {
      const isOutdated = images.includes(unsentImage(imageName));
      if (!isOutdated && (await addUnsentOf(imageName, db))) foundAny = true;
      // It may go only when the own image, if this database has one, knows its messages.
      if (await save(ownTab ? unsentImage(ownImage) : name)) await deleteDatabaseImage(imageName);
    };
    try {
      // A tab that lives sends its messages by itself, and needs its files for that.
      await (tab ? unlessHeldElsewhere(tab, takeOver, onTabClosed) : takeOver());
    } catch (error) {
      // It stays for a better day: taken over once more, it changes nothing.
      log('unsent messages of an image not taken over', { imageName, error: String(error) });
    }
  }
  return foundAny;
}

/**
 * For a tab beside the one with the file: moves over what that has left unsent, once it is gone. Answers whether there
 * was anything; `onTabClosed` is called when there may be.
 */
export async function takeOverFile(
  db: Pick<RawDb, 'run'>,
  name: string,
  onTabClosed: () => void,
): Promise<boolean> {
  let foundAny = false;
  const takeOver = async (file: RawDb) => {
    foundAny = await addUnsent(file, db);
    const ownImage = await imageOf(name, { besideAnotherTab: true });
    if (foundAny && (await save(unsentImage(ownImage)))) await deleteUnsent(file);
  };
  await lookIntoLeftDatabase(name, takeOver, onTabClosed);
  return foundAny;
}

async function addUnsentOf(imageName: string, db: Pick<RawDb, 'run'>): Promise<boolean> {
  const image = await openImage(imageName);
  if (!image) return false;
  try {
    return await addUnsent(image, db);
  } finally {
    await image.close().catch(() => {});
  }
}

/** Answers whether there was anything. */
async function addUnsent(from: RawDb, to: Pick<RawDb, 'run'>): Promise<boolean> {
  let foundAny = false;
  for (const [table, condition] of Object.entries(UNSENT)) {
    if (await addRows(from, to, table, condition, 'ON CONFLICT DO NOTHING')) foundAny = true;
  }
  const hasRead = await addRows(from, to, READ_MARKS, 'WHERE sequence > toldSequence', RAISE_READ_MARK);
  return foundAny || hasRead;
}

async function addRows(
  from: RawDb,
  to: Pick<RawDb, 'run'>,
  table: string,
  condition: string,
  ending: string,
): Promise<boolean> {
  const select = `SELECT * FROM ${table} ${condition}`;
  const rows = await from.getAll<Record<string, SqlValue>>(select).catch((error) => {
    if (isDatabaseCorruptError(error)) return []; // no other day will bring them back
    throw error;
  });
  const [first] = rows;
  if (!first) return false;
  const columns = Object.keys(first);
  const values = rows.map((row) => columns.map((column) => row[column] ?? null));
  await insertRows(to, table, columns, values, ending);
  return true;
}

// Saving

type Serialize = () => Promise<Uint8Array>;
type Unsaved = { serialize: Serialize; timer?: ReturnType<typeof setTimeout> };

/** Images that lack what was written last. */
const unsaved = new Map<string, Unsaved>();
/** How the last save of each went, or goes. */
const saves = new Map<string, Promise<boolean>>();

/** When nothing more has come for a moment. */
function saveLater(imageName: string, serialize: Serialize) {
  clearTimeout(unsaved.get(imageName)?.timer);
  unsaved.delete(imageName);
  saveWithin(SAVE_DELAY_MS, imageName, serialize);
}

function saveWithin(delay: number, imageName: string, serialize: Serialize) {
  if (unsaved.get(imageName)?.timer) return;
  unsaved.set(imageName, { serialize, timer: setTimeout(() => void save(imageName), delay) });
}

/** Only what the server lacks is in a hurry: the rest comes again from there. */
function noteOfFurtherTab(db: RawDb, ownImage: string) {
  return (statements: string[]) => {
    if (statements.some((sql) => [...UNSENT_TABLES, READ_MARKS].some((table) => sql.includes(table)))) {
      saveWithin(SAVE_DELAY_MS, unsentImage(ownImage), () => serializeUnsent(db));
    }
    saveWithin(FURTHER_TAB_SAVE_MS, ownImage, () => db.serialize());
  };
}

function savedAfterWrites(db: RawDb, noteWrite: (statements: string[]) => void): RawDb {
  const noting = async <T>(write: Promise<T>, statements: string[] = []): Promise<T> => {
    const result = await write;
    noteWrite(statements);
    return result;
  };
  const textsOf = (steps: SqlStep[]) => steps.map(([sql]) => sql);
  return {
    exec: (sql) => noting(db.exec(sql), [sql]),
    run: (sql, params) => noting(db.run(sql, params), [sql]),
    getFirst: (sql, params) => db.getFirst(sql, params),
    getAll: (sql, params) => db.getAll(sql, params),
    batch: (steps, options) =>
      options?.transaction ? noting(db.batch(steps, options), textsOf(steps)) : db.batch(steps, options),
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
    const image = await runWebDbOperation(waiting.serialize);
    // Never over the last good one.
    if (!looksLikeSqliteImage(image)) throw new Error(`no SQLite image, ${image.length} bytes`);
    await writeDatabaseImage(name, image);
    return true;
  } catch (error) {
    log('fallback save failed — will retry on next write', { error: String(error) });
    noticeFullDevice(error);
    // Also when the page is left before that write.
    if (!unsaved.has(name)) unsaved.set(name, { serialize: waiting.serialize });
    if (isEngineTrap(error)) await reloadOnce(ENGINE_TRAP);
    return false;
  }
}

const wholeOfFurtherTab = /-tab-\d+$/;

async function saveNow(isWanted: (imageName: string) => boolean) {
  // The small images first: the page may end any moment.
  const names = [...new Set([...unsaved.keys(), ...saves.keys()])].filter(isWanted).sort();
  await Promise.all(names.reverse().map(save));
}

/** Ends when what the server does not have is safe from the page's end. */
export const saveUnsentNow = () => saveNow((imageName) => !wholeOfFurtherTab.test(imageName));

export const flushFallbackSavesNow = () => saveNow(() => true);

onPageHide(() => void flushFallbackSavesNow());
onAppStateChange((state) => {
  if (state !== 'active') void flushFallbackSavesNow();
});
