/** Loads a chat's history as the reader goes up, down, or to a single message. */
import { getMessage } from '@/api/messages-api';
import { perAccountAndMode } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import { isDeviceFullError } from '@/storage/db-errors';
import { ensureActiveKeyState, getActiveKeyVersion } from '@/storage/group-key-state';
import {
  countNewerMessages,
  getMessageById,
  getReactionsForMessages,
  messageRecordFromEnvelope,
  readStoredMessages,
  readTimelineMessages,
  type TimelineMessage,
} from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { loadPage } from '../arriving/pages-in-flight';
import { mergeEnvelopes } from '../arriving/stored-messages';
import { HISTORY_PAGE_SIZE } from '../constants';
import { decodeAndCacheMessage } from '../decode';
import { preserveScrollPosition } from '../opening/openings';
import { messageState } from '../state';
import { bySequenceDescending } from '../timeline/chain';
import { newestDelivered, oldestDelivered, toRowFromMessage } from '../timeline/rows';
import { resetToTail, showStoredTail } from '../timeline/stored-tail';
import { readAndPaint, rowsOf, timelineOf, updateTimeline } from '../timeline/timelines';
import { buildWindowFromLocal, readNewerRun, readOlderRun, toRow } from '../timeline/window';
import { reloadNewestPage } from './catch-up';
import { isPaused, pauseAfterFailure } from './history-backoff';
import { advanceSyncState, clampPageSize, fetchOlderHistoryPage, fetchPage, fetchPageAround } from './pages';
import { readHistoryEnd } from './sync-state';

const log = createDevLogger('message-store');

const PREFETCH_MAX_ROWS = 300;

async function readStoredMessage(row: MessageRow | undefined) {
  if (!row?.messageId) return null;
  return (await readStoredMessages([row.messageId])).get(row.messageId) ?? null;
}

const toRows = (messages: TimelineMessage[]) => messages.map((message) => toRow(message, ownUserId()));

/** Returns the rows that are not displayed yet, so that no message appears twice. */
function excludeDisplayed(rows: MessageRow[], displayedRows: MessageRow[]): MessageRow[] {
  const displayedIds = new Set(displayedRows.map((row) => row.messageId));
  return rows.filter((row) => !displayedIds.has(row.messageId));
}

/** For automatic retries: does nothing once the user has left the chat. */
const whileOpen =
  (context: ConversationContext, load: (context: ConversationContext) => Promise<void>) => () => {
    if (messageState.getState().activeConversationId === context.conversationId) void load(context);
  };

// Older messages

const getPrefetches = perAccountAndMode(() => new Map<string, Promise<void>>());

export async function loadOlderHistory(
  context: ConversationContext,
  { limit = HISTORY_PAGE_SIZE }: { limit?: number } = {},
): Promise<void> {
  const { conversationId } = context;
  const timeline = timelineOf(conversationId);
  if (!timeline || timeline.isLoadingOlder || !timeline.hasMoreOlder) return;
  const fromSequence = oldestDelivered(timeline.rows)?.sequence;
  if (isPaused('older', conversationId, fromSequence)) return;
  updateTimeline(conversationId, () => ({ isLoadingOlder: true }));
  try {
    await getPrefetches().get(conversationId);
    await showOlder(context, oldestDelivered(rowsOf(conversationId)), clampPageSize(limit));
  } catch (error) {
    log('loadOlderHistory failed', { conversationId, error });
    pauseAfterFailure('older', conversationId, fromSequence, whileOpen(context, loadOlderHistory));
    updateTimeline(conversationId, () => ({ isLoadingOlder: false }));
  }
}

