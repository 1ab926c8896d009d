import { joinOpenGroup, listOpenGroups } from '@/api/conversations-api';
import { createAccountStore } from '@/core/account-store';
import { decryptGroupTitle } from '@/crypto/metadata';
import type { ConversationCard } from '@/model/types/chats';
import type { JoinStatus } from '@/model/types/groups';
import { useSpacesStore } from '@/store/spaces-store';
import { type QueryResult, useQuery } from '@/ui/use-query';

/** A group or channel that members of its space can join. */
export interface OpenGroup {
  id: string;
  title: string;
  avatarRef: string | null;
  memberCount: number;
  isChannel: boolean;
  /** Can be joined without admin approval. */
  isOpen: boolean;
  spaceId: string;
  descriptionCiphertext: string | null;
}

/** Loads the open groups of all the user's spaces, or of the active space while the spaces are unknown. */
export function useOpenGroups(): QueryResult<OpenGroup[]> {
  const spaces = useSpacesStore((state) => state.spaces);
  const activeSpaceId = useSpacesStore((state) => state.activeSpaceId);
  const ids = spaces.length > 0 ? spaces.map(({ id }) => id) : [activeSpaceId];
  return useQuery(ids.join(), () => loadOpenGroupsOfSpaces(ids));
}

/** Skips spaces whose request fails; rejects if all of them fail. */
async function loadOpenGroupsOfSpaces(spaceIds: string[]): Promise<OpenGroup[]> {
  const results = await Promise.allSettled(spaceIds.map(loadOpenGroups));
  const lists = results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []));
  if (lists.length === 0) throw new Error('No space responds');
  const byId = new Map<string, OpenGroup>();
  for (const group of lists.flat()) if (!byId.has(group.id)) byId.set(group.id, group);
  return [...byId.values()];
}

export const loadOpenGroups = async (spaceId: string): Promise<OpenGroup[]> =>
  toOpenGroups(await listOpenGroups(spaceId), spaceId);

export const toOpenGroups = (cards: ConversationCard[], spaceId: string): Promise<OpenGroup[]> =>
  Promise.all(cards.map((card) => toOpenGroup(card, spaceId)));

async function toOpenGroup(card: ConversationCard, spaceId: string): Promise<OpenGroup> {
  const { id, titleCiphertext, avatarRef, memberCount, isChannel, isOpen, descriptionCiphertext } = card;
  const title = titleCiphertext ? await decryptGroupTitle(id, titleCiphertext) : null;
  return {
    id,
    title: title ?? 'Группа',
    avatarRef: avatarRef ?? null,
    memberCount: memberCount ?? 0,
    isChannel: isChannel ?? false,
    isOpen: isOpen ?? true,
    spaceId,
    descriptionCiphertext: descriptionCiphertext ?? null,
  };
}

interface JoiningState {
  /** Only one group can be joined at a time, across all buttons. */
  joiningGroupId: string | null;
  joinedGroupIds: readonly string[];
}

/** Groups that the user has joined or asked to join since the app started. */
export const useJoiningStore = createAccountStore<JoiningState>(() => ({
  joiningGroupId: null,
  joinedGroupIds: [],
}));

/** Joins the group, or requests to join if the admins decide. The group is no longer offered afterwards. */
export async function joinListedGroup(id: string): Promise<JoinStatus> {
  const status = await joinOpenGroup(id);
  useJoiningStore.setState(({ joinedGroupIds }) => ({ joinedGroupIds: [...joinedGroupIds, id] }));
  return status;
}
