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

const ask = createWorkerCalls<SqlWorkerAnswer>(() => {
  const worker = window.sqlWorker ?? new Worker(new URL('./sql-worker', window.location.href));
  window.sqlWorker = null; // one that broke down does not come back
  return worker;
});

const call = <Name extends keyof SqlCalls>(name: Name, ...args: Parameters<SqlCalls[Name]>) =>
  ask({ call: name, args } satisfies SqlQuestion).then(({ result }) => result) as ReturnType<SqlCalls[Name]>;

/** The built page gives it to the worker that it starts. */
const LAST_OPENED = 'kestrup:database';

/** False while another tab has the files. What else may be wrong, opening one tells. */
export const holdFiles = () => call('hold').catch(() => true);

/** Whether this browser has opened a file before. */
export function hasOpenedFile(): boolean {
  try {
    return localStorage.getItem(LAST_OPENED) !== null;
  } catch {
    return false;
  }
}

const opened = new WeakMap<RawDb, number>();

export async function openFile(name: string): Promise<RawDb> {
  const db = await call('open', name);
  try {
    localStorage.setItem(LAST_OPENED, name);
  } catch {
    // The next start is slower without it.
  }
  const units = openUnits({
    exec: (sql) => call('exec', db, sql),
    ask: (steps, options) => call('ask', db, steps, options),
    serialize: () => call('serialize', db),
    close: () => call('close', db),
  });
  const raw = { ...units, keepsOrder: true };
  opened.set(raw, db);
  return raw;
}

/** Replaces the whole content of an open file. */
export const restoreFile = (file: RawDb, image: Uint8Array) => call('restore', opened.get(file)!, image);

export const deleteFile = (name: string) => call('remove', name);
