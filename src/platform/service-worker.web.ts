const ACTIVATION_TIMEOUT_MS = 15_000;
/**
 * The service worker loads every file of the app, so it has to wait until the first screens have what they
 * need. On a slow connection, that takes twice as long as loading the page.
 */
const getFirstScreensMs = () => 3000 + 2 * performance.now();

/** The built page is cached by its service worker. The page of the development server changes too often. */
export function registerServiceWorker() {
  if (__DEV__ || !('serviceWorker' in navigator)) return;
  setTimeout(() => {
    navigator.serviceWorker.register('/service-worker.js', { updateViaCache: 'none' }).catch(() => {
      // Without the service worker, the app needs a network to open. Nothing else is different.
    });
  }, getFirstScreensMs());
}

export async function reloadLatestVersion(): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration();
  await registration?.update().catch(() => {}); // offline: the cached page has to do
  const worker = registration?.installing;
  if (worker) await waitForActivation(worker);
  location.reload();
  return true;
}

function waitForActivation(worker: ServiceWorker): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, ACTIVATION_TIMEOUT_MS);
    worker.addEventListener('statechange', () => worker.state === 'activated' && resolve());
  });
}
