import { GENERAL_TOPIC_TITLE } from '@/features/groups/topics/topic-order';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { useChatState, useChatView } from '../chat-view';
import { useCanAnnounce } from '../sends/announce';
import { getThreadForNewMessage } from '../threads/choose-topic';
import { useTopics } from '../threads/use-topics';

/** Names the topic being written to, or warns that everyone in the space will be notified. */
export function usePlaceholder(): string {
  const view = useChatView();
  const { isEnabled } = useTopics();
  const replyToId = useChatState(({ replyTarget }) => replyTarget?.messageId);
  const title = useGroupTopicsStore(({ byChat }) => {
    const topicId = getThreadForNewMessage(view, replyToId);
    return byChat[view.chatId]?.find(({ id }) => id === topicId)?.title;
  });
  if (useCanAnnounce()) return 'Уведомление всем участникам';
  return isEnabled ? `Написать в ${title ?? GENERAL_TOPIC_TITLE}` : 'Сообщение';
}
