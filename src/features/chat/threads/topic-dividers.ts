import { isSameCalendarDay } from '@/model/times';
import type { MessageRow } from '@/model/types/timeline';
import { topicKeyOf } from '@/store/group-topics-store';
import type { ShownThreads } from './topic-view';

/** The dividers of a message while the messages of all topics are displayed together. */
export interface TopicDividers {
  /** The topic that starts with this message; null for the general thread or a bot's main stream. */
  startedTopicId?: string | null;
  /** Topics created before this message and after the one above it. */
  created: readonly string[];
  /** Topics that are newer than every message. */
  createdSince: readonly string[];
}

export const NO_TOPIC_DIVIDERS: TopicDividers = { created: [], createdSince: [] };

export const isSameTopicDividers = (a: TopicDividers, b: TopicDividers): boolean =>
  a === b ||
  (a.startedTopicId === b.startedTopicId &&
    a.created.join() === b.created.join() &&
    a.createdSince.join() === b.createdSince.join());

/** Returns the dividers of the rows that have any. `rows` are newest first. */
export function getTopicDividers(
  rows: MessageRow[],
  { topics, isBotChat }: Pick<ShownThreads, 'topics' | 'isBotChat'>,
): ReadonlyMap<MessageRow, TopicDividers> {
  const dividers = new Map<MessageRow, TopicDividers>();
  const addDivider = (row: MessageRow, divider: Partial<TopicDividers>) =>
    dividers.set(row, { ...NO_TOPIC_DIVIDERS, ...dividers.get(row), ...divider });

  rows.forEach((row, index) => {
    if (row.systemNoticeType) return;
    const olderRow = rows[index + 1];
    const topicId = topicKeyOf(row.threadId, topics);
    const isAfterNotice = Boolean(olderRow?.systemNoticeType);
    const isOtherTopic = topicKeyOf(olderRow?.threadId, topics) !== topicId;
    // A bot's main stream has no divider at the start of the chat.
    const startsTopic = isBotChat
      ? isOtherTopic && !isAfterNotice
      : !olderRow || isAfterNotice || isOtherTopic || !isSameCalendarDay(olderRow.createdAt, row.createdAt);
    if (startsTopic) addDivider(row, { startedTopicId: topicId });
  });

  const [newest] = rows;
  const oldest = rows.at(-1);
  if (!newest || !oldest) return dividers;
  for (const { id, createdAt } of topics) {
    const time = Date.parse(createdAt);
    if (!(time >= Date.parse(oldest.createdAt))) continue; // also skips invalid dates
    // The user's own message has this device's time until it is sent, which may be before its topic.
    const nextRow = rows.findLast((row) => row.threadId === id || Date.parse(row.createdAt) >= time);
    if (nextRow) addDivider(nextRow, { created: [...(dividers.get(nextRow)?.created ?? []), id] });
    else addDivider(newest, { createdSince: [...(dividers.get(newest)?.createdSince ?? []), id] });
  }
  return dividers;
}
