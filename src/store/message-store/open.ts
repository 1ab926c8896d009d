import { ackMessage, getMessages } from '@/api/messages-api';
import { createDevLogger } from '@/core/dev-logger';
import { forThisAccount, isDecoyMode, ownUserId } from '@/core/this-account';
import {
  beginChatOpenSnapshot,
  getChatOpenSnapshot,
  putChatOpenSnapshot,
} from '@/messaging/chat-open-snapshots';
import type { MessagePage } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { getDecoyRows, isDecoyConversationId } from '@/session/decoy-data';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import { getSyncState, upsertSyncState } from '@/storage/messages';
import { compareSequences, highestSequence, lowestSequence } from './chain';
import { HISTORY_PAGE_SIZE, PRELOAD_FRESH_MS, UNREAD_ANCHOR_MAX, UNREAD_ANCHOR_WAIT_MS } from './constants';
import { toCryptoConversationType } from './decode';
import {
  findOldestFromOthers,
  findUnreadAnchorInCache,
  type LocalOpenState,
  readLocalOpenState,
  readUnreadWindow,
  wantedUnread,
} from './open-state';
import { markConversationReadLocalFirst } from './read';
import { FRESH_TIMELINE } from './rows';
import { openGeneration, preloadMarks, reanchoredOpen } from './shared-state';
import { currentSnapshotKey } from './snapshot-refresh';
import { storeEnvelopes } from './stored-messages';
import { mergeSyncState } from './sync-state';
import { readAndPaint } from './timelines';
import type { GetStore, OpenActions, Slice, TimelinePaint } from './types';
import { joinTail } from './window';

const log = createDevLogger('message-store');

function isFreshPreload(get: GetStore, conversationId: string, wanted: number): boolean {
  const mark = preloadMarks.get(conversationId);
  return (
    mark !== undefined &&
    mark.wantUnread === wanted &&
    Date.now() - mark.at < PRELOAD_FRESH_MS &&
    (get().byConversation[conversationId]?.rows.length ?? 0) > 0
  );
}

/** Whether the rows a chat holds were prepared just now for an open with this unread count. */
export const hasFreshPreload = (get: GetStore, conversationId: string, unreadCount: number) =>
  isFreshPreload(get, conversationId, wantedUnread(unreadCount));

let lastGeneration = 0;

/** One opening of a chat, from its first paint to the server's answer. */
interface Opening {
  conversationId: string;
  /** How many unread messages the chat is to open at. */
  wanted: number;
  localOnly: boolean;
  /** The rows it shows were read from the device just now. */
  isPreloaded: boolean;
  isLatest(): boolean;
  /** A later open, or a jump, may have decided since what the chat shows. */
  mayPaint(): boolean;
}

