/**
 * Some browsers keep a page that was left for the way back: asleep, with its workers and all that they hold. Every other
 * page would wait for the databases until it is forgotten. So it lets go of them, and is loaded anew by whoever comes back,
 * as in browsers that keep none.
 */
export function onPageKept(letGo: () => void): void {
  addEventListener('pagehide', ({ persisted }) => persisted && letGo());
}

addEventListener('pageshow', ({ persisted }) => persisted && location.reload());
