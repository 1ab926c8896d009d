import type { MessagePage } from '@/messaging/types';
import type { ConversationSyncState } from '@/storage/types';
import { highestSequence, lowestSequence } from './chain';

/**
 * Where the history on the device ends, after one more page of the server. The end only moves down: a page
 * read again from the top must not send the next reading back up.
 */
export function mergeSyncState(
  conversationId: string,
  previous: ConversationSyncState | null,
  page: MessagePage,
): Omit<ConversationSyncState, 'changeRevision'> {
  const sequences = page.messages.map((message) => message.sequence);
  const known = Boolean(previous?.lastSyncedAt);
  const atEnd = (known && !previous?.hasMoreHistory) || !page.hasMore;
  return {
    conversationId,
    newestSequence: highestSequence([previous?.newestSequence, ...sequences]),
    oldestSequence: lowestSequence([previous?.oldestSequence, ...sequences]),
    nextHistoryCursor: atEnd ? null : lowestSequence([previous?.nextHistoryCursor, page.nextCursor]),
    hasMoreHistory: !atEnd,
    lastSyncedAt: new Date().toISOString(),
  };
}
