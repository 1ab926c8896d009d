import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import { perAccountAndMode } from '@/core/account-store';
import { createAccountGuard, isDecoyMode } from '@/core/current-account';
import { onAppStateChange, onPageHide } from '@/platform/app-state';
import { lostDatabaseChannel } from '@/platform/closed-tabs';
import { writeSessionStorage } from '@/platform/session-storage';
import {
  type BatchOptions,
  deleteDatabase,
  onWriteInOtherTab,
  openDatabase,
  type RawDb,
  type SqlResults,
  type SqlStep,
  type SqlValue,
} from '@/platform/sql';
import { createDevLogger } from '@/tools/dev-logger';
import {
  isDatabaseBusyError,
  isDatabaseCorruptError,
  isEngineCrashError,
  isStorageStuckError,
} from './db-errors';
import { openEmptyDb } from './db-images';
import { fillDecoyDb } from './decoy-db';
import { backUpUnsentData, hasFallback, importFallback, importUnsentData } from './fallback-db';
import { notifyIfDeviceFull } from './full-device';
import { deletePersistedMemoryDb, openPersistedMemoryDb } from './persisted-memory-db';
import { isPersistentSqliteSupported } from './persistent-support';
import { reloadOnce } from './reload-once';
import { initializeSchema } from './schema';
import { runUninterrupted, runWebDbOperation, withTimeout } from './serial-queue';
import { restoreUnsentBackups } from './unsent-backup';

const log = createDevLogger('local-db');

const OPEN_TIMEOUT_MS = 35_000;
const CONTENTION_PAUSE_MS = 250;
/** A closed page releases its files within a moment. */
const MAX_ATTEMPTS = 20;

/** The open database of an account. Calls are queued. */
export interface LocalDb {
  exec(sql: string): Promise<void>;
  run(sql: string, params?: SqlValue[]): Promise<{ changes: number }>;
  getFirst<T>(sql: string, params?: SqlValue[]): Promise<T | null>;
  getAll<T>(sql: string, params?: SqlValue[]): Promise<T[]>;
  /** For steps that write, use `writeBatch`. */
  batch<Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions): Promise<SqlResults<Rows>>;
  /**
   * Resolves once everything written will survive a restart, even if the database is in memory. Never
   * rejects.
   */
  save(): Promise<void>;
}

/** Databases stay open for the life of the process; an account that signs in again reuses its own. */
const databases = new Map<string, Promise<LocalDb>>();

const getActiveScope = () => getActiveAccountScope() || 'anonymous';
const getFileName = (scope: string) => `brantlow-${sanitizeAccountScope(scope)}.db`;

/**
 * Returns the database of the current mode: that of the signed-in account or, behind the decoy PIN, an
 * in-memory one that holds the decoy chats and is dropped with them. Call it again for each operation:
 * results for chats that are no longer displayed are rejected, so they cannot mix with the others.
 */
export async function getLocalDb(): Promise<LocalDb> {
  const checkAccount = createAccountGuard();
  const db = await (isDecoyMode() ? getDecoyDb() : getAccountDb());
  return {
    exec: (sql) => db.exec(sql).finally(checkAccount),
    run: (sql, params) => db.run(sql, params).finally(checkAccount),
    getFirst: <T>(sql: string, params?: SqlValue[]) => db.getFirst<T>(sql, params).finally(checkAccount),
    getAll: <T>(sql: string, params?: SqlValue[]) => db.getAll<T>(sql, params).finally(checkAccount),
    batch: <Rows extends unknown[]>(steps: SqlStep[], options?: BatchOptions) =>
      db.batch<Rows>(steps, options).finally(checkAccount),
    save: () => db.save(),
  };
}

/**
 * Returns the account's own database, even behind the decoy PIN, for background work such as sending. A test
 * lists the files that call it.
 */
export function getAccountDb(): Promise<LocalDb> {
  const scope = getActiveScope();
  const existing = databases.get(scope);
  if (existing) return existing;
  const opening = openAccountDb(scope);
  databases.set(scope, opening);
  opening.catch((error) => {
    log('open failed', { error: String(error) });
    if (databases.get(scope) === opening) databases.delete(scope);
  });
  return opening;
}

