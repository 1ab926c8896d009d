/** Phones have the app itself. */
export function keepPageForOffline() {}

/** Starts the newest version; false where that takes more than a new page. */
export async function loadNewestPage(): Promise<boolean> {
  return false;
}
