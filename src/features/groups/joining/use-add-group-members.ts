import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import { addConversationMember, getConversation } from '@/api/conversations-api';
import { buildGroupInviteLinkUrl, getGroupInviteLink } from '@/api/group-invites-api';
import { getSpaceMembers } from '@/api/spaces-api';
import { decryptGroupTitle } from '@/crypto/metadata';
import { useAddMembers } from '@/features/communities/joining/use-add-members';
import type { ConversationDetail } from '@/model/types/chats';
import { fallbackIfRefused } from '@/session/api-client';
import { useGoBackIfFocused } from '@/ui/back-button';
import { usePageQuery } from '@/ui/use-page-query';
import { canManageGroup } from '../details/can-manage-group';

/** Loads the group and the members of its space. Returns null if the user has no access to the group. */
async function loadGroup(chatId: string) {
  const group = await fallbackIfRefused(getConversation(chatId), null);
  if (!group) return null;
  const members = group.spaceId ? await fallbackIfRefused(getSpaceMembers(group.spaceId), []) : [];
  return { group, spaceMembers: members.map(({ user }) => user).filter(({ isBot }) => !isBot) };
}

export function useAddGroupMembers() {
  const { chatId, bots } = useLocalSearchParams<{ chatId?: string; bots?: string }>();
  const isAddingBots = bots === '1';
  const router = useRouter();
  const goBack = useGoBackIfFocused();
  const { value: loaded, loadError } = usePageQuery(chatId, () => loadGroup(chatId!));
  const canAdd = loaded && loaded.group.type === 'group' && canManageGroup(loaded.group);
  const group = canAdd ? loaded.group : null;
  const spaceMembers = canAdd ? loaded.spaceMembers : [];
  useEffect(() => {
    if (loaded === null) router.dismissTo('/chats');
    else if (canAdd === false) router.replace({ pathname: '/chats/[chatId]', params: { chatId: chatId! } });
  }, [loaded, canAdd, chatId, router]);
  const adding = useAddMembers({
    target: 'group',
    add: async (userId) => void (await addConversationMember(chatId!, userId)),
    getErrorText: (reason) => getConversationErrorMessage(reason, 'addMember'),
    getNotAddedText: formatNotAddedText,
    async createInviteText() {
      const [{ token }, title] = await Promise.all([getGroupInviteLink(chatId!), getTitle(group!)]);
      const text = `Приглашение для вступления в группу «${title?.trim() || 'группу'}»`;
      return `${text}\n${buildGroupInviteLinkUrl(token)}`;
    },
    onAdded() {
      if (isAddingBots) goBack();
    },
  });
  return { group, spaceMembers, loadError, isAddingBots, ...adding };
}

/** Joining a group also joins its space, so people can be refused because of their space limit. */
export const formatNotAddedText = (count: number, hasSpaceLimit: boolean) =>
  `Не добавлено: ${count} (запретили приглашения ${hasSpaceLimit ? 'или лимит пространств' : 'в группы'})`;

const getTitle = ({ id, title, titleCiphertext }: ConversationDetail) =>
  titleCiphertext ? decryptGroupTitle(id, titleCiphertext) : title;
