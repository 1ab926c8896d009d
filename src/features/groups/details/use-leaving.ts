import { useState } from 'react';
import { getConversationErrorMessage } from '@/api/conversation-errors';
import { deleteGroupConversation, removeConversationMember } from '@/api/conversations-api';
import { ownUserId } from '@/core/this-account';
import { closeLeftChat } from '@/features/navigation/close-left-chat';
import type { ConversationDetail } from '@/model/types/chats';
import { askBeforeDeleting, askBeforeLeaving } from '../leaving-questions';

/** The ways out of a group: for oneself, or for everybody. */
export function useLeaving(detail: ConversationDetail, tell: (error: string | null) => void) {
  const { id, isChannel } = detail;
  const [isBusy, setBusy] = useState(false);

  const go = async (act: () => Promise<void>, textOf: (reason: unknown) => string) => {
    if (isBusy) return;
    setBusy(true);
    tell(null);
    try {
      await act();
      closeLeftChat(id);
    } catch (reason) {
      tell(textOf(reason));
    }
    setBusy(false);
  };
  const leave = () =>
    go(
      async () => {
        const userId = ownUserId();
        if (userId) await removeConversationMember(id, userId);
      },
      (reason) => getConversationErrorMessage(reason, 'removeMember'),
    );
  const remove = () =>
    go(
      () => deleteGroupConversation(id),
      () => (isChannel ? 'Не удалось удалить канал' : 'Не удалось удалить группу'),
    );

  return {
    isBusy,
    confirmLeave: () => askBeforeLeaving(detail, leave),
    confirmDelete: () => askBeforeDeleting(detail, remove),
  };
}
