import { createKeyedQueue } from '@/tools/keyed-queue';
import { parseJson } from '@/tools/parse-json';
import { documentPath, readTextSync, writeText } from './files';

/** Kept in a file, because the system may kill an app in the background, as a browser discards a page. */
const PATH = documentPath('notes.json');
const inTurn = createKeyedQueue();

let notes: Record<string, string> | null = null;

function allNotes() {
  try {
    notes ??= parseJson(readTextSync(PATH)) as Record<string, string> | null;
  } catch {
    // Notes are read while the app starts, which must work without them.
  }
  notes ??= {};
  return notes;
}

export const readSessionStorage = (name: string): string | null => allNotes()[name] ?? null;

export function writeSessionStorage(name: string, text: string | null): boolean {
  const { [name]: former = null, ...others } = allNotes();
  if (former === text) return true;
  notes = text === null ? others : { ...others, [name]: text };
  void inTurn(PATH, () => writeText(PATH, JSON.stringify(notes))).catch(() => {}); // the next note tries again
  return true;
}
