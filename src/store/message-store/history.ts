import { getMessage, getMessages, type MessagesQuery } from '@/api/messages-api';
import { createDevLogger } from '@/core/dev-logger';
import { forThisAccount, isDecoyMode, LateAnswerError, ownUserId } from '@/core/this-account';
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import { ApiError } from '@/session/api-client';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import {
  getMessageById,
  getReactionsForMessages,
  getSyncState,
  listMessagesDesc,
  upsertSyncState,
} from '@/storage/messages';
import { countStoredNewer, readChainLinks, readStoredMessages, readViews } from '@/storage/messages/history';
import { areNeighbours, compareSequences, highestSequence, lowestSequence } from './chain';
import { GAP_FILL_MAX_PAGES, HISTORY_PAGE_MAX, HISTORY_PAGE_SIZE, PREFETCH_MAX_ROWS } from './constants';
import { decodeAndCacheMessage, ensureDecodedViews, toCryptoConversationType } from './decode';
import { markConversationReadLocalFirst } from './read';
import { newestDelivered, oldestDelivered, toRowFromMessage } from './rows';
import { findSearchMatches } from './search-matches';
import { openGeneration, reanchoredOpen } from './shared-state';
import { recordsFromEnvelopes, storeEnvelopes, upsertMessages } from './stored-messages';
import { mergeSyncState, readHistoryEnd } from './sync-state';
import { readAndPaint } from './timelines';
import type { HistoryActions, HistorySearchMatch, InternalActions, Slice } from './types';
import { isChatInView } from './visibility';
import {
  buildRowsFromLocal,
  buildWindowFromLocal,
  readNewerRun,
  readOlderRun,
  rowsFromRecords,
} from './window';

const log = createDevLogger('message-store');

const clampPage = (limit: number) =>
  Math.min(Math.max(Math.trunc(limit) || HISTORY_PAGE_SIZE, 1), HISTORY_PAGE_MAX);

const updateKeyState = (context: ConversationContext) =>
  ensureActiveKeyState(
    context.conversationId,
    toCryptoConversationType(context.conversationType),
    context.groupStateVersion ?? null,
  );

/** Fetches a page and stores it whole before anybody shows it. */
async function fetchPage(context: ConversationContext, query: MessagesQuery): Promise<MessagePage> {
  if (isDecoyMode()) throw new LateAnswerError(); // the server knows none of the chats shown now
  const page = await forThisAccount(getMessages(context.conversationId, query));
  await storeEnvelopes(page.messages, context.conversationType);
  return page;
}

async function advanceSyncState(
  conversationId: string,
  page: MessagePage,
  beforeSequence: string | undefined,
): Promise<void> {
  const previous = await getSyncState(conversationId);
  await upsertSyncState(mergeSyncState(conversationId, previous, page, beforeSequence));
}

/** One more page below the stored history, for screens that list it; the timeline stays as it is. */
export async function fetchOlderHistoryPage(
  context: ConversationContext,
  pageSize = HISTORY_PAGE_SIZE,
): Promise<{ hasMore: boolean }> {
  const { conversationId } = context;
  const { hasMore, beforeSequence } = await readHistoryEnd(conversationId);
  if (!hasMore) return { hasMore };
  await updateKeyState(context);
  const page = await fetchPage(context, { beforeSequence, limit: clampPage(pageSize) });
  await advanceSyncState(conversationId, page, beforeSequence);
  return { hasMore: page.hasMore && page.messages.length > 0 };
}

/** One message that no window shows, the server's copy first. */
export async function loadStandaloneMessageRow(
  conversationId: string,
  messageId: string,
  userId: string | null,
): Promise<MessageRow | null> {
  const envelope = await forThisAccount(getMessage(conversationId, messageId)).catch(() => null);
  let record = envelope ? recordsFromEnvelopes([envelope])[0]! : null;
  // The row can be shown without being stored.
  if (record) await upsertMessages([record]).catch((error) => log('message not stored', { error }));
  record ??= await getMessageById(messageId).catch(() => null);
  if (!record) return null;
  const reactions = envelope
    ? (envelope.reactions ?? [])
    : ((await getReactionsForMessages([messageId]).catch(() => null))?.get(messageId) ?? []);
  await ensureActiveKeyState(conversationId, 'group', record.groupStateVersionSnapshot ?? null);
  const view = record.deletedAt ? null : await decodeAndCacheMessage(record, 'group');
  return toRowFromMessage(record, view, userId, reactions);
}