/** Shows what comes before a row: from the device as far as possible, then from the server. */
async function showOlder(
  context: ConversationContext,
  oldest: (MessageRow & { sequence: string }) | undefined,
  limit: number,
): Promise<void> {
  const { conversationId } = context;
  const addRows = (messages: TimelineMessage[], { hasMoreOlder }: { hasMoreOlder: boolean }) =>
    updateTimeline(conversationId, ({ rows }) => {
      // A jump or a return to the end may have replaced the rows in the meantime.
      const isUnchanged = oldestDelivered(rowsOf(conversationId))?.sequence === oldest?.sequence;
      if (!isUnchanged) return { isLoadingOlder: false };
      return {
        rows: [...rows, ...excludeDisplayed(toRows(messages), rows)],
        isLoadingOlder: false,
        hasMoreOlder,
      };
    });
  const readStored = async () => {
    const stored = await readStoredMessage(oldest);
    return !oldest || stored ? readOlderRun(conversationId, stored, limit) : null;
  };
  const run = await readAndPaint(conversationId, readStored, (storedRun) => {
    if (storedRun?.messages.length) addRows(storedRun.messages, { hasMoreOlder: true });
  });
  if (run?.messages.length) return;
  if (run?.end !== 'gap' && !(await readHistoryEnd(conversationId)).hasMore)
    return addRows([], { hasMoreOlder: false });
  const beforeSequence = run?.last?.sequence ?? oldest?.sequence;
  const page = await fetchPage(context, { beforeSequence, limit, screenSized: true });
  if (!timelineOf(conversationId)?.hasMoreNewer) await advanceSyncState(conversationId, page, beforeSequence);
  const readFetched = () => readTimelineMessages(page.messages.map((message) => message.id));
  await readAndPaint(conversationId, readFetched, (fetched) =>
    addRows(fetched.filter((message) => !message.hiddenLocally).sort(bySequenceDescending), {
      hasMoreOlder: page.hasMore === true,
    }),
  );
}

/** Loads history to the device before the reader scrolls there. */
export async function prefetchOlderHistory(
  context: ConversationContext,
  { rowsAhead }: { rowsAhead: number },
): Promise<void> {
  const { conversationId } = context;
  const timeline = timelineOf(conversationId);
  const oldest = oldestDelivered(timeline?.rows ?? []);
  if (!timeline || !oldest || timeline.hasMoreNewer || !timeline.hasMoreOlder) return;
  const prefetches = getPrefetches();
  if (prefetches.has(conversationId)) return;
  if ((['older', 'ahead'] as const).some((request) => isPaused(request, conversationId, oldest.sequence)))
    return;
  const rowCount = Math.min(Math.max(Math.trunc(rowsAhead) || 1, 1), PREFETCH_MAX_ROWS);
  const prefetch = async () => {
    const run = await readOlderRun(conversationId, await readStoredMessage(oldest), rowCount);
    const missingCount = rowCount - run.messages.length;
    if (missingCount <= 0) return;
    const limit = clampPageSize(Math.max(missingCount, HISTORY_PAGE_SIZE));
    if (run.end === 'gap') await fetchPage(context, { beforeSequence: run.last!.sequence, limit });
    else await fetchOlderHistoryPage(context, limit);
  };
  const job = prefetch()
    .catch((error) => {
      log('prefetchOlderHistory failed', { conversationId, error });
      pauseAfterFailure('ahead', conversationId, oldest.sequence, () => {}); // the next page requests it
    })
    .finally(() => prefetches.delete(conversationId));
  prefetches.set(conversationId, job);
  await job;
}

// Newer messages

/** Returns false if a jump or a return to the end has replaced the rows since `newest` was the last one. */
const isStillNewest = (newest: Pick<MessageRow, 'messageId'>, rows: MessageRow[]) =>
  newestDelivered(rows)?.messageId === newest.messageId;

/** Shows the stored messages that directly follow the newest row. Returns false if there are none. */
async function showStoredNewer(
  conversationId: string,
  row: MessageRow,
  { acrossGap = false } = {},
): Promise<boolean> {
  const read = async () => {
    const newest = await readStoredMessage(row);
    if (!newest) return null;
    let run = await readNewerRun(conversationId, newest, HISTORY_PAGE_SIZE);
    if (run.messages.length === 0 && run.end === 'gap' && acrossGap) {
      // The server has just sent this part, so nothing is missing, even if the sequence numbers have a gap.
      run = await readNewerRun(conversationId, newest, HISTORY_PAGE_SIZE, { acrossGap });
    }
    const last = run.messages.at(-1);
    if (!last) return null;
    const reachedEnd = (await countNewerMessages(conversationId, last.sequence)) === 0;
    return { rows: toRows(run.messages).reverse(), reachedEnd };
  };
  const found = await readAndPaint(conversationId, read, (newer) => {
    if (!newer) return;
    updateTimeline(conversationId, (timeline) =>
      isStillNewest(row, timeline.rows)
        ? {
            rows: [...excludeDisplayed(newer.rows, timeline.rows), ...timeline.rows],
            hasMoreNewer: !newer.reachedEnd,
            pendingNewerCount: newer.reachedEnd ? 0 : timeline.pendingNewerCount,
          }
        : null,
    );
  });
  // The end of the chat also shows unsent messages.
  if (found?.reachedEnd) await showStoredTail(conversationId);
  return found !== null;
}

