import { clearCallHistory, deleteCallFromHistory, getCallHistory } from '@/api/calls-api';
import { createAccountStore } from '@/core/account-store';
import { isServerTimeKnown, serverNow } from '@/core/clock';
import { forThisAccount, isDecoyMode, ownUserId } from '@/core/this-account';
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
import { onChatsVanished } from './conversation-list-store';
import { hideCallNotices } from './message-store';
import { hasWithheldSpaces, removeRevealedSpaces } from './revealed-spaces';

const log = createDevLogger('calls-store');

const PAGE_SIZE = 30;

interface CallsState {
  /** Newest first. Empty while the made-up chats are shown. */
  calls: LocalCallRecord[];
  /** A list was shown, if only an empty one. */
  isLoaded: boolean;
  isRefreshing: boolean;
  isLoadingMore: boolean;
  /** Where the server's next older page begins; null when there is none, or none is known. */
  nextCursor: string | null;
  /** Calls missed since the user last looked at the log. */
  missedBadgeCount: number;
  loadLocalFirst(): Promise<void>;
  refresh(): Promise<void>;
  /** The same after something that a page on its way cannot know. */
  readAgain(): Promise<void>;
  loadMore(): Promise<void>;
  /** For calls that have ended on this device. */
  recordFinishedCall(call: LocalCallRecord): Promise<void>;
  /** Throws when it fails; the call is back then. So does the next one. */
  remove(callId: string): Promise<void>;
  clearAll(): Promise<void>;
  /** The user looks at the log now. */
  markSeen(): Promise<void>;
  refreshMissedBadge(): Promise<void>;
}

const newestFirst = (calls: LocalCallRecord[]) =>
  [...calls].sort((a, b) => (a.createdAt < b.createdAt ? 1 : a.createdAt > b.createdAt ? -1 : 0));

/**
 * Who reads further down keeps his place, as long as no page is missing between the newest one and his. `told`: what
 * pages of this run have brought; between calls that the device knows by itself there may have been others.
 */
function withOlder(
  newest: LocalCallRecord[],
  nextCursor: string | null,
  known: CallsState,
  told: ReadonlySet<string>,
) {
  const ids = new Set(newest.map(({ callId }) => callId));
  const joint = known.calls.findLastIndex(({ callId }) => ids.has(callId) && told.has(callId));
  const older = nextCursor === null || joint < 0 ? [] : known.calls.slice(joint + 1);
  if (older.length === 0) return { calls: newest, nextCursor };
  return { calls: [...newest, ...older], nextCursor: known.nextCursor };
}

