import { createAccountStore } from '@/core/account-store';
import { forThisAccount } from '@/core/this-account';
import { getDisplayName } from '@/model/people';
import type { ConversationMember } from '@/model/types/chats';
import { listAllConversationMemberProfiles, upsertLocalConversationMembers } from '@/storage/conversations';

interface GroupMemberNamesState {
  /** Chat to member to name: the chat list says who wrote the last message. */
  namesByConversation: Readonly<Record<string, Readonly<Record<string, string>>>>;
  refresh(): Promise<void>;
  /** Stores the members of a chat, which are all it has. */
  storeMembers(conversationId: string, members: ConversationMember[]): Promise<void>;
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
  storeMembers: async (conversationId, members) => {
    await upsertLocalConversationMembers(conversationId, members);
    const names = Object.fromEntries(members.map(({ userId, user }) => [userId, getDisplayName(user)]));
    set(({ namesByConversation }) => ({
      namesByConversation: { ...namesByConversation, [conversationId]: names },
    }));
  },
}));

function mapValues<From, To>(
  record: Readonly<Record<string, From>>,
  change: (value: From, key: string) => To,
) {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value, key)]));
}
