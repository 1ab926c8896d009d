import { deleteGroupConversation, removeConversationMember } from '@/api/conversations-api';
import { forThisAccount, LateAnswerError, ownUserId } from '@/core/this-account';
import { clearHistory, orTell } from '@/features/chat-list/chat-actions';
import { pluralWord } from '@/model/plural';
import type { ConversationDetail } from '@/model/types/chats';
import { type AppAlertButton, appAlert } from '@/store/alert-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import { resetPreviewToLatestLocal, useMessageStore } from '@/store/message-store';
import { useScheduledMessageStore } from '@/store/scheduled-store';
import { returnToList } from '../actions/leave-chat';
import type { ChatView } from '../contract';

/** What is done with a whole chat from its own menu, after a question. */

function ask(title: string, message: string, answer: AppAlertButton) {
  appAlert(title, message, [{ text: 'Отмена', style: 'cancel' }, answer]);
}

export function askToArchive(view: ChatView) {
  const archive = async () => {
    await useConversationListStore.getState().archiveConversation(view.chatId);
    returnToList(view);
  };
  ask(
    'Архивировать чат?',
    'Чат переместится в архив, уведомления отключатся. История переписки для собеседника не изменится.',
    { text: 'Архивировать', style: 'destructive', onPress: () => void orTell(archive()) },
  );
}

export function askToHide(view: ChatView) {
  const hide = async () => {
    await useConversationListStore.getState().hideConversation(view.chatId);
    returnToList(view);
  };
  ask('Скрыть чат?', 'Чат исчезнет из списка, пока кто-то из вас не напишет снова.', {
    text: 'Скрыть',
    onPress: () => void orTell(hide()),
  });
}

export function askToClear(view: ChatView) {
  const clear = async () => {
    view.store.setState({ errorLine: null });
    try {
      await clearHistory({ conversationId: view.chatId });
      await resetPreviewToLatestLocal(view.chatId);
      const { returnToLiveTail, openConversation } = useMessageStore.getState();
      await returnToLiveTail(view.context()); // far up, opening alone would keep what is shown
      await openConversation(view.context());
    } catch (error) {
      if (error instanceof LateAnswerError) return;
      view.store.setState({ errorLine: 'Не удалось очистить историю' });
    }
  };
  ask('Очистить историю?', 'Сообщения исчезнут только у вас — у собеседника они останутся.', {
    text: 'Очистить',
    style: 'destructive',
    onPress: () => void clear(),
  });
}

export function askToLeave(view: ChatView, { isChannel, myRole }: ConversationDetail) {
  const userId = ownUserId();
  if (!userId) return;
  const leave = async () => {
    await forThisAccount(removeConversationMember(view.chatId, userId));
    closeLeftChat(view);
  };
  const loss = isChannel
    ? 'Вы перестанете получать посты этого канала.'
    : 'Вы перестанете получать сообщения из этой группы.';
  const consequence =
    myRole === 'OWNER'
      ? 'Право владельца перейдёт назначенному вами администратору. Если администратора нет, сначала назначьте его.'
      : loss;
  ask(isChannel ? 'Выйти из канала?' : 'Выйти из группы?', consequence + cancelledWith(view.chatId), {
    text: 'Выйти',
    style: 'destructive',
    onPress: () => void orTell(leave()),
  });
}

export function askToDeleteGroup(view: ChatView, { isChannel }: ConversationDetail) {
  const remove = async () => {
    try {
      await forThisAccount(deleteGroupConversation(view.chatId));
    } catch (error) {
      if (error instanceof LateAnswerError) return;
      useMediaToastStore.getState().show(`Не удалось удалить ${isChannel ? 'канал' : 'группу'}`);
      return;
    }
    closeLeftChat(view);
  };
  ask(
    isChannel ? 'Удалить канал?' : 'Удалить группу?',
    isChannel
      ? 'Канал и все его посты будут удалены безвозвратно для всех подписчиков.'
      : 'Группа и вся её история сообщений будут удалены безвозвратно для всех участников.',
    { text: 'Удалить', style: 'destructive', onPress: () => void remove() },
  );
}

/** Scheduled messages do not go out without their author. */
function cancelledWith(chatId: string): string {
  const count = useScheduledMessageStore.getState().countByConversation[chatId] ?? 0;
  const word = pluralWord(count, 'сообщение', 'сообщения', 'сообщений');
  return count > 0 ? ` ${count} отложенных ${word} будут отменены.` : '';
}

function closeLeftChat(view: ChatView) {
  returnToList(view);
  void useConversationListStore.getState().syncFromServer();
}
