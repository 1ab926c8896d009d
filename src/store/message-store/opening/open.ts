import type { MessagesQuery } from '@/api/messages-api';
import { isDecoyMode, ownUserId, rejectIfAccountChanged } from '@/core/current-account';
import { contextOfDetail } from '@/messaging/chat-context';
import {
  beginChatOpenSnapshot,
  getChatOpenSnapshot,
  putChatOpenSnapshot,
} from '@/messaging/chat-open-snapshots';
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { isRetriableRequestFailure } from '@/session/api-client';
import { isDeviceFullError } from '@/storage/db-errors';
import { listAllUnsentPendingOutgoing, readChainDesc, type UnreadState } from '@/storage/messages';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createDevLogger } from '@/tools/dev-logger';
import { syncMessageChanges } from '../arriving/change-feed';
import { refreshIfOutdated } from '../arriving/other-tabs';
import { HISTORY_PAGE_MAX, HISTORY_PAGE_SIZE } from '../constants';
import { updateKeyState } from '../decode';
import { pauseAfterFailure } from '../history/history-backoff';
import { advanceSyncState, fetchPage, fillHistoryGap } from '../history/pages';
import { reportDelivery } from '../reading/acknowledgement';
import { applyServerReadMark, ownReadMark } from '../reading/own-read-marks';
import { findFirstUnread, loadReadCursors } from '../reading/read';
import { messageState } from '../state';
import { compareSequences, highestSequence, lowestSequence } from '../timeline/chain';
import { EMPTY_TIMELINE, oldestDelivered } from '../timeline/rows';
import { showStoredTail } from '../timeline/stored-tail';
import { readAndPaint, rowsOf, timelineOf, updateTimeline } from '../timeline/timelines';
import { mergeTail } from '../timeline/window';
import type { TimelinePaint } from '../types';
import {
  endSearchForUnread,
  findUnread,
  gapBeforeUnread,
  readFallbackOpenState,
  readLocalOpenState,
} from './open-state';
import { startOpening } from './openings';
import { currentSnapshotKey } from './snapshot-refresh';

const log = createDevLogger('message-store');

/** How long to wait for the server's unread messages before showing those on the device. */
const UNREAD_ANCHOR_WAIT_MS = 3000;

/** The most requests that an opening chat makes for its first unread message. */
const MAX_UNREAD_PAGES = 5;

/** A preload knows only the chat's id. */
export type OpenContext = Pick<ConversationContext, 'conversationId'> & Partial<ConversationContext>;

export interface OpenOptions {
  /** Paints from the device without contacting the server. */
  localOnly?: boolean;
  /**
   * Opens the end of the chat, not the first unread message: for jumping to a message, or after writing one.
   */
  atEnd?: boolean;
}

/** One opening of a chat, from its first paint to the server's response. */
interface Opening extends ReturnType<typeof startOpening>, Required<OpenOptions> {
  conversationId: string;
}

const isActive = (conversationId: string) => messageState.getState().activeConversationId === conversationId;

/** Prepares a chat that is about to be opened, so that it renders immediately. */
export async function preloadConversation(conversationId: string): Promise<void> {
  await openConversation({ conversationId }, { localOnly: true });
}

/**
 * Loads the timelines of chats with unsent messages. The chat list checks their newest row to show that a
 * message is being sent.
 */
export async function preloadChatsWithUnsent(): Promise<void> {
  const unsent = await rejectIfAccountChanged(listAllUnsentPendingOutgoing());
  // One at a time: a chat that is opened meanwhile waits for one of them at most.
  for (const conversationId of new Set(unsent.map((message) => message.conversationId))) {
    if (timelineOf(conversationId)) continue;
    await rejectIfAccountChanged(openConversation({ conversationId }, { localOnly: true, atEnd: true }));
  }
}

