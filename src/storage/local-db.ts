import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import { perWorld } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import { accountGuard, isDecoyMode } from '@/core/this-account';
import {
  type BatchOptions,
  deleteDatabase,
  isDatabaseHeldElsewhere,
  openDatabase,
  type RawDb,
  type SqlAnswers,
  type SqlStep,
  type SqlValue,
} from '@/platform/sql';
import { isContended, isDatabaseCorruptError, isStorageWedged } from './db-errors';
import {
  abandonFallback,
  hasFallback,
  importFallback,
  openEmpty,
  openFallback,
  rescueUnsent,
  takeOverFile,
  takeOverUnsent,
} from './fallback-db';
import { noticeFullDevice } from './full-device';
import { fillMadeUp } from './made-up-world';
import { reloadOnce, setMark } from './page-marks';
import { isPersistentSqliteSupported } from './persistent-support';
import { initializeSchema } from './schema';
import { runUninterrupted, runWebDbOperation, withTimeout } from './serial-queue';
import { takeOverCopies } from './unkept-messages';

const log = createDevLogger('local-db');

const OPEN_TIMEOUT_MS = 35_000;
const CONTENTION_PAUSE_MS = 250;
/** A page that was just closed lets go of its files within a moment. */
const MAX_ATTEMPTS = 20;

/** An account's open database. Every call waits for its turn. */
export interface LocalDb {
  /** Another tab has the files, and sees to what further ones have left. This one sees to those files when it is gone. */
  readonly isBesideAnotherTab: boolean;
  exec(sql: string): Promise<void>;
  run(sql: string, params?: SqlValue[]): Promise<{ changes: number }>;
  getFirst<T>(sql: string, params?: SqlValue[]): Promise<T | null>;
  getAll<T>(sql: string, params?: SqlValue[]): Promise<T[]>;
  /** Of steps that write, use `writeBatch`. */
  batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions): Promise<SqlAnswers<Rows>>;
}

/** Databases stay open for the life of the process; an account that comes back finds its own. */
const databases = new Map<string, Promise<LocalDb>>();

const activeScope = () => getActiveAccountScope() || 'anonymous';
const fileNameOf = (scope: string) => `brantlow-${sanitizeAccountScope(scope)}.db`;

/**
 * The database of the world on show: that of whoever is signed in, or behind the decoy PIN one in memory, which has the
 * made-up chats and ends with them. Ask for it anew for each piece of work: an answer for chats that are not on show any
 * more is refused, so that nobody goes on with it among others.
 */
export async function getLocalDb(): Promise<LocalDb> {
  const checkInTime = accountGuard();
  const db = await (isDecoyMode() ? getMadeUpDb() : getAccountDb());
  return {
    isBesideAnotherTab: db.isBesideAnotherTab,
    exec: (sql) => db.exec(sql).finally(checkInTime),
    run: (sql, params) => db.run(sql, params).finally(checkInTime),
    getFirst: <T>(sql: string, params?: SqlValue[]) => db.getFirst<T>(sql, params).finally(checkInTime),
    getAll: <T>(sql: string, params?: SqlValue[]) => db.getAll<T>(sql, params).finally(checkInTime),
    batch: <Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions) =>
      db.batch<Rows>(steps, options).finally(checkInTime),
  };
}

/** The account's own, whichever chats are on show: for the few that go on unseen. A test lists them. */
export function getAccountDb(): Promise<LocalDb> {
  const scope = activeScope();
  const known = databases.get(scope);
  if (known) return known;
  const opening = open(scope);
  databases.set(scope, opening);
  opening.catch((error) => {
    log('open failed', { error: String(error) });
    if (databases.get(scope) === opening) databases.delete(scope);
  });
  return opening;
}

const madeUp = perWorld(
  () => ({ opening: null as Promise<RawDb> | null }),
  ({ opening }) => void opening?.then((raw) => raw.close()).catch(() => {}), // one that did not open holds nothing
);

/** Opened while the PIN is typed: the made-up chats must be there as soon as the real ones. */
let ahead: Promise<RawDb> | null = null;

export function prepareMadeUpDb() {
  ahead ??= openEmpty();
  ahead.catch(() => {
    ahead = null;
  });
}

async function openMadeUp(): Promise<RawDb> {
  const opening = ahead ?? openEmpty();
  ahead = null;
  const raw = await opening;
  await fillMadeUp(raw);
  return raw;
}

async function getMadeUpDb(): Promise<LocalDb> {
  const world = madeUp();
  world.opening ??= openMadeUp();
  try {
    return queued(await world.opening, () => {});
  } catch (error) {
    world.opening = null; // whoever asks next tries again
    throw error;
  }
}

/**
 * Takes over what tabs that were closed since have left unsent. Answers whether there was anything; `onTabClosed` is
 * called when another one has gone that has something unsent.
 */
