import { clearCallHistory, deleteCallFromHistory, getCallHistory } from '@/api/calls-api';
import { createAccountStore } from '@/core/account-store';
import { isServerTimeKnown, serverNow } from '@/core/clock';
import { isDecoyMode, ownUserId, rejectIfAccountChanged } from '@/core/current-account';
import { toLocalCallRecord } from '@/model/calls';
import type { LocalCallRecord } from '@/model/types/calls';
import { onChannelEvent, onServerEvent } from '@/session/server-events';
import {
  clearLocalCalls,
  countMissedCallsSince,
  listLocalCalls,
  removeLocalCall,
  upsertLocalCalls,
} from '@/storage/calls';
import { listLocalConversationIds } from '@/storage/conversations';
import { getCallsSeenAt, setCallsSeenAt } from '@/storage/ui-state';
import { createDevLogger } from '@/tools/dev-logger';
import { useAuthStore } from './auth-store';
import { onChatsRemoved } from './conversation-list-store';
import { hideCallNotices } from './message-store';
import { hasWithheldSpaces, removeRevealedSpaces } from './revealed-spaces';

const log = createDevLogger('calls-store');

const PAGE_SIZE = 30;

interface CallsState {
  /** Newest first. Empty while the decoy chats are displayed. */
  calls: LocalCallRecord[];
  /** A list has been displayed, even if it was empty. */
  isLoaded: boolean;
  isRefreshing: boolean;
  isLoadingMore: boolean;
  /** Cursor of the server's next older page; null when there is none, or it is unknown. */
  nextCursor: string | null;
  /** Calls missed since the user last viewed the log. */
  missedBadgeCount: number;
  loadLocalFirst(): Promise<void>;
  refresh(): Promise<void>;
  /** Refreshes after a change that a page already in flight cannot include. */
  reload(): Promise<void>;
  loadMore(): Promise<void>;
  /** For calls that ended on this device. */
  recordFinishedCall(call: LocalCallRecord): Promise<void>;
  /** On failure, restores the call and throws, like `clearAll`. */
  remove(callId: string): Promise<void>;
  clearAll(): Promise<void>;
  /** Called when the user views the log. */
  markSeen(): Promise<void>;
  refreshMissedBadge(): Promise<void>;
}

const sortNewestFirst = (calls: LocalCallRecord[]) =>
  [...calls].sort((a, b) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt));

/**
 * Appends the older calls to the newest page, so that a user who has scrolled down keeps their position,
 * unless calls may be missing in between. Only calls that the server returned in this run, `loadedIds`, rule
 * that out: the device does not learn of every call on its own.
 */
function keepOlderCalls(
  newest: LocalCallRecord[],
  nextCursor: string | null,
  current: CallsState,
  loadedIds: ReadonlySet<string>,
) {
  const ids = new Set(newest.map(({ callId }) => callId));
  const lastCommonIndex = current.calls.findLastIndex(
    ({ callId }) => ids.has(callId) && loadedIds.has(callId),
  );
  const isWholeLog = nextCursor === null;
  const mayMissCalls = lastCommonIndex < 0;
  const older = isWholeLog || mayMissCalls ? [] : current.calls.slice(lastCommonIndex + 1);
  if (older.length === 0) return { calls: newest, nextCursor };
  return { calls: [...newest, ...older], nextCursor: current.nextCursor };
}

