import { useEffect } from 'react';
import { blockUser, getBlockedUsers, unblockUser } from '@/api/blocks-api';
import { createAccountStore, perAccountAndMode } from '@/core/account-store';
import { isDecoyMode, ownUserId } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import type { UserSummary } from '@/model/types/people';
import { onAppStateChange } from '@/platform/app-state';
import { onEventOrReconnect } from '@/session/server-events';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';

interface BlockedUsersState {
  /** Most recently blocked first. */
  users: UserSummary[];
  /** Use this to check whether a user is blocked: a new block is added here before its full record. */
  ids: ReadonlySet<string>;
  /** The user whose list it is; null before the first load. */
  loadedFor: string | null;
  /** Set once the list is needed, whether or not it has loaded. */
  isRequested: boolean;
  load(): Promise<void>;
  ensureLoaded(): void;
  block(user: UserSummary | { id: string }): Promise<void>;
  unblock(userId: string): Promise<void>;
}

const getResponseGuard = perAccountAndMode(createStaleResponseGuard);

export const useBlockedUsersStore = createAccountStore<BlockedUsersState>((set, get) => {
  let runningLoad: Promise<void> | null = null;

  return {
    users: [],
    ids: new Set(),
    loadedFor: null,
    isRequested: false,

    load() {
      if (!ownUserId()) return Promise.resolve();
      set({ isRequested: true });
      runningLoad ??= getResponseGuard()
        .request(
          async () => (isDecoyMode() ? [] : getBlockedUsers()),
          (users) => set({ users, ids: new Set(users.map(({ id }) => id)), loadedFor: ownUserId() }),
        )
        .finally(() => {
          runningLoad = null;
        });
      return runningLoad;
    },

    ensureLoaded() {
      if (!ownUserId() || get().loadedFor) return;
      // A failed load is repeated once back online.
      get()
        .load()
        .catch(() => {});
    },

    async block(user) {
      await blockUser(user.id);
      getResponseGuard().invalidate();
      const isFullRecord = 'username' in user;
      set((state) => ({
        ids: new Set([...state.ids, user.id]),
        users: isFullRecord ? [user, ...state.users.filter(({ id }) => id !== user.id)] : state.users,
      }));
      if (isFullRecord) return;
      // The block already applies; the list includes the user after the next load.
      get()
        .load()
        .catch(() => {});
    },

    async unblock(userId) {
      await unblockUser(userId);
      getResponseGuard().invalidate();
      set((state) => ({
        ids: new Set([...state.ids].filter((id) => id !== userId)),
        users: state.users.filter(({ id }) => id !== userId),
      }));
    },
  };
});

/** Another device may have blocked a user. */
function reload() {
  const { isRequested, load } = useBlockedUsersStore.getState();
  getResponseGuard().invalidate();
  if (isRequested) load().catch(() => {}); // retried next time
}
onEventOrReconnect('contacts.changed', debouncePerAccount(reload));
onAppStateChange((state) => {
  if (state === 'active') reload();
});

export function useIsBlocked(userId: string | null | undefined): boolean {
  useEffect(() => useBlockedUsersStore.getState().ensureLoaded(), []);
  return useBlockedUsersStore((state) => (userId ? state.ids.has(userId) : false));
}
