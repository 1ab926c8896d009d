import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { addConversationMember, getConversation } from '@/api/conversations-api';
import { buildGroupInviteLinkUrl, getGroupInviteLink } from '@/api/group-invites-api';
import { getSpaceMembers } from '@/api/spaces-api';
import { decryptGroupTitle } from '@/crypto/metadata';
import type { ConversationDetail } from '@/model/types/chats';
import type { UserSummary } from '@/model/types/people';
import { useGoBack } from '@/ui/back-button';
import { getConversationErrorMessage } from './conversation-errors';
import { isInviteRestrictedError, sendInviteLinkMessage } from './invite-restrictions';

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
      if (!found) return router.replace('/chats');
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
  const goBack = useGoBack();
  const { group, spacePeople } = useManagedGroup(chatId);
  const staysOpen = !wantsBots && spacePeople !== null;
  const [addedIds, setAddedIds] = useState<ReadonlySet<string>>(new Set());
  const [addingId, setAddingId] = useState<string | null>(null);
  const [isAddingAll, setAddingAll] = useState(false);
  const [refused, setRefused] = useState<UserSummary | null>(null);
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState<string | null>(null);

  /** What kept somebody out, if anything did. */
  const add = async ({ id }: UserSummary): Promise<unknown> => {
    try {
      await addConversationMember(chatId!, id);
    } catch (reason) {
      return reason;
    }
    setAddedIds((ids) => new Set(ids).add(id));
  };
  const addOne = async (user: UserSummary) => {
    if (!chatId) return;
    setError(null);
    setAddingId(user.id);
    const reason = await add(user);
    setAddingId(null);
    if (isInviteRestrictedError(reason, 'group')) setRefused(user);
    else if (reason) setError(getConversationErrorMessage(reason, 'addMember'));
    else if (!staysOpen) goBack();
  };
  const addAll = async (users: UserSummary[]) => {
    if (!chatId || isAddingAll) return;
    setError(null);
    setAddingAll(true);
    let refusals = 0;
    let failure: string | null = null;
    for (const user of users) {
      const reason = await add(user);
      if (isInviteRestrictedError(reason, 'group')) refusals += 1;
      else if (reason) {
        failure = getConversationErrorMessage(reason, 'addMember');
        break;
      }
    }
    setAddingAll(false);
    setError([failure, refusals > 0 ? notAddedText(refusals) : null].filter(Boolean).join('\n') || null);
  };
  const sendLink = async () => {
    if (!refused || !group || isSending) return;
    setSending(true);
    setError(null);
    try {
      const [{ token }, title] = await Promise.all([getGroupInviteLink(group.id), titleOf(group)]);
      const text = `Приглашение для вступления в группу «${title?.trim() || 'группу'}»`;
      await sendInviteLinkMessage(refused.id, `${text}\n${buildGroupInviteLinkUrl(token)}`);
      setRefused(null);
    } catch {
      setError('Не удалось отправить ссылку — попробуйте ещё раз');
    }
    setSending(false);
  };
  return {
    ...{ group, spacePeople, wantsBots, addedIds, addingId, isAddingAll, refused, isSending, error },
    ...{ addOne, addAll, sendLink, dropRefused: () => isSending || setRefused(null) },
  };
}

export const notAddedText = (count: number) => `Не добавлено: ${count} (запретили приглашения в группы)`;

const titleOf = ({ id, title, titleCiphertext }: ConversationDetail) =>
  titleCiphertext ? decryptGroupTitle(id, titleCiphertext) : title;
