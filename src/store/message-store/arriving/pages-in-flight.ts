/**
 * A page of messages may have left the server before an edit whose event arrives first: storing the page
 * would undo the edit. So events that arrive while a page is loading are applied again after it.
 */
import { perAccountAndMode } from '@/core/account-store';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('message-store');

interface PageInFlight {
  conversationId: string;
  changes: (() => Promise<void>)[];
}

const getPagesInFlight = perAccountAndMode(() => new Set<PageInFlight>());

/** Wraps the handler of events that change a message. */
export const replayAfterPages =
  <Event extends { conversationId: string }>(handler: (event: Event) => Promise<void>) =>
  (event: Event): Promise<void> => {
    for (const page of getPagesInFlight()) {
      if (page.conversationId === event.conversationId) page.changes.push(() => handler(event));
    }
    return handler(event);
  };

/**
 * Runs `load`, which requests a page of messages and stores it, and then repeats the changes that arrived
 * meanwhile.
 */
export async function loadPage<T>(conversationId: string, load: () => Promise<T>): Promise<T> {
  const pages = getPagesInFlight();
  const page: PageInFlight = { conversationId, changes: [] };
  pages.add(page);
  try {
    return await load();
  } finally {
    pages.delete(page);
    const isSameAccount = pages === getPagesInFlight();
    if (isSameAccount) {
      // Not awaited: the changes may themselves be waiting for this page.
      for (const applyChange of page.changes) {
        // If this fails, the change is applied when the chat is next opened.
        applyChange().catch((error) => log('repeating a change failed', { conversationId, error }));
      }
    }
  }
}
