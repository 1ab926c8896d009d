import { perWorld } from '@/core/account-store';
import { createDevLogger } from '@/core/dev-logger';
import { isDecoyMode, ownUserId } from '@/core/this-account';
import { contextOfDetail } from '@/messaging/chat-context';
import {
  beginChatOpenSnapshot,
  getChatOpenSnapshot,
  putChatOpenSnapshot,
} from '@/messaging/chat-open-snapshots';
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { getDecoyRows, isDecoyConversationId } from '@/session/decoy-data';
import { compareSequences, highestSequence, lowestSequence } from './chain';
import { syncMessageChanges } from './change-feed';
import { HISTORY_PAGE_SIZE, PRELOAD_FRESH_MS, UNREAD_ANCHOR_MAX, UNREAD_ANCHOR_WAIT_MS } from './constants';
import { updateKeyState } from './decode';
import { noteDelivery } from './delivery';
import {
  findOldestFromOthers,
  findUnreadAnchorInCache,
  type LocalOpenState,
  readLocalOpenState,
  readUnreadWindow,
  wantedUnread,
} from './open-state';
import { beginOpening } from './openings';
import { advanceSyncState, fetchPage, fillHistoryGap } from './pages';
import { loadReadCursors, markConversationReadLocalFirst } from './read';
import { FRESH_TIMELINE } from './rows';
import { currentSnapshotKey } from './snapshot-refresh';
import { messageState } from './state';
import { readAndPaint, showStoredTail } from './stored-tail';
import { rowsOf, timelineOf, updateTimeline } from './timelines';
import type { TimelinePaint } from './types';
import { joinTail } from './window';

const log = createDevLogger('message-store');

/** A preload knows only the chat's id. */
export type OpenContext = Pick<ConversationContext, 'conversationId'> & Partial<ConversationContext>;

export interface OpenOptions {
  unreadCount?: number;
  /** Paints from the device and asks the server nothing. */
  localOnly?: boolean;
}

/** One opening of a chat, from its first paint to the server's answer. */
interface Opening extends ReturnType<typeof beginOpening> {
  conversationId: string;
  /** How many unread messages the chat is to open at. */
  wanted: number;
  localOnly: boolean;
  /** The rows it shows were read from the device just now. */
  isPreloaded: boolean;
}

const isActive = (conversationId: string) => messageState.getState().activeConversationId === conversationId;

/** Lets a chat that is about to be opened be drawn at once. */
export async function preloadConversation(conversationId: string, unreadCount: number): Promise<void> {
  if (isDecoyConversationId(conversationId)) return;
  await openConversation({ conversationId }, { unreadCount, localOnly: true });
}

export async function openConversation(
  opened: OpenContext,
  { unreadCount = 0, localOnly = false }: OpenOptions = {},
): Promise<void> {
  const { conversationId } = opened;
  if (isDecoyConversationId(conversationId)) {
    const rows = getDecoyRows(conversationId);
    const whole = { ...FRESH_TIMELINE, rows, isLoadingInitial: false, hasMoreOlder: false };
    updateTimeline(conversationId, () => whole, { create: true });
    return;
  }
  if (isDecoyMode()) return;

  const opening = begin(conversationId, wantedUnread(unreadCount), localOnly);
  const local = await showFromDevice(opening);
  if (localOnly) return;
  const context = { ...contextOfDetail({ id: conversationId, type: 'direct' }), ...opened };
  await showFromServer(opening, context, local);
}

/** When a chat's rows were prepared for an opening, and for how many unread messages. */
const worldPreloads = perWorld(() => new Map<string, { wanted: number; at: number }>());

function isFreshPreload(conversationId: string, wanted: number): boolean {
  const preload = worldPreloads().get(conversationId);
  return (
    preload !== undefined &&
    preload.wanted === wanted &&
    Date.now() - preload.at < PRELOAD_FRESH_MS &&
    rowsOf(conversationId).length > 0
  );
}

/** Whether the rows a chat holds were prepared just now for an open with this unread count. */
export const hasFreshPreload = (conversationId: string, unreadCount: number) =>
  isFreshPreload(conversationId, wantedUnread(unreadCount));

function begin(conversationId: string, wanted: number, localOnly: boolean): Opening {
  const isPreloaded = !localOnly && isFreshPreload(conversationId, wanted);
  worldPreloads().delete(conversationId);
  updateTimeline(
    conversationId,
    (timeline) => {
      if (isPreloaded) return { isLoadingInitial: false, isLoadingOlder: false, isLoadingNewer: false };
      if (wanted > 0) return { ...FRESH_TIMELINE, unreadAnchorPending: true };
      return {
        isLoadingInitial: timeline.rows.length === 0,
        isLoadingOlder: false,
        isLoadingNewer: false,
        unreadAnchorSequence: null,
        unreadAnchorPending: false,
      };
    },
    { create: true },
  );
  return { ...beginOpening(conversationId), conversationId, wanted, localOnly, isPreloaded };
}

// From the device

/** First what was kept ready for this open, then what is stored now. Null when the device could not be read. */
async function showFromDevice(opening: Opening): Promise<LocalOpenState | null> {
  const { conversationId, wanted, isPreloaded, mayPaint } = opening;
  const snapshotKey = currentSnapshotKey(conversationId, wanted);
  const snapshot = snapshotKey && !isPreloaded ? getChatOpenSnapshot(conversationId, snapshotKey) : null;
  if (snapshot) paintLocal(opening, snapshot);
  try {
    let token = beginChatOpenSnapshot(conversationId);
    const local = await readAndPaint(
      conversationId,
      () => {
        token = beginChatOpenSnapshot(conversationId);
        return readLocalOpenState(conversationId, wanted, ownUserId());
      },
      ({ paint }) => {
        if (mayPaint()) paintLocal(opening, paint);
      },
    );
    if (snapshotKey) void putChatOpenSnapshot(conversationId, snapshotKey, local.paint, token);
    return local;
  } catch (error) {
    log('local-first paint failed — opening from the server instead', { conversationId, error });
    if (mayPaint()) {
      updateTimeline(conversationId, () => ({ rows: snapshot?.rows ?? [], isLoadingInitial: false }));
    }
    return null;
  }
}

