import type { ChatThread, GroupTopic } from '@/model/types/groups';
import { MAIN_THREAD_KEY } from '@/store/thread-read-store';

export const GENERAL_TOPIC_TITLE = 'General';

/** Keyed by topic id; the general thread has its own key. */
export type ByThread<Value> = Readonly<Record<string, Value>>;

export interface ThreadLastMessage {
  /** "Вы", or the sender's name. */
  author: string;
  text: string;
  /** Timestamp in milliseconds. */
  at: number;
}

const parseTime = (time: string) => Date.parse(time) || 0;

/** Sorts by latest activity, newest first. */
export const sortByActivity = <Topic extends ChatThread>(
  topics: readonly Topic[],
  lastActivity: ByThread<number>,
): Topic[] => {
  const getActivityTime = (topic: Topic) => lastActivity[topic.id] ?? parseTime(topic.createdAt);
  return [...topics].sort((a, b) => getActivityTime(b) - getActivityTime(a));
};

export interface ThreadRow {
  key: string;
  /** Null for the general thread. */
  topic: GroupTopic | null;
  lastMessage?: ThreadLastMessage;
}

export function listThreadRows(
  topics: readonly GroupTopic[],
  lastMessages: ByThread<ThreadLastMessage>,
): ThreadRow[] {
  const rows: ThreadRow[] = [null, ...topics].map((topic) => {
    const key = topic?.id ?? MAIN_THREAD_KEY;
    return { key, topic, lastMessage: lastMessages[key] };
  });
  const getActivityTime = ({ topic, lastMessage }: ThreadRow) =>
    lastMessage?.at ?? (topic ? parseTime(topic.createdAt) : 0);
  return rows.sort((a, b) => getActivityTime(b) - getActivityTime(a));
}
