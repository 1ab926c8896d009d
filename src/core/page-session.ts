import { reloadPage } from '@/platform/app-state';
import { readPageNote, writePageNote } from '@/platform/page-notes';

/** Notes for the next page of a browser tab, or the next start of a phone's app. Where there is no such store, nothing is remembered. */

export function readNote(name: string): string | null {
  try {
    return readPageNote(name);
  } catch {
    return null;
  }
}

/** False when it could not be written. */
export function writeNote(name: string, text: string | null): boolean {
  try {
    writePageNote(name, text);
    return true;
  } catch {
    return false;
  }
}

/**
 * A new page brings a new engine. Only once for each trouble, or the app would reload for ever. Comes
 * back only when there is no page to reload or it was tried before.
 */
export async function reloadOnce(trouble: string): Promise<void> {
  if (readNote(trouble) || !writeNote(trouble, '1')) return;
  if (reloadPage()) await new Promise(() => {});
}