export const useCallsStore = createAccountStore<CallsState>(
  (set, get) => {
    let running: Promise<void> | null = null;
    /** Raised by whatever a list that was asked for before cannot know. */
    let changes = 0;
    const deletions = new Set<Promise<void>>();
    const told = new Set<string>();

    async function fetchPage(before?: string) {
      await removeRevealedSpaces();
      for (;;) {
        await Promise.allSettled(deletions);
        const changesBefore = changes;
        const isHiding = hasWithheldSpaces(); // then a chat that is not known here may be of one of them
        const { calls, nextCursor } = await getCallHistory({ before, limit: PAGE_SIZE });
        const known = isHiding ? await listLocalConversationIds() : null;
        if (changes !== changesBefore) continue;
        const records = calls.map((entry) => toLocalCallRecord(entry, ownUserId() ?? ''));
        return {
          calls: known ? records.filter(({ conversationId }) => known.has(conversationId)) : records,
          nextCursor,
        };
      }
    }

    async function showNewest() {
      set({ isRefreshing: true });
      try {
        const { calls, nextCursor } = await forThisAccount(fetchPage()).finally(() => {
          running = null; // who asks from now on wants a newer page
        });
        set((state) => ({ ...withOlder(calls, nextCursor, state, told), isLoaded: true }));
        for (const { callId } of calls) told.add(callId);
        await upsertLocalCalls(calls);
        await get().refreshMissedBadge();
      } catch (error) {
        log('refresh failed', { error });
      }
      set({ isRefreshing: running !== null });
    }

    /** Takes calls out of the log at once; if they cannot be deleted, they alone come back. */
    async function withdraw(taken: LocalCallRecord[], deleteThem: () => Promise<void>) {
      changes += 1;
      set(({ calls }) => ({ calls: calls.filter((call) => !taken.includes(call)) }));
      const deletion = deleteThem();
      deletions.add(deletion);
      try {
        await deletion;
      } catch (error) {
        set(({ calls }) => ({ calls: newestFirst([...calls, ...taken]) }));
        throw error;
      } finally {
        deletions.delete(deletion);
      }
    }

    async function hideNotices(callId?: string) {
      await hideCallNotices(callId).catch((error) => log('notices not hidden', { error }));
      await get().refreshMissedBadge();
    }

    /** Of the counts and looks that overlap, the last one has the say. */
    let badgeTurn = 0;

    async function forgetMissedUntil(time: number) {
      try {
        await setCallsSeenAt(new Date(time).toISOString());
        badgeTurn += 1;
        set({ missedBadgeCount: 0 });
      } catch (error) {
        log('missed calls not forgotten', { error });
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
          // The server may have been faster.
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
        if (isDecoyMode()) return set({ isLoaded: true }); // it has nobody to wait for
        running ??= showNewest();
        await running;
      },

      async readAgain() {
        changes += 1;
        await get().refresh();
      },

      async loadMore() {
        const { nextCursor: before, isLoadingMore } = get();
        if (!before || isLoadingMore) return;
        set({ isLoadingMore: true });
        const failed = (error: unknown) => log('loadMore failed', { error });
        const page = await fetchPage(before).catch(failed);
        if (!page || get().nextCursor !== before) return set({ isLoadingMore: false });
        const known = new Set(get().calls.map(({ callId }) => callId));
        const older = page.calls;
        for (const { callId } of older) told.add(callId);
        set(({ calls }) => ({
          calls: [...calls, ...older.filter(({ callId }) => !known.has(callId))],
          nextCursor: page.nextCursor,
          isLoadingMore: false, // who sees the new cursor may go on at once
        }));
        await upsertLocalCalls(older).catch(failed);
      },

      async recordFinishedCall(record) {
        if (isDecoyMode()) return;
        changes += 1;
        set(({ calls }) => ({ calls: [record, ...calls.filter(({ callId }) => callId !== record.callId)] }));
        await upsertLocalCalls([record]).catch((error) => log('call not stored', { error }));
        await get().refreshMissedBadge();
      },

      async remove(callId) {
        const taken = get().calls.filter((call) => call.callId === callId);
        await withdraw(taken, async () => {
          await deleteCallFromHistory(callId);
          await removeLocalCall(callId);
        });
        await hideNotices(callId);
      },

      async clearAll() {
        const { calls, nextCursor } = get();
        set({ nextCursor: null });
        try {
          await withdraw(calls, async () => {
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
        // Calls carry the server's time, which is known to the second.
        await forgetMissedUntil(serverNow() + 1000);
      },

      async refreshMissedBadge() {
        badgeTurn += 1;
        const turn = badgeTurn;
        try {
          const seenAt = await getCallsSeenAt();
          // Before the server has told its time, a clock that is ahead notes a look that is yet to come.
          const isAhead = isServerTimeKnown() && Date.parse(seenAt ?? '') > serverNow() + 60_000;
          // Calls of the time before this installation are no news.
          if (!seenAt || isAhead) return await forgetMissedUntil(serverNow());
          const missedBadgeCount = await countMissedCallsSince(seenAt);
          if (turn === badgeTurn) set({ missedBadgeCount });
        } catch (error) {
          log('missed calls not counted', { error });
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

/** The space of these was hidden on this device, or left. */
onChatsVanished((chats) => {
  useCallsStore.setState(({ calls }) => ({
    calls: calls.filter(({ conversationId }) => !chats.has(conversationId)),
  }));
  void useCallsStore.getState().readAgain();
});

// One that was answered on another device or tab has told this one nothing else.
onServerEvent('message.new', ({ message }) => {
  if (message.systemNoticePayload?.type === 'CALL') void useCallsStore.getState().readAgain();
});

// Calls that nobody took while this device was away have told it nothing.
onChannelEvent('connected', () => void useCallsStore.getState().refresh());
