import type { RawDb } from './sql-types';
import { openUnits } from './sql-units';
import type { SqlCalls, SqlQuestion, SqlWorkerAnswer } from './sql-worker';
import { createWorkerCalls } from './worker-calls';

declare global {
  interface Window {
    /** The built page starts it before the app's scripts, see scripts/build-web.mjs. */
    sqlWorker?: Worker | null;
  }
}

const startWorker = () => new Worker(new URL('./sql-worker', window.location.href));

function callsTo(start: () => Worker) {
  const ask = createWorkerCalls<SqlWorkerAnswer>(start);
  return <Name extends keyof SqlCalls>(name: Name, ...args: Parameters<SqlCalls[Name]>) =>
    ask({ call: name, args } satisfies SqlQuestion).then(({ result }) => result) as ReturnType<
      SqlCalls[Name]
    >;
}

const call = callsTo(() => {
  const worker = window.sqlWorker ?? startWorker();
  window.sqlWorker = null; // one that broke down does not come back
  return worker;
});

const openedBy = (asked: typeof call, db: number): RawDb => ({
  ...openUnits({
    exec: (sql) => asked('exec', db, sql),
    ask: (steps, options) => asked('ask', db, steps, options),
    serialize: () => asked('serialize', db),
    close: () => asked('close', db),
  }),
  keepsOrder: true,
});

/** The built page gives it to the worker that it starts. */
const LAST_OPENED = 'kestrup:database';
/** When that was. */
const OPENED_AT = 'kestrup:database-opened-at';

/** False while another tab has the files. What else may be wrong, opening one tells. */
export const holdFiles = () => call('hold').catch(() => true);

/** Whether this browser has opened a file before. */
export const hasOpenedFile = () => readMark(LAST_OPENED) !== null;

/** Another one whenever a page has opened a file. */
export const lastOpening = () => readMark(OPENED_AT);

function readMark(name: string): string | null {
  try {
    return localStorage.getItem(name);
  } catch {
    return null;
  }
}

const opened = new WeakMap<RawDb, number>();

export async function openFile(name: string): Promise<RawDb> {
  const db = await call('open', name);
  try {
    localStorage.setItem(LAST_OPENED, name);
    localStorage.setItem(OPENED_AT, String(Date.now()));
  } catch {
    // The next start is slower without it.
  }
  const raw = openedBy(call, db);
  opened.set(raw, db);
  return raw;
}

/** Afterwards other pages can have the files: a worker holds what it has opened for as long as it lives. */
export async function openForOnce(name: string, use: (db: RawDb) => Promise<void>): Promise<void> {
  const worker = startWorker();
  const asked = callsTo(() => worker);
  try {
    const db = openedBy(asked, await asked('open', name));
    await use(db);
    await db.close();
  } finally {
    worker.terminate();
  }
}

/** Replaces the whole content of an open file. */
export const restoreFile = (file: RawDb, image: Uint8Array) => call('restore', opened.get(file)!, image);

export const deleteFile = (name: string) => call('remove', name);
