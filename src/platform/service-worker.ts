/** Only browsers need a service worker to open the app offline. */
export function registerServiceWorker() {}

/** Reloads the page with the latest version. Returns false on phones, where it has to be installed. */
export async function reloadLatestVersion(): Promise<boolean> {
  return false;
}
