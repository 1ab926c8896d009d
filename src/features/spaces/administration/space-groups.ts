import type { OpenGroup } from '@/features/groups/joining/open-groups';
import { spaceIdOf } from '@/model/spaces';
import type { MemberRole } from '@/model/types/chats';
import type { LocalConversationRecord } from '@/storage/types';

/** A group or channel of a space. */
export interface SpaceGroup extends OpenGroup {
  /** Null if the user is not a member. */
  myRole: MemberRole | null;
}

interface SpaceGroupSources {
  /** Chats of the list, then the archived ones. */
  joinedChats: LocalConversationRecord[];
  openGroups: OpenGroup[];
  /** Chats in the hidden folder. */
  secretIds: ReadonlySet<string>;
}

/** Lists the joined groups first. A group found in several lists appears once. */
export function listSpaceGroups(
  spaceId: string,
  isChannel: boolean,
  { joinedChats, openGroups, secretIds }: SpaceGroupSources,
) {
  const groups = [
    ...joinedChats.filter(({ type, isSaved }) => type === 'group' && !isSaved).map(toSpaceGroup),
    ...openGroups.map((group): SpaceGroup => ({ ...group, myRole: null })),
  ];
  const byId = new Map<string, SpaceGroup>();
  for (const group of groups) {
    const isMatch = group.spaceId === spaceId && group.isChannel === isChannel && !secretIds.has(group.id);
    if (isMatch && !byId.has(group.id)) byId.set(group.id, group);
  }
  return [...byId.values()];
}

const toSpaceGroup = (chat: LocalConversationRecord): SpaceGroup => ({
  id: chat.conversationId,
  title: chat.decryptedTitle || chat.title || 'Группа',
  avatarRef: chat.avatarRef ?? null,
  memberCount: chat.memberCount ?? 0,
  isChannel: chat.isChannel === true,
  isOpen: true,
  spaceId: spaceIdOf(chat),
  descriptionCiphertext: null,
  myRole: chat.myRole ?? 'MEMBER',
});