export async function takeOverClosedTabs(onTabClosed: () => void): Promise<boolean> {
  const scope = activeScope();
  const db = await getAccountDb();
  const name = fileNameOf(scope);
  const besideAnotherTab = db.isBesideAnotherTab;
  const hadMore = besideAnotherTab
    ? (await isPersistentSqliteSupported()) && (await takeOverFile(db, name, onTabClosed))
    : await takeOverCopies(db, scope);
  return (await takeOverUnsent(db, name, onTabClosed, { besideAnotherTab })) || hadMore;
}

async function open(scope: string): Promise<LocalDb> {
  const db = await openPlace(scope);
  await takeOverCopies(db, scope).catch((error) =>
    log('copies of unsent messages stay where they are', { error: String(error) }),
  );
  return db;
}

/** In a file if possible. */
async function openPlace(scope: string): Promise<LocalDb> {
  const name = fileNameOf(scope);
  await removals.get(name);
  const besideAnotherTab = await isDatabaseHeldElsewhere();
  try {
    if (besideAnotherTab) throw new Error('another tab holds the files');
    if (!(await isPersistentSqliteSupported())) throw new Error('this browser has no files for it');
    const isToImport = hasFallback(name);
    const raw = await openFile(name);
    if (await isToImport) await importFallback(raw, name);
    return queued(raw, () => evict(scope, name, () => removeFile(raw, name)));
  } catch (error) {
    log('database file unavailable — keeping the data in memory and in images', { error: String(error) });
    const place = { besideAnotherTab };
    const raw = await openFallback(name, place);
    return queued(raw, () => evict(scope, name, () => abandonFallback(raw, name, place)), besideAnotherTab);
  }
}

async function openFile(name: string): Promise<RawDb> {
  const trouble = `opfs-reload-recovery:${name}`;
  const opening = openWithRetries(name);
  try {
    const raw = await withTimeout(opening, OPEN_TIMEOUT_MS, 'local database open');
    setMark(trouble, null);
    return raw;
  } catch (error) {
    // Should it open after all, nobody waits for it any more.
    opening.then((late) => late.close()).catch(() => {});
    if (isContended(error) || isStorageWedged(error)) await reloadOnce(trouble);
    throw error;
  }
}

async function openOnce(name: string): Promise<RawDb> {
  const raw = await openDatabase(name);
  try {
    await initializeSchema(raw);
    return raw;
  } catch (error) {
    await raw.close().catch(() => {});
    throw error;
  }
}

async function openWithRetries(name: string): Promise<RawDb> {
  let recreated = false;
  for (let attempt = 1; ; attempt++) {
    try {
      return await openOnce(name);
    } catch (error) {
      if (!recreated && isDatabaseCorruptError(error)) {
        log('local database is corrupt — recreating it from scratch', { error: String(error) });
        recreated = true;
        await runWebDbOperation(() => deleteDatabase(name));
      } else if (isContended(error) && attempt < MAX_ATTEMPTS) {
        await new Promise((resolve) => setTimeout(resolve, CONTENTION_PAUSE_MS));
      } else {
        throw error;
      }
    }
  }
}

/** Broken databases on their way out. Who opens one again waits, or his new file would go with it. */
const removals = new Map<string, Promise<void>>();

/** The next caller gets a new database with what is unsent; the rest comes again from the server. */
function evict(scope: string, name: string, remove: () => Promise<void>) {
  databases.delete(scope);
  const removal = runWebDbOperation(remove)
    .catch((error) => log('deleting the corrupted database failed', { error: String(error) }))
    .finally(() => removals.delete(name));
  removals.set(name, removal);
}

async function removeFile(raw: RawDb, name: string) {
  await rescueUnsent(raw, name).catch((error) => log('unsent messages lost', { error: String(error) }));
  await raw.close().catch(() => {});
  await deleteDatabase(name);
}

function queued(raw: RawDb, onCorrupt: () => unknown, isBesideAnotherTab = false): LocalDb {
  let isCorrupt = false;
  const watched = async <T>(work: Promise<T>): Promise<T> => {
    try {
      return await work;
    } catch (error) {
      noticeFullDevice(error);
      if (!isCorrupt && isDatabaseCorruptError(error)) {
        isCorrupt = true;
        log('local database corrupted at runtime — evicting cached handle', { error: String(error) });
        onCorrupt();
      }
      throw error;
    }
  };
  const atOnce = <T>(call: () => Promise<T>) => call();
  const inTurn = raw.keepsOrder ? atOnce : runWebDbOperation;
  const asOne = raw.keepsOrder ? atOnce : runUninterrupted;
  return {
    isBesideAnotherTab,
    exec: (sql) => watched(inTurn(() => raw.exec(sql))),
    run: (sql, params) => watched(inTurn(() => raw.run(sql, params))),
    getFirst: (sql, params) => watched(inTurn(() => raw.getFirst(sql, params))),
    getAll: (sql, params) => watched(inTurn(() => raw.getAll(sql, params))),
    batch: (steps, options) =>
      watched((options?.transaction ? asOne : inTurn)(() => raw.batch(steps, options))),
  };
}