/** A chat shown before keeps the history it has loaded: the reader may have left it far up. */
function paintLocal({ conversationId, wanted, localOnly }: Opening, paint: TimelinePaint): void {
  if (localOnly) worldPreloads().set(conversationId, { wanted, at: Date.now() });
  const timeline = timelineOf(conversationId);
  const anchor = timeline?.unreadAnchorSequence;
  if (anchor && anchor === paint.unreadAnchorSequence) return;
  const isShown = wanted === 0 && timeline !== undefined && timeline.rows.length > 0;
  if (isShown && timeline.hasMoreNewer) return;
  const joined = isShown ? joinTail(timeline.rows, paint.rows) : null;
  applyPaint(
    conversationId,
    joined ? { ...paint, rows: joined, hasMoreOlder: timeline?.hasMoreOlder ?? true } : paint,
  );
}

function applyPaint(conversationId: string, paint: TimelinePaint): void {
  updateTimeline(conversationId, () => ({ ...paint, pendingNewerCount: 0, isLoadingInitial: false }), {
    create: true,
  });
}

async function paintUnreadWindow({ conversationId, mayPaint }: Opening, anchor: string): Promise<boolean> {
  const paint = await readUnreadWindow(conversationId, anchor, ownUserId());
  // Once the chat's end is shown instead, the reader stays there.
  if (!paint || !mayPaint() || !timelineOf(conversationId)?.unreadAnchorPending) return false;
  applyPaint(conversationId, paint);
  return true;
}

// From the server

async function showFromServer(
  opening: Opening,
  context: ConversationContext,
  local: LocalOpenState | null,
): Promise<void> {
  const { conversationId, wanted, isLatest } = opening;
  const stopWaitingForAnchor = () => updateTimeline(conversationId, () => ({ unreadAnchorPending: false }));
  await updateKeyState(context).catch((error) => {
    stopWaitingForAnchor();
    throw error;
  });
  if (context.conversationType !== 'system') void loadReadCursors(conversationId);

  let onUnreadWindow = local?.openedOnUnread ?? false;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const waitForAnswer = () => {
    clearTimeout(waiting);
    waiting = setTimeout(stopWaitingForAnchor, UNREAD_ANCHOR_WAIT_MS);
  };
  try {
    waitForAnswer();
    const page = await fetchNewestPage(context);
    if (wanted > 0 && !onUnreadWindow) {
      waitForAnswer();
      const anchor = await searchUnreadAnchor(context, page, wanted, waitForAnswer);
      if (anchor) onUnreadWindow = await paintUnreadWindow(opening, anchor);
    }
    const isStillLatest = isLatest();
    if (isStillLatest && isActive(conversationId)) await showStoredTail(conversationId);
    if (isStillLatest && !onUnreadWindow) {
      updateTimeline(conversationId, (timeline) => ({
        unreadAnchorPending: false,
        isLoadingInitial: false,
        hasMoreOlder: timeline.hasMoreOlder && page.hasMore,
      }));
    }
    if (isActive(conversationId)) void syncMessageChanges(conversationId);
  } catch (error) {
    log('openConversation: background sync failed (local history still shown)', { conversationId, error });
    if (!onUnreadWindow && local?.localAnchor) {
      // Without a window the chat stays on what it shows.
      onUnreadWindow = await paintUnreadWindow(opening, local.localAnchor).catch(() => false);
    }
    if (!onUnreadWindow) stopWaitingForAnchor();
  } finally {
    clearTimeout(waiting);
  }
}

/** The chat's newest page, and all that hangs on it. */
async function fetchNewestPage(context: ConversationContext): Promise<MessagePage> {
  const { conversationId, conversationType } = context;
  const page = await fetchPage(context, { limit: HISTORY_PAGE_SIZE });
  const previous = await advanceSyncState(conversationId, page);
  const sequences = page.messages.map((message) => message.sequence);
  const lowest = lowestSequence(sequences);
  const highest = highestSequence(sequences);
  if (!lowest || !highest) return page;
  if (previous?.newestSequence && compareSequences(lowest, previous.newestSequence) > 0) {
    void fillHistoryGap(context, lowest, previous.newestSequence);
  }
  noteDelivery(conversationId, highest);
  if (conversationType === 'system' && isActive(conversationId)) {
    markConversationReadLocalFirst(conversationId, highest);
  }
  return page;
}

/** Looks for the first unread message further and further back on the server. */
async function searchUnreadAnchor(
  context: ConversationContext,
  newestPage: MessagePage,
  wanted: number,
  onPage: () => void,
): Promise<string | null> {
  const { conversationId } = context;
  const userId = ownUserId();
  const find = () => findUnreadAnchorInCache(conversationId, wanted, userId, false);
  let anchor = await find();
  let page = newestPage;
  for (let left = Math.ceil(UNREAD_ANCHOR_MAX / HISTORY_PAGE_SIZE); left > 0; left--) {
    if (anchor || !page.hasMore || !isActive(conversationId)) break;
    const beforeSequence = page.nextCursor ?? undefined;
    page = await fetchPage(context, { beforeSequence, limit: HISTORY_PAGE_SIZE });
    if (page.messages.length === 0) break;
    onPage();
    anchor = await find();
  }
  return anchor ?? findOldestFromOthers(conversationId, userId);
}
