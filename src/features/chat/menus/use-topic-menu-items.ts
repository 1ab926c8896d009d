import { canManageTopic, useGroupTopicsStore } from '@/store/group-topics-store';
import type { ActionMenuItem } from '@/ui/action-menu';
import { useChatState, useChatView } from '../chat-view';
import { confirmDiscardRecording } from '../confirm-discard-recording';
import { buildTopicMenuItems, openTopicEditor } from '../threads/topic-actions';
import { useTopics } from '../threads/use-topics';

const OPEN_TOPIC_LABELS = {
  edit: 'Редактировать тему',
  close: 'Закрыть тему',
  reopen: 'Открыть тему',
  remove: 'Удалить тему',
};

/** Returns the first menu items of a group with topics. */
export function useTopicMenuItems(): ActionMenuItem[] {
  const view = useChatView();
  const { chatId } = view;
  const detail = useChatState((state) => state.detail);
  const { isEnabled, unified, openTopic } = useTopics();
  if (!isEnabled) return [];
  return [
    {
      icon: unified ? 'list' : 'message-circle',
      label: unified ? 'Просмотр по темам' : 'Единый чат',
      onPress: () =>
        confirmDiscardRecording(view, () => useGroupTopicsStore.getState().setUnified(chatId, !unified)),
    },
    { icon: 'edit', label: 'Создать тему', onPress: () => openTopicEditor(chatId) },
    ...(openTopic && canManageTopic(detail, openTopic)
      ? buildTopicMenuItems(chatId, openTopic, OPEN_TOPIC_LABELS)
      : []),
  ];
}
