import { formatScheduledMessagesWarning } from '@/features/chat-actions/leave-group';
import type { ConversationDetail } from '@/model/types/chats';
import { confirmAction } from '@/store/alert-store';

function getLeaveConsequence({ isChannel, myRole }: ConversationDetail): string {
  if (myRole === 'OWNER') {
    return 'Право владельца перейдёт назначенному вами администратору. Если администратора нет, сначала назначьте его.';
  }
  return isChannel
    ? 'Вы перестанете получать посты этого канала.'
    : 'Вы перестанете получать сообщения из этой группы.';
}

export function confirmLeaveGroup(group: ConversationDetail, leave: () => unknown) {
  const title = group.isChannel ? 'Выйти из канала?' : 'Выйти из группы?';
  const message = getLeaveConsequence(group) + formatScheduledMessagesWarning(group.id);
  confirmAction(title, message, 'Выйти', leave);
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
