import { useEffect } from 'react';
import { blockUser, getBlockedUsers, unblockUser } from '@/api/blocks-api';
import { createAccountStore, perWorld } from '@/core/account-store';
import { oncePerBurst } from '@/core/burst';
import { isDecoyMode, ownUserId } from '@/core/this-account';
import type { UserSummary } from '@/model/types/people';
import { onAppStateChange } from '@/platform/app-state';
import { whenChanged } from '@/session/server-events';
import { createFreshAnswers } from '@/tools/fresh-answers';

interface BlockedUsersState {
  /** The newest block first. */
  users: UserSummary[];
  /** Ask here whether somebody is blocked: a new block is in it before its full record is. */
  ids: ReadonlySet<string>;
  /** Whose list it is; null before the first load. */
  loadedFor: string | null;
  /** Somebody needs the list, if it has come or not. */
  isWanted: boolean;
  load(): Promise<void>;
  /** Loads the list once. */
  ensureLoaded(): void;
  block(user: UserSummary | { id: string }): Promise<void>;
  unblock(userId: string): Promise<void>;
}

const lists = perWorld(createFreshAnswers);

export const useBlockedUsersStore = createAccountStore<BlockedUsersState>((set, get) => {
  let running: Promise<void> | null = null;

  return {
    users: [],
    ids: new Set(),
    loadedFor: null,
    isWanted: false,

    load() {
      if (!ownUserId()) return Promise.resolve();
      set({ isWanted: true });
      running ??= lists()
        .ask(
          async () => (isDecoyMode() ? [] : getBlockedUsers()),
          (users) => set({ users, ids: new Set(users.map(({ id }) => id)), loadedFor: ownUserId() }),
        )
        .finally(() => {
          running = null;
        });
      return running;
    },

    ensureLoaded() {
      if (!ownUserId() || get().loadedFor) return;
      // It comes when the line is back.
      get()
        .load()
        .catch(() => {});
    },

    async block(user) {
      await blockUser(user.id);
      lists().outdate();
      const isFullRecord = 'username' in user;
      set((state) => ({
        ids: new Set([...state.ids, user.id]),
        users: isFullRecord ? [user, ...state.users.filter(({ id }) => id !== user.id)] : state.users,
      }));
      if (isFullRecord) return;
      // The block counts already; the list shows the person with the next load.
      get()
        .load()
        .catch(() => {});
    },

    async unblock(userId) {
      await unblockUser(userId);
      lists().outdate();
      set((state) => ({
        ids: new Set([...state.ids].filter((id) => id !== userId)),
        users: state.users.filter(({ id }) => id !== userId),
      }));
    },
  };
});

/** Another device may have blocked somebody. */
function readAgain() {
  const { isWanted, load } = useBlockedUsersStore.getState();
  lists().outdate();
  if (isWanted) load().catch(() => {}); // the next time asks again
}
whenChanged('contacts.changed', oncePerBurst(readAgain));
onAppStateChange((state) => void (state === 'active' && readAgain()));

export function useIsBlocked(userId: string | null | undefined): boolean {
  useEffect(() => useBlockedUsersStore.getState().ensureLoaded(), []);
  return useBlockedUsersStore((state) => (userId ? state.ids.has(userId) : false));
}
