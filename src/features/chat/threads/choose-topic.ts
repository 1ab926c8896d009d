import type { MessageRow } from '@/model/types/timeline';
import { ALL_TOPICS, type TopicSelection, topicKeyOf, useGroupTopicsStore } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../contract';
import { hasTopics, isOneTopic } from './topic-view';

export function chooseTopic(view: ChatView, topic: TopicSelection) {
  const { chatId } = view;
  const { unified, setUnified, select } = useGroupTopicsStore.getState();
  if (unified[chatId] && topic !== ALL_TOPICS) setUnified(chatId, false);
  select(chatId, topic);
  const { byConversation, returnToLiveTail } = useMessageStore.getState();
  // What was looked up in one topic says nothing about where another is read.
  if (byConversation[chatId]?.hasMoreNewer) void returnToLiveTail(view.context());
}

/** Opens the topic in which a message stands, if another one hides it. False where it is in view. */
export async function openTopicOf(
  { chatId, store }: ChatView,
  { threadId, messageId }: MessageRow,
  shown: TopicSelection,
): Promise<boolean> {
  if (!isOneTopic(shown)) return false;
  const { byChat, load, select } = useGroupTopicsStore.getState();
  if (!byChat[chatId]) await load(chatId);
  const topicId = topicKeyOf(threadId, useGroupTopicsStore.getState().byChat[chatId]);
  if (topicId === shown) return false;
  select(chatId, topicId);
  store.setState({ topicTarget: messageId });
  return true;
}

/** To which topic a new message belongs: the one on show, else none. */
export function threadOfNewMessage({ chatId, store }: ChatView): string | null {
  const { byChat, selection, unified } = useGroupTopicsStore.getState();
  if (!hasTopics(store.getState().detail) || unified[chatId]) return null;
  return byChat[chatId]?.find(({ id }) => id === selection[chatId])?.id ?? null;
}

/** Where the text in the composer is kept until it is sent: each topic has a draft of its own. */
export function draftPlace(view: ChatView): string {
  const topicId = threadOfNewMessage(view);
  return topicId ? `${view.chatId}/${topicId}` : view.chatId;
}
