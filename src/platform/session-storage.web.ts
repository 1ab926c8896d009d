const toKey = (name: string) => `brantlow:${name}`;

/** Entries last as long as the browser tab. Without session storage, nothing is remembered. */
export function readSessionStorage(name: string): string | null {
  try {
    return sessionStorage.getItem(toKey(name));
  } catch {
    return null;
  }
}

/** Null deletes the entry. Returns false if it could not be written. */
export function writeSessionStorage(name: string, text: string | null): boolean {
  try {
    if (text === null) sessionStorage.removeItem(toKey(name));
    else sessionStorage.setItem(toKey(name), text);
    return true;
  } catch {
    return false;
  }
}
