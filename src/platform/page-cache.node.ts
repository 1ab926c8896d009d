/** Only browsers have to keep the app for times without a network. */
export function keepPageForOffline() {}

/** Reloads the page as the newest version; false on phones, where that has to be installed. */
export async function loadNewestPage(): Promise<boolean> {
  return false;
}
