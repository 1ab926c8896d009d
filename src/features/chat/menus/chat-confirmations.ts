/** Actions on a whole chat from its own menu, after a confirmation. */
import { AccountChangedError } from '@/core/current-account';
import { alertOnFailure, clearHistory } from '@/features/chat-actions/chat-actions';
import { deleteGroup, getLeaveOrDeleteError, leaveGroup } from '@/features/chat-actions/leave-group';
import { confirmDeleteGroup, confirmLeaveGroup } from '@/features/groups/leave-confirmations';
import type { ConversationDetail } from '@/model/types/chats';
import { appAlert, confirmAction } from '@/store/alert-store';
import { isOwnChannel, useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '@/store/message-store';
import { toast } from '@/store/toast';
import { returnToListIfStillOpen } from '../actions/leave-chat';
import type { ChatView } from '../chat-view';

export function confirmArchiveChat(view: ChatView) {
  const archive = async () => {
    await useConversationListStore.getState().archiveConversation(view.chatId);
    returnToListIfStillOpen(view);
  };
  confirmAction(
    'Архивировать чат?',
    'Чат переместится в архив, уведомления отключатся. История переписки для собеседника не изменится.',
    'Архивировать',
    () => alertOnFailure(archive()),
  );
}

/** The user's own channels are archived instead, see `isOwnChannel`. */
export function confirmHideChat(view: ChatView) {
  const { detail } = view.store.getState();
  if (detail && isOwnChannel(detail)) return confirmArchiveChat(view);
  const hide = async () => {
    await useConversationListStore.getState().hideConversation(view.chatId);
    returnToListIfStillOpen(view);
  };
  appAlert('Скрыть чат?', 'Чат исчезнет из списка, пока кто-то из вас не напишет снова.', [
    { text: 'Отмена', style: 'cancel' },
    { text: 'Скрыть', onPress: () => void alertOnFailure(hide()) },
  ]);
}

export function confirmClearHistory(view: ChatView) {
  const clear = async () => {
    view.store.setState({ errorLine: null });
    try {
      await clearHistory({ conversationId: view.chatId });
      const { returnToLiveTail, openConversation } = useMessageStore.getState();
      // If the user has scrolled far up, `openConversation` alone would keep the displayed messages.
      await returnToLiveTail(view.context());
      await openConversation(view.context());
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      view.store.setState({ errorLine: 'Не удалось очистить историю' });
    }
  };
  confirmAction(
    'Очистить историю?',
    'Сообщения исчезнут только у вас — у собеседника они останутся.',
    'Очистить',
    clear,
  );
}

export function confirmLeaveChat(view: ChatView, detail: ConversationDetail) {
  const leave = () => leaveGroup(detail).then(() => returnToListIfStillOpen(view));
  confirmLeaveGroup(detail, () =>
    alertOnFailure(leave(), (reason) => getLeaveOrDeleteError(reason, detail, 'leave')),
  );
}

export function confirmDeleteGroupChat(view: ChatView, detail: ConversationDetail) {
  const remove = async () => {
    try {
      await deleteGroup(detail);
      returnToListIfStillOpen(view);
    } catch (error) {
      if (!(error instanceof AccountChangedError)) toast(getLeaveOrDeleteError(error, detail, 'delete'));
    }
  };
  confirmDeleteGroup(detail, remove);
}
