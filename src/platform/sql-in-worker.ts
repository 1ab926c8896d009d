import { reloadPage } from './app-state';
import { releasedFilesChannel } from './closed-tabs';
import { createCrossTabChannel } from './cross-tab-channel';
import { getDatabaseImageName } from './sql-database-names';
import { createRawDb } from './sql-raw-db';
import type { SqlCalls, SqlRequest } from './sql-requests';
import type { RawDb } from './sql-types';
import type { SqlWorkerResponse } from './sql-worker';
import { createWorkerCalls } from './worker-calls';

declare global {
  interface Window {
    /** The built page starts this worker before the app's scripts, see scripts/build-web.mjs. */
    sqlWorker?: Worker | null;
  }
}

const callWorker = createWorkerCalls<SqlWorkerResponse>(() => {
  const worker = window.sqlWorker ?? new Worker(new URL('./sql-worker', window.location.href));
  window.sqlWorker = null; // after a crash, the next one is started here
  // A worker that is frozen with its page would block the databases for all tabs. The next request starts
  // another one.
  document.addEventListener('freeze', () => worker.dispatchEvent(new Event('error')), { once: true });
  return worker;
});

const call = <Name extends keyof SqlCalls>(name: Name, ...args: Parameters<SqlCalls[Name]>) =>
  callWorker({ call: name, args } satisfies SqlRequest).then(({ result }) => result) as ReturnType<
    SqlCalls[Name]
  >;

/** What a page has written, reported to the other tabs. */
interface WriteNotice {
  name: string;
  tables: string[];
}

const writes = createCrossTabChannel<WriteNotice>('database-written');

const WRITE = /^\s*(?:INSERT|REPLACE|UPDATE|DELETE)\b(?: OR \w+)?(?: INTO| FROM)? (\w+)/i;

async function notifyOfWrites<Result>(
  name: string,
  sql: string[],
  request: Promise<Result>,
): Promise<Result> {
  const result = await request;
  const tables = sql.flatMap((statement) => WRITE.exec(statement)?.[1] ?? []);
  if (tables.length > 0) writes.send({ name, tables: [...new Set(tables)] });
  return result;
}

/** `listener` receives only the writes of other tabs. */
export function onWriteInOtherTab(listener: (tables: string[], name: string) => void): void {
  writes.listen(({ name, tables }) => listener(tables, getDatabaseImageName(name) ?? name));
}

// A tab with an earlier version held the files until now, so this one kept everything in memory.
releasedFilesChannel.listen(reloadPage);

const databaseNames = new WeakMap<RawDb, string>();

/** The database stays open for other tabs, so closing it does nothing. */
function createSharedDb(name: string): RawDb {
  const db: RawDb = {
    ...createRawDb({
      exec: (sql) => notifyOfWrites(name, [sql], call('exec', name, sql)),
      runBatch: (steps, options) =>
        notifyOfWrites(
          name,
          steps.map(([sql]) => sql),
          call('ask', name, steps, options),
        ),
      serialize: () => call('serialize', name),
      close: async () => {},
    }),
    keepsOrder: true,
    ...(getDatabaseImageName(name) !== null && { save: () => call('save', name) }),
  };
  databaseNames.set(db, name);
  return db;
}

/** The name of the last opened file. The built page passes it to the worker that it starts. */
const LAST_DATABASE_KEY = 'kestrup:database';

/** Returns whether this browser has opened a database file before. */
export function hasOpenedDatabaseFile(): boolean {
  try {
    return localStorage.getItem(LAST_DATABASE_KEY) !== null;
  } catch {
    return false;
  }
}

/** Results of `open`, by name. They prevent deleting a database that another tab has replaced since. */
const openingIds = new Map<string, string>();

export async function openSharedDatabase(name: string): Promise<RawDb> {
  openingIds.set(name, await call('open', name));
  return createSharedDb(name);
}

export async function openFileDatabase(name: string): Promise<RawDb> {
  const db = await openSharedDatabase(name);
  try {
    localStorage.setItem(LAST_DATABASE_KEY, name);
  } catch {
    // The next start is only slower without it.
  }
  return db;
}

/** Replaces the whole content. */
export const restoreSharedDatabase = (db: RawDb, image: Uint8Array) =>
  call('restore', databaseNames.get(db)!, image);

export const deleteSharedDatabase = (name: string) => call('remove', name, openingIds.get(name));