const decoyConnection = perAccountAndMode(
  () => ({ opening: null as Promise<RawDb> | null }),
  // One that failed to open needs no closing.
  ({ opening }) => void opening?.then((raw) => raw.close()).catch(() => {}),
);

/** Opened while the PIN is being entered: the decoy chats must appear as quickly as the real ones. */
let preparedDecoyDb: Promise<RawDb> | null = null;

export function prepareDecoyDb() {
  preparedDecoyDb ??= openEmptyDb();
  preparedDecoyDb.catch(() => {
    preparedDecoyDb = null;
  });
}

async function openDecoyDb(): Promise<RawDb> {
  const opening = preparedDecoyDb ?? openEmptyDb();
  preparedDecoyDb = null;
  const raw = await opening;
  await fillDecoyDb(raw);
  return raw;
}

async function getDecoyDb(): Promise<LocalDb> {
  const connection = decoyConnection();
  connection.opening ??= openDecoyDb();
  try {
    return createQueuedDb(await connection.opening, () => {});
  } catch (error) {
    connection.opening = null; // the next caller tries again
    throw error;
  }
}

/**
 * Reports writes by other tabs to the current database. The decoy database exists in this page only, so
 * nothing is reported for it.
 */
export function onOtherTabWrites(listener: (tables: string[]) => void): void {
  onWriteInOtherTab((tables, name) => {
    if (!isDecoyMode() && name === getFileName(getActiveScope())) listener(tables);
  });
}

/** Stores what other tabs could not write before they were closed. Returns whether there was anything. */
export async function restoreClosedTabBackups(): Promise<boolean> {
  const scope = getActiveScope();
  return restoreUnsentBackups(await getAccountDb(), scope);
}

async function openAccountDb(scope: string): Promise<LocalDb> {
  const db = await openFileOrMemory(scope);
  await restoreUnsentBackups(db, scope).catch((error) =>
    log('importing unsent messages from copies failed, the copies are kept', { error: String(error) }),
  );
  return db;
}

/** Uses a file if possible, otherwise memory. */
async function openFileOrMemory(scope: string): Promise<LocalDb> {
  const name = getFileName(scope);
  await pendingDeletions.get(name);
  try {
    if (!(await isPersistentSqliteSupported()))
      throw new Error('this browser cannot store databases in files');
    const fallbackCheck = hasFallback(name); // runs while the file is being opened
    const raw = await openFile(name);
    if (await fallbackCheck) await importFallback(raw, name);
    return createQueuedDb(raw, () => discardCorruptDb(scope, name, raw, deleteDatabase));
  } catch (error) {
    log('database file unavailable — keeping the data in memory and in images', { error: String(error) });
    const raw = await openWithRetries(name, openPersistedMemoryDb, deletePersistedMemoryDb);
    await importUnsentData(raw, name);
    return createQueuedDb(raw, () => discardCorruptDb(scope, name, raw, deletePersistedMemoryDb));
  }
}

async function openFile(name: string): Promise<RawDb> {
  const reloadKey = `opfs-reload-recovery:${name}`;
  const opening = openWithRetries(name, openDatabase, deleteDatabase);
  try {
    const raw = await withTimeout(opening, OPEN_TIMEOUT_MS, 'local database open');
    writeSessionStorage(reloadKey, null);
    return raw;
  } catch (error) {
    // If it opens after all, no one waits for it any more.
    opening.then((db) => db.close()).catch(() => {});
    if (isDatabaseBusyError(error) || isStorageStuckError(error)) await reloadOnce(reloadKey);
    throw error;
  }
}

async function openOnce(name: string, openRawDb: (name: string) => Promise<RawDb>): Promise<RawDb> {
  const raw = await openRawDb(name);
  try {
    await initializeSchema(raw);
    return raw;
  } catch (error) {
    await raw.close().catch(() => {});
    throw error;
  }
}

