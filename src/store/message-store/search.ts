import { createDevLogger } from '@/core/dev-logger';
import { ownUserId } from '@/core/this-account';
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { getMessageViews, listMessagesDesc, readChainLinks, readStoredMessages } from '@/storage/messages';
import { areNeighbours, compareSequences, lowestSequence } from './chain';
import { HISTORY_PAGE_SIZE } from './constants';
import { ensureDecodedViews } from './decode';
import { advanceSyncState, fetchPage } from './pages';
import { findSearchMatches } from './search-matches';
import { readHistoryEnd } from './sync-state';
import type { HistorySearchMatch } from './types';

const log = createDevLogger('message-store');

export interface SearchCancelToken {
  cancelled: boolean;
}

/** The whole list of matches so far, and whether more may follow. */
export type SearchReport = (matches: HistorySearchMatch[], moreToCome: boolean) => void;

/** Looks through the device first, then fetches the rest of the chat's history. */
export async function searchConversationHistory(
  context: ConversationContext,
  text: string,
  report: SearchReport,
  cancelToken: SearchCancelToken,
): Promise<void> {
  const query = text.trim().toLowerCase();
  if (!query) {
    report([], false);
    return;
  }
  const { conversationId } = context;
  const userId = ownUserId();
  const local = await listMessagesDesc(conversationId, { limit: -1 });
  const ids = local.map((record) => record.messageId);
  let views = await getMessageViews(ids);
  if (cancelToken.cancelled) return;
  let matches = findSearchMatches(local, views, query, userId);
  report(matches, true);

  const isUnread = (messageId: string) => (views.get(messageId)?.decodeStatus ?? 'pending') === 'pending';
  const unread = local.filter((record) => !record.deletedAt && isUnread(record.messageId));
  if (unread.length > 0) {
    await ensureDecodedViews(unread, context.conversationType, userId);
    if (cancelToken.cancelled) return;
    views = await getMessageViews(ids);
    if (cancelToken.cancelled) return;
    matches = findSearchMatches(local, views, query, userId);
    report(matches, true);
  }

  const searched = new Set(ids);
  const searchPage = async (page: MessagePage): Promise<HistorySearchMatch[]> => {
    const records = await readStoredMessages(page.messages.map((message) => message.id));
    const fresh = page.messages.flatMap(({ id }) => {
      const record = records.get(id);
      if (!record || record.hiddenLocally || searched.has(id)) return [];
      searched.add(id);
      return record;
    });
    return findSearchMatches(
      fresh,
      await getMessageViews(fresh.map(({ messageId }) => messageId)),
      query,
      userId,
    );
  };

  let moreToCome = true;
  try {
    await readMissingPages(
      context,
      () => cancelToken.cancelled,
      async (page, isLast) => {
        const added = await searchPage(page);
        if (cancelToken.cancelled) return;
        matches = [...matches, ...added];
        moreToCome = !isLast;
        report(matches, moreToCome);
      },
    );
  } catch (error) {
    log('searchConversationHistory: page fetch failed', { conversationId, error });
  }
  if (!cancelToken.cancelled && moreToCome) report(matches, false);
}

/** Fetches what the device lacks: first the holes in its history, then what lies below it. */
async function readMissingPages(
  context: ConversationContext,
  isCancelled: () => boolean,
  onPage: (page: MessagePage, isLast: boolean) => Promise<void>,
): Promise<void> {
  const { conversationId } = context;
  const links = await readChainLinks(conversationId, -1);
  for (const [index, newer] of links.entries()) {
    const older = links[index + 1];
    if (!older || areNeighbours(newer, older)) continue;
    let edge: string | null = newer.sequence;
    while (edge && compareSequences(edge, older.sequence) > 0) {
      if (isCancelled()) return;
      const page = await fetchPage(context, { beforeSequence: edge, limit: HISTORY_PAGE_SIZE });
      if (isCancelled()) return;
      await onPage(page, false);
      edge = lowestSequence(page.messages.map((message) => message.sequence));
    }
  }
  for (;;) {
    const { hasMore, beforeSequence } = await readHistoryEnd(conversationId);
    if (isCancelled() || !hasMore) return;
    const page = await fetchPage(context, { beforeSequence, limit: HISTORY_PAGE_SIZE });
    if (isCancelled()) return;
    await advanceSyncState(conversationId, page, beforeSequence);
    if (isCancelled() || page.messages.length === 0) return;
    await onPage(page, !page.hasMore);
    if (!page.hasMore) return;
  }
}
