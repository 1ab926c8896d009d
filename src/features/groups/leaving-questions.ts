import { cancelledWith } from '@/features/chat-actions/exits';
import type { ConversationDetail } from '@/model/types/chats';
import { askBefore } from '@/store/alert-store';

export function askBeforeLeaving({ id, isChannel, myRole }: ConversationDetail, leave: () => unknown) {
  const loss = isChannel
    ? 'Вы перестанете получать посты этого канала.'
    : 'Вы перестанете получать сообщения из этой группы.';
  const consequence =
    myRole === 'OWNER'
      ? 'Право владельца перейдёт назначенному вами администратору. Если администратора нет, сначала назначьте его.'
      : loss;
  const title = isChannel ? 'Выйти из канала?' : 'Выйти из группы?';
  askBefore(title, consequence + cancelledWith(id), 'Выйти', leave);
}

export function askBeforeDeleting({ isChannel }: ConversationDetail, remove: () => unknown) {
  askBefore(
    isChannel ? 'Удалить канал?' : 'Удалить группу?',
    isChannel
      ? 'Канал и все его посты будут удалены безвозвратно для всех подписчиков.'
      : 'Группа и вся её история сообщений будут удалены безвозвратно для всех участников.',
    'Удалить',
    remove,
  );
}
