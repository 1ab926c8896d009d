/**
 * Some browsers keep a page that was left in their back/forward cache, suspended together with its workers
 * and everything they hold. All other pages would wait for the databases until it is discarded. So the page
 * releases them, and reloads when the user returns to it. Chromium does not need this: it notifies a page
 * before suspending it ("freeze"), so that the page can continue afterwards, and its IndexedDB records never
 * block other pages.
 */
const isCached = ({ persisted }: PageTransitionEvent) => persisted && !('onfreeze' in document);

export function onEnterBackForwardCache(releaseLocks: () => void): void {
  addEventListener('pagehide', (event) => isCached(event) && releaseLocks());
}

addEventListener('pageshow', (event) => isCached(event) && location.reload());
