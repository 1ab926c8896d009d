import { listGroupTopics } from '@/api/group-topics-api';
import { createAccountStore } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import { onChatKeysChanged } from '@/crypto/chat-keys';
import type { MemberRole } from '@/model/types/chats';
import type { GroupTopic } from '@/model/types/groups';
import { onChannelEvent, onServerEvent } from '@/session/server-events';
import { forEachConcurrent } from '@/tools/for-each-concurrent';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { useDraftStore } from './draft-store';

/** A topic, the general thread (null), the messages of all topics, or the list of topics instead. */
export type TopicSelection = string | null;
export const ALL_TOPICS = 'all';
export const TOPIC_LIST = 'list';

/**
 * Some users have hundreds of groups with topics. Loading all at once would delay what they are waiting for.
 */
const MAX_CONCURRENT_LISTS = 3;

interface GroupTopicsState {
  /** By chat, in the server's order. Chats that were never loaded have no entry. */
  byChat: Readonly<Record<string, readonly GroupTopic[]>>;
  selection: Readonly<Record<string, TopicSelection>>;
  /** Chats whose topics are displayed as a single conversation. */
  unified: Readonly<Record<string, boolean>>;
  /**
   * Never rejects. Concurrent callers share one load, which starts over if the topics change in the meantime.
   * A change only reloads topics that have been loaded before.
   */
  load(chatId: string, hasChanged?: boolean): Promise<void>;
  setTopics(chatId: string, topics: readonly GroupTopic[]): void;
  upsert(chatId: string, topic: GroupTopic): void;
  remove(chatId: string, topicId: string): void;
  select(chatId: string, selection: TopicSelection): void;
  setUnified(chatId: string, unified: boolean): void;
}

export const useGroupTopicsStore = createAccountStore<GroupTopicsState>((set, get) => {
  const responseGuard = createStaleResponseGuard();
  const loads = new Map<string, Promise<void>>();

  const storeTopics = (chatId: string, topics: readonly GroupTopic[]) =>
    set(({ byChat }) => ({ byChat: { ...byChat, [chatId]: topics } }));

  /** Drafts of topics that no longer exist move to the general thread. */
  function replaceTopics(chatId: string, topics: readonly GroupTopic[]) {
    // First, so that the general thread already has the draft when the topic disappears.
    useDraftStore.getState().moveDraftsOfRemovedTopics(
      chatId,
      topics.map(({ id }) => id),
    );
    storeTopics(chatId, topics);
  }

  return {
    byChat: {},
    selection: {},
    unified: {},

    load(chatId, hasChanged = false) {
      if (hasChanged) responseGuard.invalidate(chatId);
      const runningLoad = loads.get(chatId);
      if (runningLoad) return runningLoad;
      if (hasChanged && !get().byChat[chatId]) return Promise.resolve();
      const load = responseGuard
        .request(
          () => listGroupTopics(chatId),
          (topics) => replaceTopics(chatId, topics),
          chatId,
        )
        .catch(() => {}) // the previous list stays
        .finally(() => loads.delete(chatId));
      loads.set(chatId, load);
      return load;
    },
    setTopics(chatId, topics) {
      responseGuard.invalidate(chatId);
      replaceTopics(chatId, topics);
    },
    upsert(chatId, topic) {
      const topics = get().byChat[chatId] ?? [];
      const isUpdate = topics.some(({ id }) => id === topic.id);
      responseGuard.invalidate(chatId);
      storeTopics(
        chatId,
        isUpdate ? topics.map((other) => (other.id === topic.id ? topic : other)) : [...topics, topic],
      );
    },
    remove(chatId, topicId) {
      const topics = get().byChat[chatId] ?? [];
      get().setTopics(
        chatId,
        topics.filter(({ id }) => id !== topicId),
      );
      if (get().selection[chatId] === topicId) get().select(chatId, null);
    },
    select: (chatId, value) => set(({ selection }) => ({ selection: { ...selection, [chatId]: value } })),
    setUnified: (chatId, value) => set(({ unified }) => ({ unified: { ...unified, [chatId]: value } })),
  };
});

const reloadAfterChange = (chatId: string) =>
  useGroupTopicsStore.getState().load(chatId, /* hasChanged */ true);

onServerEvent('conversation.topics_changed', ({ conversationId }) => void reloadAfterChange(conversationId));

// Nothing reported the changes to these lists while the device was disconnected.
onChannelEvent('connected', () => {
  const chatIds = Object.keys(useGroupTopicsStore.getState().byChat);
  void forEachConcurrent(chatIds, MAX_CONCURRENT_LISTS, reloadAfterChange);
});

// Until the key arrives, every topic has the same name.
onChatKeysChanged((chatId) => {
  if (chatId) void reloadAfterChange(chatId);
});

type Membership = { myRole?: MemberRole | null } | null;

export const canManageTopic = (chat: Membership, { createdBy }: GroupTopic): boolean =>
  createdBy === ownUserId() || chat?.myRole === 'OWNER' || chat?.myRole === 'ADMIN';

export const canWriteInTopic = (chat: Membership, topic: GroupTopic): boolean =>
  !topic.closed || canManageTopic(chat, topic);

/** Null for messages without a known topic. */
export const topicKeyOf = (
  topicId: string | null | undefined,
  topics: readonly Pick<GroupTopic, 'id'>[] | undefined,
): string | null => (topicId && topics?.some(({ id }) => id === topicId) ? topicId : null);
