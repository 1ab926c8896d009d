import { formatScheduledMessagesWarning } from '@/features/chat-actions/leave-group';
import type { ConversationDetail } from '@/model/types/chats';
import { confirmAction } from '@/store/alert-store';

export function confirmLeaveGroup({ id, isChannel, myRole }: ConversationDetail, leave: () => unknown) {
  const loss = isChannel
    ? 'Вы перестанете получать посты этого канала.'
    : 'Вы перестанете получать сообщения из этой группы.';
  const consequence =
    myRole === 'OWNER'
      ? 'Право владельца перейдёт назначенному вами администратору. Если администратора нет, сначала назначьте его.'
      : loss;
  const title = isChannel ? 'Выйти из канала?' : 'Выйти из группы?';
  confirmAction(title, consequence + formatScheduledMessagesWarning(id), 'Выйти', leave);
}

export function confirmDeleteGroup({ isChannel }: ConversationDetail, remove: () => unknown) {
  confirmAction(
    isChannel ? 'Удалить канал?' : 'Удалить группу?',
    isChannel
      ? 'Канал и все его посты будут удалены безвозвратно для всех подписчиков.'
      : 'Группа и вся её история сообщений будут удалены безвозвратно для всех участников.',
    'Удалить',
    remove,
  );
}