export async function openConversation(
  openContext: OpenContext,
  { localOnly = false, atEnd = false }: OpenOptions = {},
): Promise<void> {
  const { conversationId } = openContext;
  const opening = startOpeningChat(conversationId, { localOnly, atEnd });
  await showFromDevice(opening);
  refreshIfOutdated(conversationId);
  if (localOnly) return fetchUnreadIfActive(opening);
  await showFromServer(opening, {
    ...contextOfDetail({ id: conversationId, type: 'direct' }),
    ...openContext,
  });
}

/**
 * A preload can reset the timeline of a chat that is already active, as when it was opened from its own
 * notification. Nothing else then requests where the unread messages start.
 */
function fetchUnreadIfActive(opening: Opening): void {
  const { activeConversationMeta: context } = messageState.getState();
  const isActiveChat = context?.conversationId === opening.conversationId && opening.isLatest();
  if (isActiveChat && isAnchorUnknown(opening.conversationId)) void showFromServer(opening, context);
}

/**
 * Returns whether a chat has rows that include the start of its unread messages, so that it can be rendered
 * immediately.
 */
export function hasFreshPreload(conversationId: string): boolean {
  const timeline = timelineOf(conversationId);
  if (!timeline || timeline.isLoadingInitial || timeline.rows.length === 0) return false;
  const { conversations } = useConversationListStore.getState();
  const unreadCount = conversations.find((chat) => chat.conversationId === conversationId)?.unreadCount;
  // Until the user's read mark is known, every message looks unread.
  if (unreadCount === 0 && ownReadMark(conversationId) === null) return true;
  const firstUnread = findFirstUnread(conversationId, timeline.rows);
  if (!firstUnread && unreadCount) return false;
  // The chat may have been read on another device since it was left.
  return (firstUnread?.sequence ?? null) === timeline.unreadAnchorSequence;
}

/** Counts the openings of all chats. */
let openingCount = 0;

function startOpeningChat(conversationId: string, options: Required<OpenOptions>): Opening {
  const isReady = hasFreshPreload(conversationId);
  updateTimeline(
    conversationId,
    ({ rows, unreadAnchorSequence }) => {
      if (!isReady && !options.atEnd) return { ...EMPTY_TIMELINE, opening: ++openingCount };
      return {
        isLoadingInitial: rows.length === 0,
        isLoadingOlder: false,
        isLoadingNewer: false,
        unreadAnchorSequence: options.atEnd ? null : unreadAnchorSequence,
        unreadAnchorPending: false,
      };
    },
    { create: true },
  );
  return { ...startOpening(conversationId), conversationId, ...options };
}

// From the device

/** Shows the cached snapshot first, then the messages as they are stored now. */
async function showFromDevice(opening: Opening): Promise<void> {
  const { conversationId, atEnd, canPaint } = opening;
  const snapshotKey = atEnd || rowsOf(conversationId).length > 0 ? null : currentSnapshotKey(conversationId);
  const snapshot = snapshotKey ? getChatOpenSnapshot(conversationId, snapshotKey) : null;
  if (snapshot) paintLocal(opening, snapshot);
  try {
    const read = async () => {
      const token = beginChatOpenSnapshot(conversationId);
      return { token, paint: await readLocalOpenState(conversationId, ownUserId(), atEnd) };
    };
    const { token, paint } = await readAndPaint(conversationId, read, (stored) => {
      if (canPaint()) paintLocal(opening, stored.paint);
    });
    if (snapshotKey) void putChatOpenSnapshot(conversationId, snapshotKey, paint, token);
  } catch (error) {
    log('local-first paint failed — opening from the server instead', { conversationId, error });
    if (canPaint()) {
      updateTimeline(conversationId, () => ({ rows: snapshot?.rows ?? [], isLoadingInitial: false }));
    }
  }
}

/**
 * Paints a chat from the device. A chat shown before keeps the history it has loaded: the reader may have
 * left it far up.
 */
