import type { MessageRow } from '@/model/types/timeline';
import { draftKeyFor } from '@/store/draft-store';
import {
  ALL_TOPICS,
  canWriteInTopic,
  type TopicSelection,
  topicKeyOf,
  useGroupTopicsStore,
} from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { confirmDiscardRecording } from '../confirm-discard-recording';
import { findBotThread, getOpenBotThread } from './bot-threads';
import { hasTopics, isSingleTopic, resolveTopicView } from './topic-view';

/** Opens a thread or, with null, the messages of all threads. */
export function chooseBotThread(view: ChatView, openBotThread: string | null) {
  confirmDiscardRecording(view, () => {
    view.store.setState({ openBotThread });
    showNewest(view);
  });
}

export function chooseTopic(view: ChatView, topic: TopicSelection) {
  const { chatId } = view;
  confirmDiscardRecording(view, () => {
    const { unified, setUnified, select } = useGroupTopicsStore.getState();
    if (unified[chatId] && topic !== ALL_TOPICS) setUnified(chatId, false);
    select(chatId, topic);
    showNewest(view);
  });
}

function showNewest(view: ChatView) {
  view.store.setState({ unreadAnchorKey: null }); // the unread divider belonged to the previous topic
  const { byConversation, returnToLiveTail } = useMessageStore.getState();
  // The loaded history may surround a message that was looked up in the previous topic.
  if (byConversation[view.chatId]?.hasMoreNewer) void returnToLiveTail(view.context());
}

/** Opens the topic of a message if a different one hides it. Returns false if the message is in view. */
export async function openTopicOf(
  view: ChatView,
  { threadId, messageId }: MessageRow,
  currentTopic: TopicSelection,
): Promise<boolean> {
  if (!isSingleTopic(currentTopic)) return false;
  const { chatId, store } = view;
  if (getOpenBotThread(view)) {
    if (threadId === currentTopic) return false;
    store.setState({ openBotThread: threadId ?? null, pendingJumpTarget: messageId });
    return true;
  }
  const { byChat, load, select } = useGroupTopicsStore.getState();
  if (!byChat[chatId]) await load(chatId);
  const topicId = topicKeyOf(threadId, useGroupTopicsStore.getState().byChat[chatId]);
  if (topicId === currentTopic) return false;
  select(chatId, topicId);
  store.setState({ pendingJumpTarget: messageId });
  return true;
}

/**
 * Returns the topic or bot thread of a new message: the one being displayed, if any. While all are displayed,
 * a reply stays with its original message, unless the user cannot write in that topic.
 */
export function getThreadForNewMessage(view: ChatView, replyToId: string | null = null): string | null {
  const { chatId, store } = view;
  const rows = replyToId ? useMessageStore.getState().byConversation[chatId]?.rows : undefined;
  const replyThreadId = rows?.find(({ messageId }) => messageId === replyToId)?.threadId;
  const { detail } = store.getState();
  if (!hasTopics(detail)) return getOpenBotThread(view) ?? findBotThread(view, replyThreadId);
  const { byChat, selection, unified } = useGroupTopicsStore.getState();
  const topics = byChat[chatId] ?? [];
  const currentTopic = resolveTopicView({
    layout: detail?.topicsLayout === 'list' ? 'list' : 'tabs',
    unified: unified[chatId] ?? false,
    selection: selection[chatId],
    topics,
    wide: true, // the list of topics has no composer
  });
  if (currentTopic !== ALL_TOPICS) return currentTopic;
  const topic = topics.find(({ id }) => id === replyThreadId);
  return topic && canWriteInTopic(detail, topic) ? topic.id : null;
}

/** Returns the key of the composer's draft. Each topic has its own. */
export const getDraftKey = (view: ChatView): string => draftKeyFor(view.chatId, getThreadForNewMessage(view));
