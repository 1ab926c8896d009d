import { createKeyedQueue } from '@/tools/keyed-queue';
import { parseJson } from '@/tools/parse-json';
import { documentPath, readTextSync, writeText } from './files';

/** Stored in a file, because entries must survive when the system kills the app in the background. */
const PATH = documentPath('notes.json');
const runInQueue = createKeyedQueue();

let entries: Record<string, string> | null = null;

function loadEntries() {
  try {
    entries ??= parseJson(readTextSync(PATH)) as Record<string, string> | null;
  } catch {
    // Entries are read while the app starts, which must work without them.
  }
  entries ??= {};
  return entries;
}

export const readSessionStorage = (name: string): string | null => loadEntries()[name] ?? null;

export function writeSessionStorage(name: string, text: string | null): boolean {
  const { [name]: previous = null, ...others } = loadEntries();
  if (previous === text) return true;
  entries = text === null ? others : { ...others, [name]: text };
  // The next write tries again.
  void runInQueue(PATH, () => writeText(PATH, JSON.stringify(entries))).catch(() => {});
  return true;
}
