import { useEffect } from 'react';
import { TOPIC_COLUMN_WIDTH } from '@/features/groups/topics/group-topic-list';
import type { GroupTopic } from '@/model/types/groups';
import { onBackOnline } from '@/session/server-events';
import { useDraftStore } from '@/store/draft-store';
import { ALL_TOPICS, TOPIC_LIST, useGroupTopicsStore } from '@/store/group-topics-store';
import { CHAT_PANE_MIN_WIDTH, useWideLayout, useWidePaneWidth } from '@/ui/wide-layout';
import { type ChatViewState, useChatState, useChatView } from '../chat-view';
import { chooseTopic } from './choose-topic';
import { hasTopics, isSingleTopic, resolveTopicView } from './topic-view';

const NO_TOPICS: readonly GroupTopic[] = [];

/** Returns the topics of the open chat, and which of them are displayed. */
export function useTopics() {
  const { chatId } = useChatView();
  const chatWidth = useWidePaneWidth() - TOPIC_COLUMN_WIDTH;
  const wide = useWideLayout() && chatWidth >= CHAT_PANE_MIN_WIDTH;
  const isEnabled = useChatState(({ detail }) => hasTopics(detail));
  const layout = useChatState(({ detail }) => (detail?.topicsLayout === 'list' ? 'list' : 'tabs'));
  const topics = useGroupTopicsStore((state) => (isEnabled && state.byChat[chatId]) || NO_TOPICS);
  const unified = useGroupTopicsStore((state) => state.unified[chatId] ?? false);
  const selection = useGroupTopicsStore((state) => state.selection[chatId]);
  const view = isEnabled ? resolveTopicView({ layout, unified, selection, topics, wide }) : ALL_TOPICS;
  const isByTopic = isSingleTopic(view);
  const openTopic = isByTopic ? (topics.find(({ id }) => id === view) ?? null) : null;
  return {
    isEnabled,
    topics,
    unified,
    view,
    isByTopic,
    // The timeline needs these two for the threads of bots.
    isBotChat: false,
    canCreate: false,
    /** Null for the general thread, and while all topics are displayed. */
    openTopic,
    hasTabs: isEnabled && !unified && layout === 'tabs',
    /** The list of topics is beside the messages. */
    hasColumn: isEnabled && !unified && layout === 'list' && wide,
    /** The topic fills the screen, with the list of topics behind it. */
    hasHeader: isEnabled && !unified && layout === 'list' && !wide && isByTopic,
  };
}

export type Topics = ReturnType<typeof useTopics>;

export function useLoadTopics() {
  const { chatId, store } = useChatView();
  const isEnabled = useChatState(({ detail }) => hasTopics(detail));
  useEffect(() => {
    if (!isEnabled) return;
    const { load } = useGroupTopicsStore.getState();
    void load(chatId);
    // The store refreshes the topics of all chats one after another, but the open chat cannot wait.
    return onBackOnline(() => {
      const mayHaveChanged = chatId in useGroupTopicsStore.getState().byChat;
      return load(chatId, mayHaveChanged);
    });
  }, [isEnabled, chatId]);

  // When a group disables topics, their drafts move to the general thread before its composer reads them.
  useEffect(() => {
    const moveDrafts = ({ detail }: ChatViewState) => {
      if (detail?.topicsEnabled === false) useDraftStore.getState().moveDraftsOfRemovedTopics(chatId, []);
    };
    moveDrafts(store.getState());
    return store.subscribe((state, previous) => {
      if (state.detail !== previous.detail) moveDrafts(state);
    });
  }, [chatId, store]);
}

/** Returns from a topic that fills the screen to the list of topics. Null elsewhere. */
export function useReturnToTopics(): (() => void) | null {
  const view = useChatView();
  return useTopics().hasHeader ? () => chooseTopic(view, TOPIC_LIST) : null;
}
