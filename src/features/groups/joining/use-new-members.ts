import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import { addConversationMember, getConversation } from '@/api/conversations-api';
import { buildGroupInviteLinkUrl, getGroupInviteLink } from '@/api/group-invites-api';
import { getSpaceMembers } from '@/api/spaces-api';
import { decryptGroupTitle } from '@/crypto/metadata';
import { useAdding } from '@/features/communities/joining/use-adding';
import type { ConversationDetail } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { useGoBackFromHere } from '@/ui/back-button';

/** The group to which people or bots are added. Whoever may not add any is led away. */
function useManagedGroup(chatId: string | undefined) {
  const router = useRouter();
  const [group, setGroup] = useState<ConversationDetail | null>(null);
  /** Null until the space's members are known, if only to nobody. */
  const [spacePeople, setSpacePeople] = useState<UserSummary[] | null>(null);
  useEffect(() => {
    if (!chatId) return;
    let isCurrent = true;
    const open = async () => {
      const found = await getConversation(chatId).catch(() => null);
      if (!isCurrent) return;
      if (!found) return router.dismissTo('/chats');
      if (found.type !== 'group' || (found.myRole !== 'OWNER' && found.myRole !== 'ADMIN')) {
        return router.replace({ pathname: '/chats/[chatId]', params: { chatId } });
      }
      setGroup(found);
      const members = found.spaceId ? await getSpaceMembers(found.spaceId).catch(() => []) : [];
      if (isCurrent) setSpacePeople(members.map(({ user }) => user).filter(({ isBot }) => !isBot));
    };
    void open();
    return () => {
      isCurrent = false;
    };
  }, [chatId, router]);
  return { group, spacePeople };
}

export function useNewMembers() {
  const { chatId, bots } = useLocalSearchParams<{ chatId?: string; bots?: string }>();
  const wantsBots = bots === '1';
  const goBack = useGoBackFromHere();
  const { group, spacePeople } = useManagedGroup(chatId);
  const staysOpen = !wantsBots && spacePeople !== null;
  const adding = useAdding({
    into: 'group',
    add: async (userId) => void (await addConversationMember(chatId!, userId)),
    explain: (reason) => getConversationErrorMessage(reason, 'addMember'),
    countText: notAddedText,
    async writeInvitation() {
      const [{ token }, title] = await Promise.all([getGroupInviteLink(chatId!), titleOf(group!)]);
      const text = `Приглашение для вступления в группу «${title?.trim() || 'группу'}»`;
      return `${text}\n${buildGroupInviteLinkUrl(token)}`;
    },
    onAdded: () => staysOpen || goBack(),
  });
  return { group, spacePeople, wantsBots, ...adding };
}

export const notAddedText = (count: number) => `Не добавлено: ${count} (запретили приглашения в группы)`;

const titleOf = ({ id, title, titleCiphertext }: ConversationDetail) =>
  titleCiphertext ? decryptGroupTitle(id, titleCiphertext) : title;