function paintLocal({ conversationId }: Opening, paint: TimelinePaint): void {
  const timeline = timelineOf(conversationId);
  const hasRows = timeline !== undefined && timeline.rows.length > 0;
  if (hasRows && paint.unreadAnchorSequence !== null) {
    if (timeline.unreadAnchorSequence === paint.unreadAnchorSequence) return;
  } else if (hasRows && !paint.unreadAnchorPending) {
    if (timeline.hasMoreNewer) return;
    const rows = mergeTail(timeline.rows, paint.rows);
    if (rows) {
      applyPaint(conversationId, { ...paint, rows, hasMoreOlder: timeline.hasMoreOlder });
      return;
    }
  }
  applyPaint(conversationId, paint);
}

function applyPaint(conversationId: string, paint: TimelinePaint): void {
  updateTimeline(
    conversationId,
    () => ({ isAnchorEstimated: false, ...paint, pendingNewerCount: 0, isLoadingInitial: false }),
    {
      create: true,
    },
  );
}

// From the server

/**
 * Returns whether it is still unknown where the unread messages start. The chat may show a guessed position
 * in the meantime.
 */
function isAnchorUnknown(conversationId: string): boolean {
  const timeline = timelineOf(conversationId);
  return timeline?.unreadAnchorPending === true || timeline?.isAnchorEstimated === true;
}

/** Returns whether a retry can help, which it cannot on a full device or for a decoy chat. */
const canRetry = (error: unknown) =>
  isRetriableRequestFailure(error) && !isDeviceFullError(error) && !isDecoyMode();

