import { LateAnswerError } from '@/core/this-account';
import { clearHistory, orTell } from '@/features/chat-actions/chat-actions';
import { deleteGroup, exitFailure, leaveGroup } from '@/features/chat-actions/exits';
import { askBeforeDeleting, askBeforeLeaving } from '@/features/groups/leaving-questions';
import type { ConversationDetail } from '@/model/types/chats';
import { appAlert, askBefore } from '@/store/alert-store';
import { isOwnChannel, useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '@/store/message-store';
import { toast } from '@/store/toast';
import { returnToListFromHere } from '../actions/leave-chat';
import type { ChatView } from '../contract';

/** Actions on a whole chat from its own menu, after a confirmation. */

export function askToArchive(view: ChatView) {
  const archive = async () => {
    await useConversationListStore.getState().archiveConversation(view.chatId);
    returnToListFromHere(view);
  };
  askBefore(
    'Архивировать чат?',
    'Чат переместится в архив, уведомления отключатся. История переписки для собеседника не изменится.',
    'Архивировать',
    () => orTell(archive()),
  );
}

export function askToHide(view: ChatView) {
  const { detail } = view.store.getState();
  if (detail && isOwnChannel(detail)) return askToArchive(view);
  const hide = async () => {
    await useConversationListStore.getState().hideConversation(view.chatId);
    returnToListFromHere(view);
  };
  appAlert('Скрыть чат?', 'Чат исчезнет из списка, пока кто-то из вас не напишет снова.', [
    { text: 'Отмена', style: 'cancel' },
    { text: 'Скрыть', onPress: () => void orTell(hide()) },
  ]);
}

export function askToClear(view: ChatView) {
  const clear = async () => {
    view.store.setState({ errorLine: null });
    try {
      await clearHistory({ conversationId: view.chatId });
      const { returnToLiveTail, openConversation } = useMessageStore.getState();
      await returnToLiveTail(view.context()); // scrolled far up, opening alone would keep the displayed messages
      await openConversation(view.context());
    } catch (error) {
      if (error instanceof LateAnswerError) return;
      view.store.setState({ errorLine: 'Не удалось очистить историю' });
    }
  };
  askBefore(
    'Очистить историю?',
    'Сообщения исчезнут только у вас — у собеседника они останутся.',
    'Очистить',
    clear,
  );
}

export function askToLeave(view: ChatView, detail: ConversationDetail) {
  const leave = () => leaveGroup(detail).then(() => returnToListFromHere(view));
  askBeforeLeaving(detail, () => orTell(leave(), (reason) => exitFailure(reason, detail, 'leave')));
}

export function askToDeleteGroup(view: ChatView, detail: ConversationDetail) {
  const remove = async () => {
    try {
      await deleteGroup(detail);
      returnToListFromHere(view);
    } catch (error) {
      if (!(error instanceof LateAnswerError)) toast(exitFailure(error, detail, 'delete'));
    }
  };
  askBeforeDeleting(detail, remove);
}
