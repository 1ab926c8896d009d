import type { MessagePage } from '@/model/types/messages';
import { getSyncState, readChainAsc } from '@/storage/messages';
import type { ConversationSyncState } from '@/storage/types';
import { highestSequence, lowestSequence } from '../timeline/chain';

/**
 * Returns whether the chat had no messages at the last request, which says nothing about those received
 * since.
 */
const wasEmpty = (state: ConversationSyncState) => !state.oldestSequence;

/** Returns whether the server may have more below the stored history, and where to continue. */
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
 * Returns where the history on the device ends after one more page from the server. The end only moves down:
 * reading a page again from the top must not move it back up.
 */
export function mergeSyncState(
  conversationId: string,
  previous: ConversationSyncState | null,
  page: MessagePage,
  beforeSequence?: string | null,
): Omit<ConversationSyncState, 'changeRevision'> {
  const sequences = page.messages.map((message) => message.sequence);
  const wasAtEnd = previous !== null && !wasEmpty(previous) && !previous.hasMoreHistory;
  const isAtEnd = wasAtEnd || !page.hasMore || sequences.length === 0;
  return {
    conversationId,
    newestSequence: highestSequence([previous?.newestSequence, ...sequences]),
    oldestSequence: lowestSequence([previous?.oldestSequence, beforeSequence, ...sequences]),
    nextHistoryCursor: isAtEnd ? null : lowestSequence([previous?.nextHistoryCursor, page.nextCursor]),
    hasMoreHistory: !isAtEnd,
    lastSyncedAt: new Date().toISOString(),
  };
}