export const useCallsStore = createAccountStore<CallsState>(
  (set, get) => {
    let runningRefresh: Promise<void> | null = null;
    /** Incremented by every change that a list requested earlier cannot include. */
    let changeCount = 0;
    const deletions = new Set<Promise<void>>();
    const loadedIds = new Set<string>();

    async function fetchPage(before?: string) {
      await removeRevealedSpaces();
      for (;;) {
        await Promise.allSettled(deletions);
        const changeCountAtRequest = changeCount;
        const isWithholdingSpaces = hasWithheldSpaces(); // if so, an unknown chat may belong to one of them
        const { calls, nextCursor } = await getCallHistory({ before, limit: PAGE_SIZE });
        const knownChatIds = isWithholdingSpaces ? await listLocalConversationIds() : null;
        if (changeCount !== changeCountAtRequest) continue;
        const records = calls.map((entry) => toLocalCallRecord(entry, ownUserId() ?? ''));
        return {
          calls: knownChatIds
            ? records.filter(({ conversationId }) => knownChatIds.has(conversationId))
            : records,
          nextCursor,
        };
      }
    }

    async function showNewest() {
      set({ isRefreshing: true });
      try {
        const { calls, nextCursor } = await rejectIfAccountChanged(fetchPage()).finally(() => {
          runningRefresh = null; // later callers want a newer page
        });
        set((state) => ({ ...keepOlderCalls(calls, nextCursor, state, loadedIds), isLoaded: true }));
        for (const { callId } of calls) loadedIds.add(callId);
        await upsertLocalCalls(calls);
        await get().refreshMissedBadge();
      } catch (error) {
        log('refresh failed', { error });
      }
      set({ isRefreshing: runningRefresh !== null });
    }

    /** Removes calls from the log immediately. If they cannot be deleted, only those are restored. */
    async function removeOptimistically(removed: LocalCallRecord[], deleteCalls: () => Promise<void>) {
      changeCount += 1;
      set(({ calls }) => ({ calls: calls.filter((call) => !removed.includes(call)) }));
      const deletion = deleteCalls();
      deletions.add(deletion);
      try {
        await deletion;
      } catch (error) {
        set(({ calls }) => ({ calls: sortNewestFirst([...calls, ...removed]) }));
        throw error;
      } finally {
        deletions.delete(deletion);
      }
    }

    async function hideNotices(callId?: string) {
      await hideCallNotices(callId).catch((error) => log('hiding call notices failed', { error }));
      await get().refreshMissedBadge();
    }

    /** When updates of the badge overlap, the last one wins. */
    let badgeUpdates = 0;

    async function resetMissedBadge(time: number) {
      try {
        await setCallsSeenAt(new Date(time).toISOString());
        badgeUpdates += 1;
        set({ missedBadgeCount: 0 });
      } catch (error) {
        log('resetting the missed calls failed', { error });
      }
    }

    return {
      calls: [],
      isLoaded: false,
      isRefreshing: false,
      isLoadingMore: false,
      nextCursor: null,
      missedBadgeCount: 0,

      async loadLocalFirst() {
        try {
          await removeRevealedSpaces();
          const calls = await listLocalCalls({ limit: PAGE_SIZE });
          // The server may have responded first.
          if (calls.length > 0 && !get().isLoaded) {
            const nextCursor = calls.length === PAGE_SIZE ? calls.at(-1)!.createdAt : null;
            set({ calls, nextCursor, isLoaded: true });
          }
        } catch (error) {
          log('loadLocalFirst failed', { error });
        }
        await get().refreshMissedBadge();
      },

      async refresh() {
        if (useAuthStore.getState().status !== 'authenticated') return;
        if (isDecoyMode()) return set({ isLoaded: true }); // there is nothing to wait for
        runningRefresh ??= showNewest();
        await runningRefresh;
      },

      async reload() {
        changeCount += 1;
        await get().refresh();
      },

      async loadMore() {
        const { nextCursor: before, isLoadingMore } = get();
        if (!before || isLoadingMore) return;
        set({ isLoadingMore: true });
        const logError = (error: unknown) => log('loadMore failed', { error });
        const page = await fetchPage(before).catch(logError);
        if (!page || get().nextCursor !== before) return set({ isLoadingMore: false });
        const knownIds = new Set(get().calls.map(({ callId }) => callId));
        const older = page.calls;
        for (const { callId } of older) loadedIds.add(callId);
        set(({ calls }) => ({
          calls: [...calls, ...older.filter(({ callId }) => !knownIds.has(callId))],
          nextCursor: page.nextCursor,
          isLoadingMore: false, // callers that see the new cursor may continue immediately
        }));
        await upsertLocalCalls(older).catch(logError);
      },

      async recordFinishedCall(record) {
        if (isDecoyMode()) return;
        changeCount += 1;
        set(({ calls }) => ({ calls: [record, ...calls.filter(({ callId }) => callId !== record.callId)] }));
        await upsertLocalCalls([record]).catch((error) => log('storing a call failed', { error }));
        await get().refreshMissedBadge();
      },

      async remove(callId) {
        const removed = get().calls.filter((call) => call.callId === callId);
        await removeOptimistically(removed, async () => {
          await deleteCallFromHistory(callId);
          await removeLocalCall(callId);
        });
        await hideNotices(callId);
      },

      async clearAll() {
        const { calls, nextCursor } = get();
        set({ nextCursor: null });
        try {
          await removeOptimistically(calls, async () => {
            await clearCallHistory();
            await clearLocalCalls();
          });
        } catch (error) {
          set({ nextCursor });
          throw error;
        }
        await hideNotices();
      },

      async markSeen() {
        // Calls carry the server's time, which is only known to the second.
        await resetMissedBadge(serverNow() + 1000);
      },

      async refreshMissedBadge() {
        badgeUpdates += 1;
        const update = badgeUpdates;
        try {
          const seenAt = await getCallsSeenAt();
          // If the clock was ahead before the server's time was known, the stored time may be in the future.
          const isInFuture = isServerTimeKnown() && Date.parse(seenAt ?? '') > serverNow() + 60_000;
          // Calls from before this installation do not count as missed.
          if (!seenAt || isInFuture) return await resetMissedBadge(serverNow());
          const missedBadgeCount = await countMissedCallsSince(seenAt);
          if (update === badgeUpdates) set({ missedBadgeCount });
        } catch (error) {
          log('counting the missed calls failed', { error });
        }
      },
    };
  },
  {
    async load({ getState }) {
      await getState().loadLocalFirst();
      await getState().refresh();
    },
  },
);

onChatsRemoved((chatIds) => {
  useCallsStore.setState(({ calls }) => ({
    calls: calls.filter(({ conversationId }) => !chatIds.has(conversationId)),
  }));
  void useCallsStore.getState().reload();
});

// This notice is the only sign of a call answered on another device or tab.
onServerEvent('message.new', ({ message }) => {
  if (message.systemNoticePayload?.type === 'CALL') void useCallsStore.getState().reload();
});

// Nothing else reports the calls missed while this device was disconnected.
onChannelEvent('connected', () => void useCallsStore.getState().refresh());
