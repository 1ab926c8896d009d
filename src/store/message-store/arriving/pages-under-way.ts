import { perWorld } from '@/core/account-store';
import { createDevLogger } from '@/tools/dev-logger';

/** Answers of the server that hold messages may have been written before something that was heard of earlier. */

const log = createDevLogger('message-store');

interface PageUnderWay {
  conversationId: string;
  changes: (() => Promise<void>)[];
}

const worldPages = perWorld(() => new Set<PageUnderWay>());

/** For events of what happens to a message: the pages of its chat that are on their way may not know of it. */
export const alsoAfterPages =
  <Event extends { conversationId: string }>(follow: (event: Event) => Promise<void>) =>
  (event: Event): Promise<void> => {
    for (const page of worldPages()) {
      if (page.conversationId === event.conversationId) page.changes.push(() => follow(event));
    }
    return follow(event);
  };

/** Asks for messages and stores them; what happens to the chat's messages meanwhile then happens once more. */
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
