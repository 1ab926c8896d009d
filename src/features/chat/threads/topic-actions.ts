import { router } from 'expo-router';
import { deleteGroupTopic, updateGroupTopic } from '@/api/group-topics-api';
import { AccountChangedError } from '@/core/current-account';
import type { GroupTopic } from '@/model/types/groups';
import { appAlert, confirmAction } from '@/store/alert-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import type { ActionMenuItem } from '@/ui/action-menu';

/** Opens the editor for a topic, or for a new one. */
export const openTopicEditor = (chatId: string, topic?: GroupTopic) =>
  router.push({ pathname: '/group/topic-edit', params: topic ? { chatId, topicId: topic.id } : { chatId } });

async function setClosed(chatId: string, { id }: GroupTopic, closed: boolean) {
  try {
    useGroupTopicsStore.getState().upsert(chatId, await updateGroupTopic(chatId, id, { closed }));
  } catch (error) {
    if (error instanceof AccountChangedError) return;
    appAlert(closed ? 'Не получилось закрыть тему' : 'Не получилось открыть тему');
  }
}

function confirmDeletion(chatId: string, { id, title }: GroupTopic) {
  const remove = async () => {
    try {
      await deleteGroupTopic(chatId, id);
      useGroupTopicsStore.getState().remove(chatId, id);
    } catch (error) {
      if (error instanceof AccountChangedError) return;
      appAlert('Не получилось удалить тему');
    }
  };
  const message = 'Сообщения не удалятся — они будут видны в General.';
  confirmAction(`Удалить тему «${title}»?`, message, 'Удалить', remove);
}

interface TopicItemLabels {
  edit: string;
  close: string;
  reopen: string;
  remove: string;
}

/** Builds the menu for users who can manage the topic. */
export const buildTopicMenuItems = (
  chatId: string,
  topic: GroupTopic,
  labels: TopicItemLabels,
): ActionMenuItem[] => [
  { icon: 'edit-2', label: labels.edit, onPress: () => openTopicEditor(chatId, topic) },
  {
    icon: topic.closed ? 'unlock' : 'lock',
    label: topic.closed ? labels.reopen : labels.close,
    onPress: () => void setClosed(chatId, topic, !topic.closed),
  },
  {
    icon: 'trash-2',
    label: labels.remove,
    destructive: true,
    onPress: () => confirmDeletion(chatId, topic),
  },
];
