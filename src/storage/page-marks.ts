import { reloadPage } from '@/platform/app-state';

/** What a browser tab has found out about its database. Where there is no such store, nothing is remembered. */

const key = (name: string) => `brantlow:${name}`;

export function readMark(name: string): string | null {
  try {
    return sessionStorage.getItem(key(name));
  } catch {
    return null;
  }
}

/** False when it could not be written. */
export function setMark(name: string, mark: string | null): boolean {
  try {
    if (mark === null) sessionStorage.removeItem(key(name));
    else sessionStorage.setItem(key(name), mark);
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
  if (readMark(trouble) || !setMark(trouble, '1')) return;
  if (reloadPage()) await new Promise(() => {});
}
