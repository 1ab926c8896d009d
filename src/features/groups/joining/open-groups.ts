import { joinOpenGroup, listOpenGroups } from '@/api/conversations-api';
import { createAccountStore } from '@/core/account-store';
import { decryptGroupTitle } from '@/crypto/metadata';
import type { ConversationCard } from '@/model/types/chats';
import type { JoinStatus } from '@/model/types/groups';
import { useSpacesStore } from '@/store/spaces-store';
import { type Answer, useAnswer } from '@/ui/use-answer';

/** A group or channel that people of its space may join. */
export interface OpenGroup {
  id: string;
  title: string;
  avatarRef: string | null;
  memberCount: number;
  isChannel: boolean;
  /** Without asking its admins. */
  isOpen: boolean;
  spaceId: string;
  descriptionCiphertext: string | null;
}

/** Of all the user's spaces; as long as none is known, of the one in view. */
export function useOpenGroups(): Answer<OpenGroup[]> {
  const spaces = useSpacesStore((state) => state.spaces);
  const activeSpaceId = useSpacesStore((state) => state.activeSpaceId);
  const ids = spaces.length > 0 ? spaces.map(({ id }) => id) : [activeSpaceId];
  return useAnswer(ids.join(), () => openGroupsIn(ids));
}

/** A space that does not answer has none for now, unless nobody answers. */
async function openGroupsIn(spaceIds: string[]): Promise<OpenGroup[]> {
  const answers = await Promise.allSettled(spaceIds.map(openGroupsOf));
  const lists = answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
  if (lists.length === 0) throw new Error('No space answers');
  const byId = new Map<string, OpenGroup>();
  for (const group of lists.flat()) if (!byId.has(group.id)) byId.set(group.id, group);
  return [...byId.values()];
}

export const openGroupsOf = async (spaceId: string): Promise<OpenGroup[]> =>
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
  /** One at a time, wherever its button stands. */
  joiningGroupId: string | null;
  joinedGroupIds: readonly string[];
}

/** What the user joins, or has asked to join, in this run. */
export const useJoiningStore = createAccountStore<JoiningState>(() => ({
  joiningGroupId: null,
  joinedGroupIds: [],
}));

/** Joins, or asks for it where the administrators decide. The group is offered no more. */
export async function enterOpenGroup(id: string): Promise<JoinStatus> {
  const answer = await joinOpenGroup(id);
  useJoiningStore.setState(({ joinedGroupIds }) => ({ joinedGroupIds: [...joinedGroupIds, id] }));
  return answer;
}