export async function loadNewerHistory(context: ConversationContext): Promise<void> {
  const { conversationId } = context;
  const timeline = timelineOf(conversationId);
  const newest = newestDelivered(timeline?.rows ?? []);
  if (!timeline?.hasMoreNewer || timeline.isLoadingNewer || !newest?.messageId) return;
  if (isPaused('newer', conversationId, newest.sequence)) return;
  updateTimeline(conversationId, () => ({ isLoadingNewer: true }));
  try {
    if (await showStoredNewer(conversationId, newest)) return;
    if (!(await fetchPageAround(context, newest.messageId))) return await reloadNewestPage(context);
    if (await showStoredNewer(conversationId, newest, { acrossGap: true })) return;
    updateTimeline(conversationId, ({ rows }) =>
      isStillNewest(newest, rows) ? { hasMoreNewer: false, pendingNewerCount: 0 } : null,
    );
    await showStoredTail(conversationId);
  } catch (error) {
    // A full device keeps newer messages in memory only, and they are displayed only at the end of the chat.
    if (isDeviceFullError(error)) return await resetToTail(conversationId);
    log('loadNewerHistory failed', { conversationId, error });
    pauseAfterFailure('newer', conversationId, newest.sequence, whileOpen(context, loadNewerHistory));
  } finally {
    updateTimeline(conversationId, () => ({ isLoadingNewer: false }));
  }
}

// Jumps to a single message

/** Returns the target's index in the new rows, or null if it cannot be shown. */
export async function jumpToMessage(
  context: ConversationContext,
  messageId: string,
  beforeRender?: (() => void) | null,
): Promise<number | null> {
  const { conversationId } = context;
  const storedIndex = await showWindowAround(conversationId, messageId, { beforeRender });
  if (storedIndex !== null) {
    log('jumpToMessage: served from cache', { conversationId });
    return storedIndex;
  }
  try {
    const page = await fetchPage(context, { aroundMessageId: messageId, limit: HISTORY_PAGE_SIZE });
    if (page.messages.length === 0) return null;
    return await showWindowAround(conversationId, messageId, { acceptsGaps: true, beforeRender });
  } catch (error) {
    log('jumpToMessage failed', { conversationId, error });
    return null;
  }
}

async function showWindowAround(
  conversationId: string,
  messageId: string,
  { acceptsGaps = false, beforeRender }: { acceptsGaps?: boolean; beforeRender?: (() => void) | null },
): Promise<number | null> {
  const target = await getMessageById(messageId);
  if (!target || target.conversationId !== conversationId || target.deletedAt) return null;
  const read = async () => {
    const window = await buildWindowFromLocal(conversationId, target.sequence, ownUserId());
    if (!window || (window.gapped && !acceptsGaps)) return null;
    const index = window.rows.findIndex((row) => row.messageId === messageId);
    return index === -1 ? null : { ...window, index };
  };
  const found = await readAndPaint(conversationId, read, (window) => {
    if (!window) return;
    beforeRender?.();
    preserveScrollPosition(conversationId);
    updateTimeline(conversationId, () => ({
      rows: window.rows,
      hasMoreOlder: true,
      hasMoreNewer: window.hasMoreNewer,
      pendingNewerCount: 0,
      isLoadingInitial: false,
      unreadAnchorSequence: null,
      unreadAnchorPending: false,
    }));
  });
  return found?.index ?? null;
}

/** Returns the row of a single message outside any window, preferably from the server. */
export async function loadStandaloneMessageRow(
  conversationId: string,
  messageId: string,
  userId: string | null,
): Promise<MessageRow | null> {
  const envelope = await loadPage(conversationId, async () => {
    const message = await getMessage(conversationId, messageId).catch(() => null);
    // The row can be shown without being stored.
    if (message) await mergeEnvelopes([message]).catch((error) => log('message not stored', { error }));
    return message;
  });
  const record = envelope
    ? messageRecordFromEnvelope(envelope)
    : await getMessageById(messageId).catch(() => null);
  if (!record) return null;
  const reactions = envelope
    ? (envelope.reactions ?? [])
    : ((await getReactionsForMessages([messageId]).catch(() => null))?.get(messageId) ?? []);
  // Only a newer version counts: an old message refers to one that the chat no longer uses.
  const keyVersion = record.groupStateVersionSnapshot ?? 0;
  if (keyVersion > (await getActiveKeyVersion(conversationId))) {
    await ensureActiveKeyState(conversationId, 'group', keyVersion);
  }
  const view = record.deletedAt ? null : await decodeAndCacheMessage(record, 'group');
  return toRowFromMessage(record, view, userId, reactions);
}
