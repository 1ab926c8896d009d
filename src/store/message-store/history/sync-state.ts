import type { MessagePage } from '@/model/types/messages';
import { getSyncState, readChainAsc } from '@/storage/messages';
import type { ConversationSyncState } from '@/storage/types';
import { highestSequence, lowestSequence } from '../timeline/chain';

/** The server was asked when the chat had no messages: that tells nothing of those that came since. */
const wasEmpty = (state: ConversationSyncState) => !state.oldestSequence;

/** Whether the server may have more below the stored history, and from where it goes on. */
export async function readHistoryEnd(
  conversationId: string,
): Promise<{ hasMore: boolean; beforeSequence?: string }> {
  const state = await getSyncState(conversationId);
  if (!state) return { hasMore: true };
  if (!wasEmpty(state)) {
    return { hasMore: state.hasMoreHistory, beforeSequence: state.nextHistoryCursor ?? undefined };
  }
  const [oldest] = await readChainAsc(conversationId, '0', 1);
  return { hasMore: state.hasMoreHistory || oldest !== undefined, beforeSequence: oldest?.sequence };
}

/**
 * Where the history on the device ends, after one more page of the server. The end only moves down: a page
 * read again from the top must not send the next reading back up.
 */
export function mergeSyncState(
  conversationId: string,
  previous: ConversationSyncState | null,
  page: MessagePage,
  beforeSequence?: string | null,
): Omit<ConversationSyncState, 'changeRevision'> {
  const sequences = page.messages.map((message) => message.sequence);
  const isKnown = previous !== null && !wasEmpty(previous);
  const atEnd = (isKnown && !previous.hasMoreHistory) || !page.hasMore || sequences.length === 0;
  return {
    conversationId,
    newestSequence: highestSequence([previous?.newestSequence, ...sequences]),
    oldestSequence: lowestSequence([previous?.oldestSequence, beforeSequence, ...sequences]),
    nextHistoryCursor: atEnd ? null : lowestSequence([previous?.nextHistoryCursor, page.nextCursor]),
    hasMoreHistory: !atEnd,
    lastSyncedAt: new Date().toISOString(),
  };
}