async function showFromServer(opening: Opening, context: ConversationContext): Promise<void> {
  const { conversationId, isLatest } = opening;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const restartTimer = () => {
    clearTimeout(timer);
    timer = setTimeout(() => void showFallback(opening), UNREAD_ANCHOR_WAIT_MS);
  };
  try {
    restartTimer();
    const type = context.conversationType;
    const cursors = type === 'system' ? null : loadReadCursors(conversationId, type === 'direct');
    await updateKeyState(context);
    const page = await fetchNewestPage(context);
    await cursors;
    // Whatever arrives from now on is unread.
    if (page.messages.length === 0) applyServerReadMark(conversationId, '0');
    if (isAnchorUnknown(conversationId)) await fetchUnread(context, page, restartTimer);
    await finishUnreadSearch(opening);
    if (isLatest()) {
      // Also while another screen covers the chat: the messages are there when it closes.
      await showStoredTail(conversationId);
      const lowest = lowestSequence(page.messages.map(({ sequence }) => sequence));
      updateTimeline(conversationId, ({ rows, hasMoreOlder }) => {
        // A chat that opened further down shows only part of this page: there is more above.
        const oldest = oldestDelivered(rows)?.sequence;
        const isPartOfPage = Boolean(lowest && oldest && compareSequences(oldest, lowest) > 0);
        return { isLoadingInitial: false, hasMoreOlder: hasMoreOlder && (page.hasMore || isPartOfPage) };
      });
    }
    if (isActive(conversationId)) void syncMessageChanges(conversationId);
  } catch (error) {
    log('openConversation: background sync failed (local history still shown)', { conversationId, error });
    await finishUnreadSearch(opening);
    const retryRequest = () => {
      if (isLatest() && isActive(conversationId)) void showFromServer(opening, context);
    };
    // The list of an empty chat would otherwise request older messages again immediately.
    const isEmpty = rowsOf(conversationId).length === 0;
    if (isEmpty || canRetry(error))
      pauseAfterFailure(isEmpty ? 'older' : 'newest', conversationId, undefined, retryRequest);
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Ends the wait for the user's read mark, whether the server has sent it or not: what is known now decides,
 * even for a chat opened at its end.
 */
async function finishUnreadSearch(opening: Opening): Promise<void> {
  await findUnread(opening.conversationId, ownUserId(), { isMarkRequested: true });
  await showFallback(opening);
}

/** Shows the first unread message if the device knows it, else the end of the chat. */
async function showFallback({ conversationId, isLatest, canPaint }: Opening): Promise<void> {
  if (!isAnchorUnknown(conversationId)) return;
  await readAndPaint(
    conversationId,
    () => readFallbackOpenState(conversationId, ownUserId()),
    (paint) => {
      if (!isAnchorUnknown(conversationId) || !isLatest()) return;
      // The user has no position to keep yet, and the message they wanted to jump to may have been deleted.
      const showsNothing = timelineOf(conversationId)?.unreadAnchorPending;
      if (!canPaint() && !showsNothing) {
        // The user has moved elsewhere in the chat: only the divider above the unread messages is corrected.
        if (paint && !paint.isAnchorEstimated) {
          const { unreadAnchorSequence, unreadCount } = paint;
          updateTimeline(conversationId, () => ({ unreadAnchorSequence, unreadCount }));
        }
        return;
      }
      const areBothGuesses = paint?.isAnchorEstimated && timelineOf(conversationId)?.isAnchorEstimated;
      if (paint && !areBothGuesses) applyPaint(conversationId, paint);
      else updateTimeline(conversationId, () => ({ unreadAnchorPending: false }));
    },
  );
}

/** Fetches the chat's newest page, starts filling a gap below it, and reports its delivery to the server. */
async function fetchNewestPage(context: ConversationContext): Promise<MessagePage> {
  const { conversationId } = context;
  const page = await fetchPage(context, { limit: HISTORY_PAGE_SIZE });
  const previous = await advanceSyncState(conversationId, page);
  const sequences = page.messages.map((message) => message.sequence);
  const lowest = lowestSequence(sequences);
  const highest = highestSequence(sequences);
  if (!lowest || !highest) return page;
  if (previous?.newestSequence && compareSequences(lowest, previous.newestSequence) > 0) {
    void fillHistoryGap(context, lowest, previous.newestSequence);
  }
  reportDelivery(conversationId, highest);
  return page;
}

/** Fetches what is missing between the last read message and the first unread one. */
async function fetchUnread(
  context: ConversationContext,
  newestPage: MessagePage,
  onPage: () => void,
): Promise<void> {
  const { conversationId } = context;
  let page = newestPage;
  let previousReadUpTo: string | null = null;
  for (let pages = 0; isActive(conversationId); pages++) {
    const unread = await findUnread(conversationId, ownUserId(), { isMarkRequested: true });
    // Another device has only now reported how far the user has read.
    if (unread.readUpTo !== previousReadUpTo) pages = 0;
    previousReadUpTo = unread.readUpTo;
    const query = await findNextUnreadQuery(conversationId, unread, page);
    if (!query) return;
    if (pages === MAX_UNREAD_PAGES) {
      // With `aroundMessageId` the search moves down from the last read message, and the next opening
      // continues it.
      if (!query.aroundMessageId) await endSearchForUnread(conversationId);
      return;
    }
    page = await fetchPage(context, query);
    if (page.messages.length === 0) return;
    onPage();
  }
}

/** Returns the next request in the search for the first unread message, or null if the search is over. */
async function findNextUnreadQuery(
  conversationId: string,
  unread: UnreadState,
  lastPage: MessagePage,
): Promise<MessagesQuery | null> {
  const { readUpTo, listedCount } = unread;
  if (readUpTo === null) {
    // Only their number is known, so they are counted from the end of the chat.
    if (listedCount === 0 || !lastPage.hasMore) return null;
    return { beforeSequence: lastPage.nextCursor ?? undefined, limit: HISTORY_PAGE_MAX };
  }
  const gap = gapBeforeUnread(unread);
  if (!gap) return null;
  const [previous] = await readChainDesc(conversationId, gap, 1);
  // Continuing from a message further up, such as a pinned one, would fetch everything that was read long
  // ago.
  const canContinue =
    previous &&
    (compareSequences(previous.sequence, readUpTo) >= 0 ||
      lastPage.messages.some(({ id }) => id === previous.messageId));
  if (canContinue) return { aroundMessageId: previous.messageId, limit: HISTORY_PAGE_SIZE };
  if (readUpTo === '0') return { beforeSequence: gap, limit: HISTORY_PAGE_MAX };
  return { beforeSequence: String(BigInt(readUpTo) + 1n), limit: HISTORY_PAGE_SIZE };
}
