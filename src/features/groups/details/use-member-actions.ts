import { useState } from 'react';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import { changeConversationMemberRole, removeConversationMember } from '@/api/conversations-api';
import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import type { ConversationDetail, ConversationMember, MemberRole } from '@/model/types/chats';
import { useContactsStore } from '@/store/contacts-store';
import type { Group } from './use-group';

/** What one does with the members of a group. What went wrong last stands in `error`. */
export function useMemberActions(
  { id: chatId, spaceId }: ConversationDetail,
  { putMember, dropMember }: Group,
) {
  const [busyId, setBusyId] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const orTell = async (act: () => Promise<unknown>, textOf: (reason: unknown) => string) => {
    setError(null);
    await act().catch((reason) => setError(textOf(reason)));
  };
  return {
    ...{ busyId, error, setError },
    changeRole: async ({ userId }: ConversationMember, role: MemberRole) => {
      setBusyId(userId);
      await orTell(
        async () => putMember(await changeConversationMemberRole(chatId, userId, role)),
        (reason) => getConversationErrorMessage(reason, 'changeRole'),
      );
      setBusyId(null);
    },
    remove: (userId: string) =>
      orTell(
        async () => {
          await removeConversationMember(chatId, userId);
          dropMember(userId);
        },
        (reason) => getConversationErrorMessage(reason, 'removeMember'),
      ),
    write: ({ userId }: ConversationMember) =>
      orTell(
        () => openOrDraftDirectChat(userId, spaceId),
        () => 'Не удалось открыть чат',
      ),
    addContact: ({ userId }: ConversationMember) =>
      orTell(
        () => useContactsStore.getState().add(userId),
        () => 'Не удалось выполнить действие',
      ),
  };
}

export type MemberActions = ReturnType<typeof useMemberActions>;
