import { getSpaceMembers } from '@/api/spaces-api';
import { createAccountStore } from '@/core/account-store';
import { getSavedContactSpaces, saveContactSpaces } from '@/storage/ui-state';
import { createFreshAnswers } from '@/tools/fresh-answers';
import { parseJson } from '@/tools/parse-json';

/** User id to the spaces that the person shares with the user, in the order of the user's list. */
type ContactSpaces = Readonly<Record<string, readonly string[]>>;

interface ContactSpacesState {
  /** Null until it was loaded or stored once. */
  byUserId: ContactSpaces | null;
  /** Once; a refresh needs it for the spaces that it cannot reach. */
  readStored(): Promise<void>;
  refresh(spaceIds: string[]): Promise<void>;
}

async function membersOf(spaceId: string, known: ContactSpaces | null): Promise<string[]> {
  try {
    return (await getSpaceMembers(spaceId)).map(({ userId }) => userId);
  } catch {
    // Who was there before is not lost to a broken line.
    return Object.keys(known ?? {}).filter((userId) => known?.[userId]?.includes(spaceId));
  }
}

async function spacesByUser(spaceIds: string[], known: ContactSpaces | null): Promise<ContactSpaces> {
  const members = await Promise.all(spaceIds.map((spaceId) => membersOf(spaceId, known)));
  const byUserId: Record<string, string[]> = {};
  spaceIds.forEach((spaceId, index) => {
    for (const userId of members[index]!) byUserId[userId] = [...(byUserId[userId] ?? []), spaceId];
  });
  return byUserId;
}

export const useContactSpacesStore = createAccountStore<ContactSpacesState>(
  (set, get) => {
    const answers = createFreshAnswers();
    let reading: Promise<void> | undefined;
    async function read() {
      const stored = parseJson(await getSavedContactSpaces());
      if (stored && typeof stored === 'object') set({ byUserId: stored as ContactSpaces });
    }
    return {
      byUserId: null,
      readStored: () => {
        reading ??= read();
        return reading;
      },
      async refresh(spaceIds) {
        await get().readStored();
        await answers.ask(
          () => spacesByUser(spaceIds, get().byUserId),
          async (byUserId) => {
            const json = JSON.stringify(byUserId);
            if (JSON.stringify(get().byUserId) === json) return;
            set({ byUserId });
            if (get().byUserId === byUserId) await saveContactSpaces(json);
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
