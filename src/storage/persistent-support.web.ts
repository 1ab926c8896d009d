/**
 * Some browsers have the files that the engine needs, but their calls are asynchronous, so the engine would
 * hang until its timeout. A worker tests this, because only workers can open such files.
 */
import { runInWorker } from '@/platform/run-in-worker';
import { readSessionStorage, writeSessionStorage } from '@/platform/session-storage';
import { hasOpenedDatabaseFile } from '@/platform/sql-in-worker';

const STORAGE_KEY = 'sqlite-persistent-support';
const PROBE_TIMEOUT_MS = 3000;

const SCRIPT = `onmessage = async () => {
  const name = 'brantlow-opfs-sync-probe';
  try {
    const folder = await navigator.storage.getDirectory();
    const file = await folder.getFileHandle(name, { create: true });
    const handle = await file.createSyncAccessHandle();
    const size = handle.getSize();
    const written = handle.write(new Uint8Array([1]), { at: 0 });
    const flushed = handle.flush();
    const isSynchronous =
      typeof size === 'number' && typeof written === 'number' && !(flushed && flushed.then);
    await handle.close();
    await folder.removeEntry(name);
    postMessage(isSynchronous);
  } catch (error) {
    // Missing or forbidden calls will not work later either. Other errors may be temporary, such as a file
    // that another tab has open.
    postMessage(error instanceof TypeError || error.name === 'SecurityError' ? false : null);
  }
};`;

let supportCheck: Promise<boolean> | null = null;

export function isPersistentSqliteSupported(): Promise<boolean> {
  supportCheck ??= checkSupport();
  return supportCheck;
}

async function checkSupport(): Promise<boolean> {
  const cached = readSessionStorage(STORAGE_KEY);
  if (cached) return cached === '1';
  // sessionStorage ends with the tab: without this, every new tab would have to wait for the worker.
  if (hasOpenedDatabaseFile()) return true;
  const isSupported = await runInWorker<boolean>(SCRIPT, PROBE_TIMEOUT_MS);
  // Without a result the database is opened anyway, and the next page tests again.
  if (isSupported !== null) writeSessionStorage(STORAGE_KEY, isSupported ? '1' : '0');
  return isSupported !== false;
}