async function openWithRetries(
  name: string,
  openRawDb: typeof openDatabase,
  deleteDb: DeleteDb,
): Promise<RawDb> {
  let wasRecreated = false;
  for (let attempt = 1; ; attempt++) {
    try {
      return await openOnce(name, openRawDb);
    } catch (error) {
      if (!wasRecreated && isDatabaseCorruptError(error)) {
        log('local database is corrupt — recreating it from scratch', { error: String(error) });
        wasRecreated = true;
        await runWebDbOperation(() => deleteDb(name));
      } else if (isDatabaseBusyError(error) && attempt < MAX_ATTEMPTS) {
        await new Promise((resolve) => setTimeout(resolve, CONTENTION_PAUSE_MS));
      } else {
        throw error;
      }
    }
  }
}

/**
 * Corrupt databases that are being deleted. Opening one again waits for this, or the new file would be
 * deleted, too.
 */
const pendingDeletions = new Map<string, Promise<void>>();

type DeleteDb = (name: string) => Promise<void>;

/**
 * Deletes a corrupt database. The next caller gets a new one with the unsent data; the rest is fetched from
 * the server again.
 */
function discardCorruptDb(scope: string, name: string, raw: RawDb, deleteDb: DeleteDb) {
  databases.delete(scope);
  const deletion = runWebDbOperation(async () => {
    await backUpUnsentData(raw, name).catch((error) => log('unsent messages lost', { error: String(error) }));
    await raw.close().catch(() => {});
    await deleteDb(name);
  })
    .catch((error) => log('deleting the corrupted database failed', { error: String(error) }))
    .finally(() => pendingDeletions.delete(name));
  pendingDeletions.set(name, deletion);
}

function createQueuedDb(raw: RawDb, onCorrupt: () => unknown): LocalDb {
  let isCorrupt = false;
  const handleErrors = async <T>(operation: Promise<T>): Promise<T> => {
    try {
      return await operation;
    } catch (error) {
      notifyIfDeviceFull(error);
      if (!isCorrupt && isDatabaseCorruptError(error)) {
        isCorrupt = true;
        log('local database corrupted at runtime — evicting cached handle', { error: String(error) });
        onCorrupt();
      }
      throw error;
    }
  };
  const runDirectly = <T>(call: () => Promise<T>) => call();
  const runQueued = raw.keepsOrder ? runDirectly : runWebDbOperation;
  const runTransaction = raw.keepsOrder ? runDirectly : runUninterrupted;
  return {
    exec: (sql) => handleErrors(runQueued(() => raw.exec(sql))),
    run: (sql, params) => handleErrors(runQueued(() => raw.run(sql, params))),
    getFirst: (sql, params) => handleErrors(runQueued(() => raw.getFirst(sql, params))),
    getAll: (sql, params) => handleErrors(runQueued(() => raw.getAll(sql, params))),
    batch: (steps, options) =>
      handleErrors((options?.transaction ? runTransaction : runQueued)(() => raw.batch(steps, options))),
    save: () => handleErrors(raw.save?.() ?? Promise.resolve()).catch(reloadIfEngineCrashed),
  };
}

async function reloadIfEngineCrashed(error: unknown) {
  log('not everything is saved — will retry on next write', { error: String(error) });
  if (isEngineCrashError(error)) await reloadOnce('sqlite-wasm-trap-reload');
}

/**
 * A database in memory is lost when the tab that holds it closes. Opens a new one, and saves it before the
 * reload, because the tab that holds the new one may close as well.
 */
async function replaceLostDatabase() {
  if (databases.size === 0) return;
  databases.clear();
  const db = await getAccountDb();
  await db.save();
  await reloadOnce('database-lost');
}

lostDatabaseChannel.listen(() => {
  replaceLostDatabase().catch((error) => log('replacing the lost database failed', { error: String(error) }));
});

/** Saves the databases that are kept in memory. */
export function flushFallbackSavesNow(): Promise<unknown> {
  return Promise.all(
    [...databases.values()].map((opening) => opening.then((db) => db.save()).catch(() => {})),
  );
}

onPageHide(() => void flushFallbackSavesNow());
onAppStateChange((state) => {
  if (state !== 'active') void flushFallbackSavesNow();
});
