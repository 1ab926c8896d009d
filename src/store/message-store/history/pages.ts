import { getMessages, type MessagesQuery } from '@/api/messages-api';
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { ApiError } from '@/session/api-client';
import { isDeviceFullError } from '@/storage/db-errors';
import { deleteMessagesBefore, getSyncState, readChainDesc, upsertSyncState } from '@/storage/messages';
import type { ConversationSyncState } from '@/storage/types';
import { createDevLogger } from '@/tools/dev-logger';
import { loadPage } from '../arriving/pages-in-flight';
import { showWithoutStoring } from '../arriving/show-without-storing';
import { storeEnvelopes } from '../arriving/stored-messages';
import { GAP_FILL_MAX_PAGES, HISTORY_PAGE_MAX, HISTORY_PAGE_SIZE } from '../constants';
import { updateKeyState } from '../decode';
import { compareSequences, lowestSequence } from '../timeline/chain';
import { mergeSyncState, readHistoryEnd } from './sync-state';

const log = createDevLogger('message-store');

export const clampPageSize = (limit: number) =>
  Math.min(Math.max(Math.trunc(limit) || HISTORY_PAGE_SIZE, 1), HISTORY_PAGE_MAX);

/**
 * Fetches a page and stores it before it is shown. On a full device the page is shown without being stored,
 * and this rejects unless `allowsUnstored` is set, so that callers don't record the page as stored.
 */
export const fetchPage = (
  { conversationId, conversationType }: ConversationContext,
  query: MessagesQuery,
  { allowsUnstored = false } = {},
): Promise<MessagePage> =>
  loadPage(conversationId, async () => {
    const isFromEnd = !query.beforeSequence && !query.aroundMessageId;
    const [newest] = isFromEnd ? await readChainDesc(conversationId, null, 1) : [];
    const page = await getMessages(conversationId, query);
    try {
      await storeEnvelopes(page.messages, conversationType);
      await deleteClearedHistory(conversationId, page, newest?.sequence);
    } catch (error) {
      if (!isDeviceFullError(error)) throw error;
      await showWithoutStoring(conversationId, page.messages, conversationType);
      if (!allowsUnstored) throw error;
    }
    return page;
  });

/**
 * Deletes stored messages older than this page if the server has none: the history was cleared, on another
 * device or by the other person, while this device was offline. `newestStored` is the newest stored sequence,
 * passed only if the end of the chat was requested. Returns whether anything was deleted.
 */
export async function deleteClearedHistory(
  conversationId: string,
  { messages, hasMore }: MessagePage,
  newestStored?: string,
): Promise<boolean> {
  if (hasMore !== false) return false;
  const oldest = lowestSequence(messages.map((message) => message.sequence));
  // If the server has no messages at all, everything stored is older than the start.
  const historyStart = oldest ?? (newestStored && String(BigInt(newestStored) + 1n));
  return historyStart ? deleteMessagesBefore(conversationId, historyStart) : false;
}

/** Fetches the page around a message; returns null if its history was cleared on another device. */
export async function fetchPageAround(
  context: ConversationContext,
  aroundMessageId: string,
  options?: { allowsUnstored: boolean },
): Promise<MessagePage | null> {
  try {
    return await fetchPage(context, { aroundMessageId, limit: HISTORY_PAGE_SIZE }, options);
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return null;
    throw error;
  }
}

/** Records how far down the history is stored now, and returns the previous state. */
export async function advanceSyncState(
  conversationId: string,
  page: MessagePage,
  beforeSequence?: string,
): Promise<ConversationSyncState | null> {
  const previous = await getSyncState(conversationId);
  await upsertSyncState(mergeSyncState(conversationId, previous, page, beforeSequence));
  return previous;
}

/** Fetches one more page below the stored history, for screens that list it. The timeline does not change. */
export async function fetchOlderHistoryPage(
  context: ConversationContext,
  pageSize = HISTORY_PAGE_SIZE,
): Promise<{ hasMore: boolean }> {
  const { conversationId } = context;
  const { hasMore, beforeSequence } = await readHistoryEnd(conversationId);
  if (!hasMore) return { hasMore };
  await updateKeyState(context);
  const page = await fetchPage(context, { beforeSequence, limit: clampPageSize(pageSize) });
  await advanceSyncState(conversationId, page, beforeSequence);
  return { hasMore: page.hasMore === true && page.messages.length > 0 };
}

/** Fetches what is missing between two stored parts of the history, from the newer one down. */
export async function fillHistoryGap(
  context: ConversationContext,
  fromSequence: string,
  downToSequence: string,
): Promise<void> {
  let current = fromSequence;
  try {
    for (let page = 0; compareSequences(current, downToSequence) > 0; page++) {
      if (page === GAP_FILL_MAX_PAGES) {
        log('fillHistoryGap: stopped at the page cap, rest is left to scroll pagination', { current });
        return;
      }
      const query = { beforeSequence: current, limit: HISTORY_PAGE_SIZE };
      const { messages, hasMore } = await fetchPage(context, query, { allowsUnstored: true });
      const lowest = lowestSequence(messages.map((message) => message.sequence));
      if (!lowest) return;
      current = lowest;
      if (!hasMore) return;
    }
  } catch (error) {
    log('fillHistoryGap failed', { conversationId: context.conversationId, error });
  }
}
