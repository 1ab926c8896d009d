import { perWorld } from '@/core/account-store';
import { createDevLogger } from '@/tools/dev-logger';

/**
 * A page of messages may have left the server before an edit whose event comes first: storing the page would undo the edit.
 * So what happens while a page is on its way is applied once more behind it.
 */

const log = createDevLogger('message-store');

interface PageUnderWay {
  conversationId: string;
  changes: (() => Promise<void>)[];
}

const worldPages = perWorld(() => new Set<PageUnderWay>());

/** Wraps the handler of events that tell what happens to a message. */
export const alsoAfterPages =
  <Event extends { conversationId: string }>(follow: (event: Event) => Promise<void>) =>
  (event: Event): Promise<void> => {
    for (const page of worldPages()) {
      if (page.conversationId === event.conversationId) page.changes.push(() => follow(event));
    }
    return follow(event);
  };

/** `take` asks the server for a page of messages and stores it. */
export async function takePage<T>(conversationId: string, take: () => Promise<T>): Promise<T> {
  const pages = worldPages();
  const page: PageUnderWay = { conversationId, changes: [] };
  pages.add(page);
  try {
    return await take();
  } finally {
    pages.delete(page);
    const isInTime = pages === worldPages();
    // Nobody waits for them: the page may be part of what they wait for.
    for (const change of isInTime ? page.changes : []) {
      change().catch((error) => log('change not repeated', { conversationId, error })); // the next opening brings it
    }
  }
}
