/**
 * Some browsers keep a page that was left in their back/forward cache: asleep, with its workers and all that they hold. All
 * other pages would wait for the databases until it is thrown away. So it lets go of them, and reloads when somebody comes
 * back to it. Not in Chromium, which tells a page of its sleep ("freeze"), so that it can go on after it, and lets nobody
 * wait for its records.
 */
const isKept = ({ persisted }: PageTransitionEvent) => persisted && !('onfreeze' in document);

export function onPageKept(letGo: () => void): void {
  addEventListener('pagehide', (event) => isKept(event) && letGo());
}

addEventListener('pageshow', (event) => isKept(event) && location.reload());
