import { useState } from 'react';
import { deleteGroupConversation, removeConversationMember } from '@/api/conversations-api';
import { ownUserId } from '@/core/this-account';
import { closeLeftChat } from '@/features/navigation/close-left-chat';
import type { ConversationDetail } from '@/model/types/chats';
import { askBefore } from '@/store/alert-store';
import { getConversationErrorMessage } from '../conversation-errors';

/** The ways out of a group: for oneself, or for everybody. */
export function useLeaving(
  { id, isChannel, myRole }: ConversationDetail,
  tell: (error: string | null) => void,
) {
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
    confirmLeave: () =>
      askBefore(
        isChannel ? 'Выйти из канала?' : 'Выйти из группы?',
        myRole === 'OWNER'
          ? 'Право владельца перейдёт назначенному вами администратору. Если администратора нет, сначала назначьте его.'
          : isChannel
            ? 'Вы перестанете получать посты этого канала.'
            : 'Вы перестанете получать сообщения из этой группы.',
        'Выйти',
        leave,
      ),
    confirmDelete: () =>
      askBefore(
        isChannel ? 'Удалить канал?' : 'Удалить группу?',
        isChannel
          ? 'Канал и все его посты будут удалены безвозвратно для всех подписчиков.'
          : 'Группа и вся её история сообщений будут удалены безвозвратно для всех участников.',
        'Удалить',
        remove,
      ),
  };
}
