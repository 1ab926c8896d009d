import { useEffect } from 'react';
import { GENERAL_TOPIC_TITLE } from '@/features/groups/topics/topic-order';
import type { GroupTopic } from '@/model/types/groups';
import type { LocalConversationRecord } from '@/storage/types';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';

/** Lists the topics of a group: the one with the newest message, the general one, then the others. */
export function formatTopicsLine(
  topics: readonly GroupTopic[],
  newestThreadId: string | null | undefined,
): string {
  const newestTopics = topics.filter(({ id }) => id === newestThreadId);
  const otherTopics = topics.filter(({ id }) => id !== newestThreadId);
  const general = { iconEmoji: null, title: GENERAL_TOPIC_TITLE };
  return [...newestTopics, general, ...otherTopics]
    .map(({ iconEmoji, title }) => `${iconEmoji || '#'} ${title}`)
    .join(', ');
}

/** Null for chats without topics, and until the topics have loaded. */
export function useTopicsLine({ conversationId, type, topicsMode }: LocalConversationRecord): string | null {
  const hasTopics = type === 'group' && Boolean(topicsMode);
  const topics = useGroupTopicsStore(({ byChat }) => (hasTopics ? byChat[conversationId] : undefined));
  const newestThreadId = useMessageStore(({ byConversation }) =>
    hasTopics ? byConversation[conversationId]?.rows[0]?.threadId : null,
  );
  useEffect(() => {
    const { byChat, load } = useGroupTopicsStore.getState();
    if (hasTopics && !byChat[conversationId]) void load(conversationId);
  }, [hasTopics, conversationId]);
  return topics?.length ? formatTopicsLine(topics, newestThreadId) : null;
}
