/**
 * Some browsers keep a page that was left for the way back: asleep, with its workers and all that they hold. Every other
 * page would wait for the databases until it is forgotten. So it lets go of them, and is loaded anew by whoever comes back.
 * Chromium has a word of its own for such a page ("freeze"), which can go on then, and waits for none of its records.
 */
const isKept = ({ persisted }: PageTransitionEvent) => persisted && !('onfreeze' in document);

export function onPageKept(letGo: () => void): void {
  addEventListener('pagehide', (event) => isKept(event) && letGo());
}

addEventListener('pageshow', (event) => isKept(event) && location.reload());