const prefetchInFlight = new Map<string, Promise<void>>();

/** Rows that the list does not hold yet, so that no message stands in it twice. */
function rowsNotIn(rows: MessageRow[], added: MessageRow[]): MessageRow[] {
  const known = new Set(rows.map((row) => row.messageId));
  return added.filter((row) => !known.has(row.messageId));
}

/** The reader has gone elsewhere while the chat is still opening: it must not take him back. */
function overtakeOpening(conversationId: string): void {
  const generation = openGeneration.get(conversationId);
  if (generation !== undefined) reanchoredOpen.set(conversationId, generation);
}

type HistorySlice = HistoryActions & Pick<InternalActions, 'fillHistoryGap'>;

export const createHistorySlice: Slice<HistorySlice> = (_set, get) => {
  async function storedMessageOf(row: MessageRow | undefined) {
    if (!row?.messageId) return null;
    return (await readStoredMessages([row.messageId])).get(row.messageId) ?? null;
  }

  /** Shows the stored messages that join the newest row; answers how many there were. */
  async function showStoredNewer(conversationId: string, acrossHole: boolean): Promise<number> {
    const newest = await storedMessageOf(newestDelivered(get().byConversation[conversationId]?.rows ?? []));
    if (!newest) return 0;
    let run = await readNewerRun(conversationId, newest, HISTORY_PAGE_SIZE);
    if (run.records.length === 0 && run.end === 'hole' && acrossHole) {
      // The server has just told what lies here: nothing is missing, whatever the links say.
      run = await readNewerRun(conversationId, newest, HISTORY_PAGE_SIZE, true);
    }
    if (run.records.length === 0) return 0;
    const rows = await rowsFromRecords(run.records.slice().reverse(), ownUserId());
    const newestShown = run.records.at(-1)!;
    const reachedEnd = (await countStoredNewer(conversationId, newestShown.sequence)) === 0;
    get().updateTimeline(conversationId, (timeline) => ({
      rows: [...rowsNotIn(timeline.rows, rows), ...timeline.rows],
      hasMoreNewer: !reachedEnd,
      pendingNewerCount: reachedEnd ? 0 : timeline.pendingNewerCount,
    }));
    // The end of the chat also shows what is not sent yet.
    if (reachedEnd) await get().showStoredTail(conversationId);
    return rows.length;
  }

  async function showWindowAround(
    conversationId: string,
    messageId: string,
    acceptHoles: boolean,
    beforeRender: (() => void) | null | undefined,
  ): Promise<number | null> {
    const target = await getMessageById(messageId);
    if (!target || target.conversationId !== conversationId || target.deletedAt) return null;
    const window = await buildWindowFromLocal(conversationId, target.sequence, ownUserId());
    if (!window || (window.gapped && !acceptHoles)) return null;
    const index = window.rows.findIndex((row) => row.messageId === messageId);
    if (index === -1) return null;
    beforeRender?.();
    overtakeOpening(conversationId);
    get().updateTimeline(conversationId, () => ({
      rows: window.rows,
      hasMoreOlder: true,
      hasMoreNewer: window.hasMoreNewer,
      pendingNewerCount: 0,
      isLoadingInitial: false,
      unreadAnchorSequence: null,
      unreadAnchorPending: false,
    }));
    return index;
  }

  return {
    async fillHistoryGap(context, fromSequence, downToSequence) {
      let current = fromSequence;
      try {
        for (let page = 0; compareSequences(current, downToSequence) > 0; page++) {
          if (page === GAP_FILL_MAX_PAGES) {
            log('fillHistoryGap: stopped at the page cap, rest is left to scroll pagination', { current });
            return;
          }
          const { messages, hasMore } = await fetchPage(context, {
            beforeSequence: current,
            limit: HISTORY_PAGE_SIZE,
          });
          const lowest = lowestSequence(messages.map((message) => message.sequence));
          if (!lowest) return;
          current = lowest;
          if (!hasMore) return;
        }
      } catch (error) {
        log('fillHistoryGap failed', { conversationId: context.conversationId, error });
      }
    },

    async loadOlderHistory(context, { limit = HISTORY_PAGE_SIZE } = {}) {
      const { conversationId } = context;
      const timeline = get().byConversation[conversationId];
      if (!timeline || timeline.isLoadingOlder || !timeline.hasMoreOlder) return;
      const pageSize = clampPage(limit);
      get().updateTimeline(conversationId, () => ({ isLoadingOlder: true }));
      const show = (rows: MessageRow[], hasMoreOlder: boolean, from: string | null) =>
        get().updateTimeline(conversationId, (current) => {
          // A jump or a return to the end has put other rows here meanwhile.
          const stillThere = (oldestDelivered(current.rows)?.sequence ?? null) === from;
          if (!stillThere) return { isLoadingOlder: false };
          return {
            rows: [...current.rows, ...rowsNotIn(current.rows, rows)],
            isLoadingOlder: false,
            hasMoreOlder,
          };
        });
      try {
        await prefetchInFlight.get(conversationId)?.catch(() => {});
        const oldest = oldestDelivered(get().byConversation[conversationId]?.rows ?? []);
        const from = oldest?.sequence ?? null;
        const stored = await storedMessageOf(oldest);
        const isStored = !oldest || stored !== null;
        const run = isStored ? await readOlderRun(conversationId, stored, pageSize) : null;
        if (run && run.records.length > 0) {
          show(await rowsFromRecords(run.records, ownUserId()), true, from);
          return;
        }
        if (run?.end !== 'hole' && !(await readHistoryEnd(conversationId)).hasMore) {
          show([], false, from);
          return;
        }
        const beforeSequence = run?.last?.sequence ?? from ?? undefined;
        const page = await fetchPage(context, {
          beforeSequence,
          limit: pageSize,
          screenSized: true,
        });
        if (!get().byConversation[conversationId]?.hasMoreNewer) {
          await advanceSyncState(conversationId, page, beforeSequence);
        }
        const records = await readStoredMessages(page.messages.map((message) => message.id));
        const visible = [...records.values()]
          .filter((record) => !record.hiddenLocally)
          .sort((a, b) => compareSequences(b.sequence, a.sequence));
        show(await rowsFromRecords(visible, ownUserId()), page.hasMore, from);
      } catch (error) {
        log('loadOlderHistory failed', { conversationId, error });
        get().updateTimeline(conversationId, () => ({ isLoadingOlder: false }));
      }
    },

    async prefetchOlderHistory(context, { rowsAhead }) {
      const { conversationId } = context;
      const timeline = get().byConversation[conversationId];
      const oldest = oldestDelivered(timeline?.rows ?? []);
      if (!timeline || !oldest || timeline.hasMoreNewer || !timeline.hasMoreOlder) return;
      if (prefetchInFlight.has(conversationId)) return;
      const lookAhead = Math.min(Math.max(Math.trunc(rowsAhead) || 1, 1), PREFETCH_MAX_ROWS);
      const prefetch = async () => {
        const run = await readOlderRun(conversationId, await storedMessageOf(oldest), lookAhead);
        const missing = lookAhead - run.records.length;
        if (missing <= 0) return;
        const limit = clampPage(Math.max(missing, HISTORY_PAGE_SIZE));
        if (run.end === 'hole') await fetchPage(context, { beforeSequence: run.last!.sequence, limit });
        else await fetchOlderHistoryPage(context, limit);
      };
      const job = prefetch()
        .catch((error) => log('prefetchOlderHistory failed', { conversationId, error }))
        .finally(() => prefetchInFlight.delete(conversationId));
      prefetchInFlight.set(conversationId, job);
      await job;
    },

    async loadNewerHistory(context) {
      const { conversationId } = context;
      const timeline = get().byConversation[conversationId];
      const newest = newestDelivered(timeline?.rows ?? []);
      if (!timeline?.hasMoreNewer || timeline.isLoadingNewer || !newest?.messageId) return;
      get().updateTimeline(conversationId, () => ({ isLoadingNewer: true }));
      try {
        if ((await showStoredNewer(conversationId, false)) > 0) return;
        await fetchPage(context, { aroundMessageId: newest.messageId, limit: HISTORY_PAGE_SIZE });
        if ((await showStoredNewer(conversationId, true)) > 0) return;
        get().updateTimeline(conversationId, () => ({ hasMoreNewer: false, pendingNewerCount: 0 }));
        await get().showStoredTail(conversationId);
      } catch (error) {
        log('loadNewerHistory failed', { conversationId, error });
      } finally {
        get().updateTimeline(conversationId, () => ({ isLoadingNewer: false }));
      }
    },

    async returnToLiveTail({ conversationId }) {
      if (!get().byConversation[conversationId]?.hasMoreNewer) return;
      overtakeOpening(conversationId);
      await readAndPaint(
        get,
        conversationId,
        () => buildRowsFromLocal(conversationId, HISTORY_PAGE_SIZE, ownUserId()),
        (rows) =>
          get().updateTimeline(conversationId, () => ({
            rows,
            hasMoreOlder: true,
            hasMoreNewer: false,
            pendingNewerCount: 0,
            isLoadingNewer: false,
            unreadAnchorSequence: null,
            unreadAnchorPending: false,
          })),
      );
    },

    async jumpToMessage(context, messageId, beforeRender) {
      const { conversationId } = context;
      const cached = await showWindowAround(conversationId, messageId, false, beforeRender);
      if (cached !== null) {
        log('jumpToMessage: served from cache', { conversationId });
        return cached;
      }
      try {
        const { messages } = await fetchPage(context, {
          aroundMessageId: messageId,
          limit: HISTORY_PAGE_SIZE,
        });
        if (messages.length === 0) return null;
        return await showWindowAround(conversationId, messageId, true, beforeRender);
      } catch (error) {
        log('jumpToMessage failed', { conversationId, error });
        return null;
      }
    },

    async resyncActiveConversation(context) {
      const { conversationId } = context;
      const timeline = get().byConversation[conversationId];
      if (!timeline || timeline.isLoadingInitial) return;
      const newest = newestDelivered(timeline.rows);
      const aroundMessageId = newest?.messageId ?? undefined;
      try {
        const page = await fetchPage(context, { aroundMessageId, limit: HISTORY_PAGE_SIZE }).catch(
          (error) => {
            // Cleared on another device: the server no longer knows the message.
            if (!(error instanceof ApiError && error.status === 404)) throw error;
            return fetchPage(context, { limit: HISTORY_PAGE_SIZE });
          },
        );
        let reached = highestSequence(page.messages.map((message) => message.sequence));
        if (!reached) return;
        const newer = page.messages.filter(
          (message) => newest && compareSequences(message.sequence, newest.sequence) > 0,
        );
        if (newer.length >= HISTORY_PAGE_SIZE / 2 - 1) {
          // The page is full of new messages, so there may be more above it.
          const top = await fetchPage(context, { limit: HISTORY_PAGE_SIZE });
          const sequences = top.messages.map((message) => message.sequence);
          const lowest = lowestSequence(sequences);
          if (lowest) await get().fillHistoryGap(context, lowest, reached);
          reached = highestSequence([reached, ...sequences])!;
        }
        await get().showStoredTail(conversationId);
        void get().syncMessageChanges(conversationId);
        const { activeConversationAtBottom, byConversation } = get();
        const isSeen = activeConversationAtBottom && !byConversation[conversationId]?.hasMoreNewer;
        if (isSeen && isChatInView(get(), conversationId)) {
          markConversationReadLocalFirst(conversationId, reached);
        }
      } catch (error) {
        log('resyncActiveConversation failed', { conversationId, error });
      }
    },

    async searchConversationHistory(context, text, report, cancelToken) {
      const query = text.trim().toLowerCase();
      if (!query) {
        report([], false);
        return;
      }
      const { conversationId } = context;
      const userId = ownUserId();
      const local = await listMessagesDesc(conversationId, { limit: -1 });
      const ids = local.map((record) => record.messageId);
      let views = await readViews(ids);
      if (cancelToken.cancelled) return;
      let matches = findSearchMatches(local, views, query, userId);
      report(matches, true);

      const isUnread = (messageId: string) => (views.get(messageId)?.decodeStatus ?? 'pending') === 'pending';
      const unread = local.filter((record) => !record.deletedAt && isUnread(record.messageId));
      if (unread.length > 0) {
        await ensureDecodedViews(unread, context.conversationType, userId);
        if (cancelToken.cancelled) return;
        views = await readViews(ids);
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
          await readViews(fresh.map(({ messageId }) => messageId)),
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
    },
  };
};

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
