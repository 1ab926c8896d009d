const keyOf = (name: string) => `brantlow:${name}`;

/** As long as the browser tab lives. Where there is no such store, nothing is remembered. */
export function readPageNote(name: string): string | null {
  try {
    return sessionStorage.getItem(keyOf(name));
  } catch {
    return null;
  }
}

/** Null forgets it. False when it could not be written. */
export function writePageNote(name: string, text: string | null): boolean {
  try {
    if (text === null) sessionStorage.removeItem(keyOf(name));
    else sessionStorage.setItem(keyOf(name), text);
    return true;
  } catch {
    return false;
  }
}
