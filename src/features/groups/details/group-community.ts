import { getConversationErrorMessage } from '@/api/conversation-errors';
import {
  changeConversationMemberRole,
  removeConversationMember,
  setConversationMemberTag,
} from '@/api/conversations-api';
import type { Community } from '@/features/communities/members/community';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import { canManageGroup } from './can-manage-group';
import type { Group } from './use-group';

/** Adapts a group or channel to the shared menus and sheets for members. */
export function createGroupCommunity(
  detail: ConversationDetail,
  { updateDisplayedMember, removeDisplayedMember }: Group,
): Community<ConversationMember, string> {
  const { id, spaceId, isChannel } = detail;
  return {
    kind: isChannel ? 'channel' : 'group',
    spaceId,
    canManage: canManageGroup(detail),
    setTag: (userId, tag) => setConversationMemberTag(id, userId, tag),
    setRole: (userId, role, botRights) => changeConversationMemberRole(id, userId, role, botRights),
    remove: (userId) => removeConversationMember(id, userId),
    updateDisplayedMember,
    removeDisplayedMember,
    getErrorText: getConversationErrorMessage,
  };
}
