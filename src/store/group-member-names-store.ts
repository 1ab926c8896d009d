import { getConversationMembers } from '@/api/conversations-api';
import { createAccountStore, perAccountAndMode } from '@/core/account-store';
import { getDisplayName } from '@/model/people';
import type { ConversationMember } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import {
  listAllConversationMemberProfiles,
  updateLocalPeople,
  upsertLocalConversationMembers,
} from '@/storage/conversations';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';

const log = createDevLogger('member-names');

/** Loads the members of one group at a time: on a new device, the names of all groups are missing. */
const withLock = createKeyedQueue();
const getRequestedNames = perAccountAndMode(() => new Set<string>());

interface GroupMemberNamesState {
  /** Names by chat and member: the chat list shows who wrote the last message. */
  namesByConversation: Readonly<Record<string, Readonly<Record<string, string>>>>;
  refresh(): Promise<void>;
  /** Applies changed user names, which the server reports for one chat after the other. */
  rename(people: UserSummary[]): Promise<void>;
  /** Stores the complete list of a chat's members. */
  storeMembers(conversationId: string, members: ConversationMember[]): Promise<void>;
  /** Loads the members of a group when the name of someone who wrote there is missing, once per user. */
  loadMissingName(conversationId: string, userId: string): void;
}

export const useGroupMemberNamesStore = createAccountStore<GroupMemberNamesState>((set, get) => ({
  namesByConversation: {},
  refresh: async () => {
    const profiles = await listAllConversationMemberProfiles();
    set({
      namesByConversation: mapValues(profiles, (members) =>
        mapValues(members, (profile, id) => getDisplayName({ id, ...profile })),
      ),
    });
  },
  rename: async (people) => {
    if (people.length === 0) return;
    await updateLocalPeople(people);
    const names = new Map(people.map((person) => [person.id, getDisplayName(person)]));
    set(({ namesByConversation }) => ({
      namesByConversation: mapValues(namesByConversation, (members) =>
        mapValues(members, (name, id) => names.get(id) ?? name),
      ),
    }));
  },
  storeMembers: async (conversationId, members) => {
    const previousNames = get().namesByConversation[conversationId] ?? {};
    const names = Object.fromEntries(members.map(({ userId, user }) => [userId, getDisplayName(user)]));
    const isRenamed = ({ id }: UserSummary) =>
      previousNames[id] !== undefined && previousNames[id] !== names[id];
    // First: if the app closes in between, the next load still finds them.
    await get().rename(members.map(({ user }) => user).filter(isRenamed));
    await upsertLocalConversationMembers(conversationId, members);
    set(({ namesByConversation }) => ({
      namesByConversation: { ...namesByConversation, [conversationId]: names },
    }));
  },
  loadMissingName: (conversationId, userId) => {
    const requested = getRequestedNames();
    const requestKey = `${conversationId}/${userId}`;
    if (requested.has(requestKey)) return;
    requested.add(requestKey);
    withLock('members', async () => {
      if (get().namesByConversation[conversationId]?.[userId] !== undefined) return;
      const members = await getConversationMembers(conversationId);
      await get().storeMembers(conversationId, members);
    }).catch((error) => {
      requested.delete(requestKey); // the next call tries again
      log('members not loaded', { conversationId, error: String(error) });
    });
  },
}));

function mapValues<From, To>(
  record: Readonly<Record<string, From>>,
  change: (value: From, key: string) => To,
) {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value, key)]));
}
