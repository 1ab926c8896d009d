import { useEffect } from 'react';
import { create } from 'zustand';
import { blockUser, getBlockedUsers, unblockUser } from '@/api/blocks-api';
import { forThisAccount, ownUserId } from '@/core/this-account';
import type { UserSummary } from '@/model/types/people';

interface BlockedUsersState {
  /** The newest block first. */
  users: UserSummary[];
  /** Ask here whether somebody is blocked: a new block is in it before its full record is. */
  ids: ReadonlySet<string>;
  /** Whose list it is; null before the first load. */
  loadedFor: string | null;
  load(): Promise<void>;
  /** Loads the list once for each signed-in person. */
  ensureLoaded(): void;
  block(user: UserSummary | { id: string }): Promise<void>;
  unblock(userId: string): Promise<void>;
}

export const useBlockedUsersStore = create<BlockedUsersState>()((set, get) => {
  let running: { userId: string; done: Promise<void> } | null = null;
  /** Blocks and unblocks so far: a list that was asked for before one of them is out of date. */
  let changes = 0;

  async function fetchFor(userId: string) {
    let users: UserSummary[];
    let changesBefore: number;
    do {
      changesBefore = changes;
      users = await getBlockedUsers();
      if (ownUserId() !== userId) return;
    } while (changesBefore !== changes);
    set({ users, ids: new Set(users.map(({ id }) => id)), loadedFor: userId });
  }

  return {
    users: [],
    ids: new Set(),
    loadedFor: null,

    load() {
      const userId = ownUserId();
      if (!userId) return Promise.resolve();
      if (running?.userId === userId) return running.done;
      const load = {
        userId,
        done: fetchFor(userId).finally(() => {
          if (running === load) running = null;
        }),
      };
      running = load;
      return load.done;
    },

    ensureLoaded() {
      const userId = ownUserId();
      const { loadedFor } = get();
      if (!userId || loadedFor === userId) return;
      if (loadedFor) set({ users: [], ids: new Set(), loadedFor: null });
      // The next screen that asks tries again.
      get()
        .load()
        .catch(() => {});
    },

    async block(user) {
      await forThisAccount(blockUser(user.id));
      changes += 1;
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
      await forThisAccount(unblockUser(userId));
      changes += 1;
      set((state) => ({
        ids: new Set([...state.ids].filter((id) => id !== userId)),
        users: state.users.filter(({ id }) => id !== userId),
      }));
    },
  };
});

export function useIsBlocked(userId: string | null | undefined): boolean {
  useEffect(() => useBlockedUsersStore.getState().ensureLoaded(), []);
  return useBlockedUsersStore((state) => (userId ? state.ids.has(userId) : false));
}
