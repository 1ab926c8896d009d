import { getSpaceMembers } from '@/api/spaces-api';
import { createAccountStore } from '@/core/account-store';
import { getSavedContactSpaces, saveContactSpaces } from '@/storage/ui-state';
import { parseJson } from '@/tools/parse-json';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';

/** Maps a user ID to the spaces shared with that user, in the order of the signed-in user's list. */
type ContactSpaces = Readonly<Record<string, readonly string[]>>;

interface ContactSpacesState {
  /** Null until it has been loaded or stored once. */
  byUserId: ContactSpaces | null;
  /** Reads the device only once. */
  readStored(): Promise<void>;
  /** Rejects if a space fails to load, but still updates the others. A failed one keeps its known members. */
  refresh(spaceIds: string[]): Promise<void>;
}

/** Returns whether the members of a space were ever loaded. Each space has at least one: the user. */
export const isSpaceKnown = (byUserId: ContactSpaces | null, spaceId: string) =>
  Object.values(byUserId ?? {}).some((spaceIds) => spaceIds.includes(spaceId));

type MemberLists = PromiseSettledResult<{ userId: string }[]>[];

function groupSpacesByUser(spaceIds: string[], lists: MemberLists, previous: ContactSpaces): ContactSpaces {
  const byUserId: Record<string, string[]> = {};
  spaceIds.forEach((spaceId, index) => {
    const list = lists[index]!;
    const userIds =
      list.status === 'fulfilled'
        ? list.value.map(({ userId }) => userId)
        : Object.keys(previous).filter((userId) => previous[userId]?.includes(spaceId));
    for (const userId of userIds) byUserId[userId] = [...(byUserId[userId] ?? []), spaceId];
  });
  return byUserId;
}

export const useContactSpacesStore = createAccountStore<ContactSpacesState>(
  (set, get) => {
    const responseGuard = createStaleResponseGuard();
    let readPromise: Promise<void> | undefined;
    async function read() {
      const stored = parseJson(await getSavedContactSpaces());
      if (stored && typeof stored === 'object') set({ byUserId: stored as ContactSpaces });
    }
    return {
      byUserId: null,
      readStored: () => {
        readPromise ??= read();
        return readPromise;
      },
      async refresh(spaceIds) {
        await get().readStored();
        await responseGuard.request(
          () => Promise.allSettled(spaceIds.map((spaceId) => getSpaceMembers(spaceId))),
          async (lists) => {
            const byUserId = groupSpacesByUser(spaceIds, lists, get().byUserId ?? {});
            const json = JSON.stringify(byUserId);
            if (Object.keys(byUserId).length > 0 && JSON.stringify(get().byUserId) !== json) {
              set({ byUserId });
              // `set` has no effect after a switch to another account or to the decoy chats.
              if (get().byUserId === byUserId) await saveContactSpaces(json);
            }
            for (const list of lists) if (list.status === 'rejected') throw list.reason;
          },
        );
      },
    };
  },
  {
    load(store) {
      return store.getState().readStored();
    },
  },
);
