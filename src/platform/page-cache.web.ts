const ACTIVATION_MS = 15_000;
/**
 * The worker fetches every file of the app: what the first screens still need goes before that. On a slow line it takes twice
 * as long as the page did.
 */
const firstScreensMs = () => 3000 + 2 * performance.now();

/** The built page is kept by its service worker; the one of the development server changes too often. */
export function keepPageForOffline() {
  if (__DEV__ || !('serviceWorker' in navigator)) return;
  setTimeout(() => {
    navigator.serviceWorker.register('/service-worker.js', { updateViaCache: 'none' }).catch(() => {
      // Without it the app needs a network to open; nothing else is different.
    });
  }, firstScreensMs());
}

export async function loadNewestPage(): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration();
  await registration?.update().catch(() => {}); // offline: the page there is must do
  const worker = registration?.installing;
  if (worker) await activated(worker);
  location.reload();
  return true;
}

function activated(worker: ServiceWorker): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, ACTIVATION_MS);
    worker.addEventListener('statechange', () => worker.state === 'activated' && resolve());
  });
}
