import { createAccountStore } from '@/core/account-store';
import { forThisAccount } from '@/core/this-account';
import { getDisplayName } from '@/model/people';
import { listAllConversationMemberProfiles } from '@/storage/conversations';

interface GroupMemberNamesState {
  /** Chat to member to name: the chat list says who wrote the last message. */
  namesByConversation: Readonly<Record<string, Readonly<Record<string, string>>>>;
  refresh(): Promise<void>;
}

export const useGroupMemberNamesStore = createAccountStore<GroupMemberNamesState>((set) => ({
  namesByConversation: {},
  refresh: async () => {
    const profiles = await forThisAccount(listAllConversationMemberProfiles());
    set({
      namesByConversation: mapValues(profiles, (members) =>
        mapValues(members, (profile, id) => getDisplayName({ id, ...profile })),
      ),
    });
  },
}));

function mapValues<From, To>(
  record: Readonly<Record<string, From>>,
  change: (value: From, key: string) => To,
) {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value, key)]));
}