export const createOpenSlice: Slice<OpenActions> = (_set, get) => {
  function applyPaint(conversationId: string, paint: TimelinePaint): void {
    get().updateTimeline(
      conversationId,
      () => ({ ...paint, pendingNewerCount: 0, isLoadingInitial: false }),
      { create: true },
    );
  }

  /** The chat's newest page, and all that hangs on it. */
  async function fetchNewestPage(context: ConversationContext): Promise<MessagePage> {
    const { conversationId } = context;
    const page = await forThisAccount(getMessages(conversationId, { limit: HISTORY_PAGE_SIZE }));
    await storeEnvelopes(page.messages, context.conversationType);
    const sequences = page.messages.map((message) => message.sequence);
    const previous = await getSyncState(conversationId);
    await upsertSyncState(mergeSyncState(conversationId, previous, page));
    const lowest = lowestSequence(sequences);
    const highest = highestSequence(sequences);
    if (!lowest || !highest) return page;
    if (previous?.newestSequence && compareSequences(lowest, previous.newestSequence) > 0) {
      void get().fillHistoryGap(context, lowest, previous.newestSequence);
    }
    // The sender learns of the delivery with the next message, should this one get lost.
    ackMessage(conversationId, { sequence: highest, state: 'DELIVERED' }).catch(() => {});
    if (context.conversationType === 'system' && get().activeConversationId === conversationId) {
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
    const find = () => findUnreadAnchorInCache(get, conversationId, wanted, userId, false);
    let anchor = await find();
    let page = newestPage;
    for (let left = Math.ceil(UNREAD_ANCHOR_MAX / HISTORY_PAGE_SIZE); left > 0; left--) {
      if (anchor || !page.hasMore || get().activeConversationId !== conversationId) break;
      page = await forThisAccount(
        getMessages(conversationId, {
          beforeSequence: page.nextCursor ?? undefined,
          limit: HISTORY_PAGE_SIZE,
        }),
      );
      if (page.messages.length === 0) break;
      onPage();
      await storeEnvelopes(page.messages, context.conversationType);
      anchor = await find();
    }
    return anchor ?? findOldestFromOthers(conversationId, userId);
  }

  function beginOpening(conversationId: string, wanted: number, localOnly: boolean): Opening {
    const generation = ++lastGeneration;
    openGeneration.set(conversationId, generation);
    const isPreloaded = !localOnly && isFreshPreload(get, conversationId, wanted);
    preloadMarks.delete(conversationId);
    get().updateTimeline(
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
    const isLatest = () => openGeneration.get(conversationId) === generation;
    return {
      conversationId,
      wanted,
      localOnly,
      isPreloaded,
      isLatest,
      mayPaint: () => isLatest() && reanchoredOpen.get(conversationId) !== generation,
    };
  }

  /** A chat shown before keeps the history it has loaded: the reader may have left it far up. */
  function paintLocal({ conversationId, wanted, localOnly }: Opening, paint: TimelinePaint): void {
    if (localOnly) preloadMarks.set(conversationId, { wantUnread: wanted, at: Date.now() });
    const timeline = get().byConversation[conversationId];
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

  /** First what was kept ready for this open, then what is stored now. Null when the device could not be read. */
  async function showFromDevice(opening: Opening): Promise<LocalOpenState | null> {
    const { conversationId, wanted, isPreloaded, mayPaint } = opening;
    const snapshotKey = currentSnapshotKey(conversationId, wanted);
    const snapshot = snapshotKey && !isPreloaded ? getChatOpenSnapshot(conversationId, snapshotKey) : null;
    if (snapshot) paintLocal(opening, snapshot);
    try {
      let token = beginChatOpenSnapshot(conversationId);
      const local = await readAndPaint(
        get,
        conversationId,
        () => {
          token = beginChatOpenSnapshot(conversationId);
          return readLocalOpenState(get, conversationId, wanted, ownUserId());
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
        get().updateTimeline(conversationId, () => ({
          rows: snapshot?.rows ?? [],
          isLoadingInitial: false,
        }));
      }
      return null;
    }
  }

  async function paintUnreadWindow({ conversationId, mayPaint }: Opening, anchor: string): Promise<boolean> {
    const paint = await readUnreadWindow(conversationId, anchor, ownUserId());
    // Once the chat's end is shown instead, the reader stays there.
    if (!paint || !mayPaint() || !get().byConversation[conversationId]?.unreadAnchorPending) return false;
    applyPaint(conversationId, paint);
    return true;
  }

  async function showFromServer(
    opening: Opening,
    context: ConversationContext,
    local: LocalOpenState | null,
  ): Promise<void> {
    const { conversationId, wanted, isLatest } = opening;
    const stopWaitingForAnchor = () =>
      get().updateTimeline(conversationId, () => ({ unreadAnchorPending: false }));
    await ensureActiveKeyState(
      conversationId,
      toCryptoConversationType(context.conversationType),
      context.groupStateVersion ?? null,
    ).catch((error) => {
      stopWaitingForAnchor();
      throw error;
    });
    if (context.conversationType !== 'system') void get().loadReadCursors(conversationId);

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
      if (isStillLatest && get().activeConversationId === conversationId) {
        await get().showStoredTail(conversationId);
      }
      if (isStillLatest && !onUnreadWindow) {
        get().updateTimeline(conversationId, (timeline) => ({
          unreadAnchorPending: false,
          isLoadingInitial: false,
          hasMoreOlder: timeline.hasMoreOlder && page.hasMore,
        }));
      }
      if (get().activeConversationId === conversationId) void get().syncMessageChanges(conversationId);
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

  return {
    async preloadConversation(conversationId, unreadCount) {
      if (isDecoyConversationId(conversationId)) return;
      await get().openConversation({ conversationId }, { unreadCount, localOnly: true });
    },

    async openConversation(opened, { unreadCount = 0, localOnly = false } = {}) {
      const { conversationId } = opened;
      if (isDecoyConversationId(conversationId)) {
        get().updateTimeline(
          conversationId,
          () => ({
            ...FRESH_TIMELINE,
            rows: getDecoyRows(conversationId),
            isLoadingInitial: false,
            hasMoreOlder: false,
          }),
          { create: true },
        );
        return;
      }
      if (isDecoyMode()) return;

      const opening = beginOpening(conversationId, wantedUnread(unreadCount), localOnly);
      const local = await showFromDevice(opening);
      if (localOnly) return;
      const context: ConversationContext = {
        conversationType: 'direct',
        groupStateVersion: null,
        peerUserId: null,
        ...opened,
      };
      await showFromServer(opening, context, local);
    },
  };
};
