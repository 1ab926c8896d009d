import type { ConversationDetail, TopicsLayout } from '@/model/types/chats';
import type { ChatThread, GroupTopic } from '@/model/types/groups';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { ALL_TOPICS, TOPIC_LIST, type TopicSelection, topicKeyOf } from '@/store/group-topics-store';

export const hasTopics = (detail: ConversationDetail | null): boolean =>
  detail?.type === 'group' &&
  Boolean(detail.topicsEnabled) &&
  !detail.isChannel &&
  !detail.isDiscussionThread &&
  !detail.isSaved;

/** How a timeline is divided: into the topics of a group, or the threads of a bot. */
export interface ShownThreads {
  isEnabled: boolean;
  topics: readonly ChatThread[];
  view: TopicSelection;
  /** Only one topic, or the general thread, is displayed. */
  isByTopic: boolean;
  isBotChat: boolean;
  /** The next message to the bot starts a thread. */
  canCreate: boolean;
}

interface TopicViewOptions {
  layout: TopicsLayout;
  /** The user has chosen to see all topics as one chat. */
  unified: boolean;
  /** Undefined until the user has chosen. */
  selection: TopicSelection | undefined;
  topics: readonly GroupTopic[];
  wide: boolean;
}

/** Returns what a group with topics shows: a topic, the general thread (null), all messages or the list. */
export function resolveTopicView({
  layout,
  unified,
  selection,
  topics,
  wide,
}: TopicViewOptions): TopicSelection {
  if (unified) return ALL_TOPICS;
  const initial = layout === 'list' ? TOPIC_LIST : ALL_TOPICS;
  const selected = selection === undefined ? initial : selection;
  if (selected === ALL_TOPICS || selected === TOPIC_LIST) {
    if (layout === 'tabs') return ALL_TOPICS;
    return wide ? null : TOPIC_LIST;
  }
  return topicKeyOf(selected, topics);
}

export const isSingleTopic = (view: TopicSelection) => view !== ALL_TOPICS && view !== TOPIC_LIST;

/** Returns the rows of a topic, or of the general thread (null). */
export const filterRowsByTopic = (
  rows: MessageRow[],
  topicId: string | null,
  topics: readonly ChatThread[],
): MessageRow[] => rows.filter((row) => topicKeyOf(row.threadId, topics) === topicId);

/** Returns the rows being displayed. */
export const filterRowsByThread = (
  rows: MessageRow[],
  { isByTopic, view, topics }: ShownThreads,
): MessageRow[] => (isByTopic ? filterRowsByTopic(rows, view, topics) : rows);

export type OpenThread = Pick<ShownThreads, 'topics' | 'view'>;

/** Returns whether older messages may exist on the server. No message is older than its topic. */
export function mayHaveOlder({ rows, hasMoreOlder }: ConversationTimeline, openThread?: OpenThread): boolean {
  const topic = openThread?.topics.find(({ id }) => id === openThread.view);
  const oldest = rows.at(-1);
  return hasMoreOlder && !(topic && oldest && oldest.createdAt < topic.createdAt);
}
