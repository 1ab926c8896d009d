import { runInWorker } from '@/platform/run-in-worker';
import { readSessionStorage, writeSessionStorage } from '@/platform/session-storage';
import { hasOpenedFile } from '@/platform/sql-in-worker';

/**
 * Some browsers have the files that the engine needs, but their calls are asynchronous, so the engine would
 * hang until its timeout. A worker tests this, because only workers can open such files.
 */

const MARK = 'sqlite-persistent-support';
const ANSWER_LIMIT_MS = 3000;

const SCRIPT = `onmessage = async () => {
  const name = 'brantlow-opfs-sync-probe';
  try {
    const folder = await navigator.storage.getDirectory();
    const file = await folder.getFileHandle(name, { create: true });
    const handle = await file.createSyncAccessHandle();
    const size = handle.getSize();
    const written = handle.write(new Uint8Array([1]), { at: 0 });
    const flushed = handle.flush();
    const answersAtOnce =
      typeof size === 'number' && typeof written === 'number' && !(flushed && flushed.then);
    await handle.close();
    await folder.removeEntry(name);
    postMessage(answersAtOnce);
  } catch (error) {
    // Calls that are missing or forbidden stay so. Other troubles pass: another tab may hold the file.
    postMessage(error instanceof TypeError || error.name === 'SecurityError' ? false : null);
  }
};`;

let answer: Promise<boolean> | null = null;

export function isPersistentSqliteSupported(): Promise<boolean> {
  answer ??= find();
  return answer;
}

async function find(): Promise<boolean> {
  const known = readSessionStorage(MARK);
  if (known) return known === '1';
  // Page notes end with the tab, so without this every new tab would have to wait for the worker.
  if (hasOpenedFile()) return true;
  const found = await runInWorker<boolean>(SCRIPT, ANSWER_LIMIT_MS);
  // Without a result the database is opened anyway, and the next page tests again.
  if (found !== null) writeSessionStorage(MARK, found ? '1' : '0');
  return found !== false;
}
