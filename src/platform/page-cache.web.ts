const ACTIVATION_MS = 15_000;
/** The worker fetches every file of the app at once: what the first screen still needs goes before that. */
const FIRST_SCREEN_MS = 3000;

/** The built page is kept by its service worker; the one of the development server changes too often. */
export function keepPageForOffline() {
  if (__DEV__ || !('serviceWorker' in navigator)) return;
  setTimeout(() => {
    navigator.serviceWorker.register('/service-worker.js', { updateViaCache: 'none' }).catch(() => {
      // Without it the app needs a network to open; nothing else is different.
    });
  }, FIRST_SCREEN_MS);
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
