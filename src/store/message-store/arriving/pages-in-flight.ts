import { perAccountAndMode } from '@/core/account-store';
import { createDevLogger } from '@/tools/dev-logger';

/**
 * A page of messages may have left the server before an edit whose event arrives first: storing the page
 * would undo the edit. So events that arrive while a page is loading are applied again after it.
 */

const log = createDevLogger('message-store');

interface PageInFlight {
  conversationId: string;
  changes: (() => Promise<void>)[];
}

const worldPages = perAccountAndMode(() => new Set<PageInFlight>());

/** Wraps the handler of events that change a message. */
export const replayAfterPages =
  <Event extends { conversationId: string }>(follow: (event: Event) => Promise<void>) =>
  (event: Event): Promise<void> => {
    for (const page of worldPages()) {
      if (page.conversationId === event.conversationId) page.changes.push(() => follow(event));
    }
    return follow(event);
  };

/**
 * Runs `take`, which requests a page of messages and stores it, and then repeats the changes that arrived
 * meanwhile.
 */
export async function loadPage<T>(conversationId: string, take: () => Promise<T>): Promise<T> {
  const pages = worldPages();
  const page: PageInFlight = { conversationId, changes: [] };
  pages.add(page);
  try {
    return await take();
  } finally {
    pages.delete(page);
    const isInTime = pages === worldPages();
    // Not awaited: they may themselves be waiting for this page.
    for (const change of isInTime ? page.changes : []) {
      change().catch((error) => log('repeating a change failed', { conversationId, error })); // the next opening applies it
    }
  }
}
