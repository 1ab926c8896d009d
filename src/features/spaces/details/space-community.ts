import { changeSpaceMemberRole, removeSpaceMember, setSpaceMemberTag } from '@/api/spaces-api';
import type { Community } from '@/features/communities/members/community';
import { isSpaceManager } from '@/model/spaces';
import type { Space, SpaceBotRight, SpaceMember } from '@/model/types/spaces';
import { useSpacePagesStore } from './space-pages-store';

/** Adapts a space to the shared menus and sheets for members. */
export function createSpaceCommunity(space: Space): Community<SpaceMember, SpaceBotRight> {
  const { id } = space;
  const { change, updatePage } = useSpacePagesStore.getState();
  return {
    kind: 'space',
    spaceId: id,
    canManage: isSpaceManager(space),
    setTag: (userId, tag) => change(id, () => setSpaceMemberTag(id, userId, tag)),
    setRole: (userId, role, botRights) =>
      change(id, () => changeSpaceMemberRole(id, userId, role, botRights)),
    remove: (userId) => change(id, () => removeSpaceMember(id, userId)),
    updateDisplayedMember: (member) =>
      updatePage(id, ({ members }) => ({
        members: members.map((current) => (current.userId === member.userId ? member : current)),
      })),
    removeDisplayedMember: (userId) =>
      updatePage(id, ({ members }) => ({ members: members.filter((member) => member.userId !== userId) })),
    getErrorText: (_reason, action) =>
      action === 'changeRole' ? 'Не удалось изменить роль участника' : 'Не удалось удалить участника',
  };
}
