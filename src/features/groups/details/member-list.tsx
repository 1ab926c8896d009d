import type { MemberTarget } from '@/features/communities/members/member-dialogs';
import { MemberRow } from '@/features/communities/members/member-row';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import { canManageGroup } from './can-manage-group';
import { useSpaceTags } from './use-space-tags';

interface MemberListProps {
  detail: ConversationDetail;
  members: ConversationMember[];
  /** Member whose role is being changed. */
  busyId: string | null;
  onOpen(target: MemberTarget<ConversationMember>): void;
}

export function MemberList({ detail, members, busyId, onOpen }: MemberListProps) {
  const tags = useSpaceTags(detail.spaceId);
  return members.map((member) => (
    <MemberRow
      key={member.userId}
      member={member}
      spaceTag={tags.get(member.userId)}
      isBusy={busyId === member.userId}
      onPress={() => onOpen({ member, dialog: 'menu' })}
      onPressTag={canManageGroup(detail) ? () => onOpen({ member, dialog: 'tag' }) : undefined}
    />
  ));
}
