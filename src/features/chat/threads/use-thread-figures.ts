import { useEffect } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { TOPIC_LIST } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { MAIN_THREAD_KEY, useBotThreadReadStore } from '@/store/thread-read-store';
import { useChatView } from '../contract';
import { readBase, threadFigures } from './thread-figures';
import { isOneTopic, type ShownThreads } from './topic-view';

const NO_ROWS: MessageRow[] = [];

/** What waits in each topic. */
export function useThreadFigures({ topics }: Pick<ShownThreads, 'topics'>) {
  const { chatId } = useChatView();
  const timeline = useMessageStore((state) => state.byConversation[chatId]);
  const rows = timeline?.rows ?? NO_ROWS;
  const marks = useBotThreadReadStore((state) => state.byChat[chatId]);
  useEffect(() => {
    if (marks || !timeline || timeline.rows.length === 0 || timeline.unreadAnchorPending) return;
    // Somewhere in the middle nothing tells what was read.
    if (timeline.hasMoreNewer && !timeline.unreadAnchorSequence) return;
    useBotThreadReadStore.getState().seed(chatId, readBase(timeline.rows, timeline));
  }, [marks, timeline, chatId]);
  return { rows, marks, ...threadFigures(rows, topics, marks) };
}

/** Stands beside the messages, and notes how far each topic is read. Draws nothing. */
export function TopicReading({ topics: { topics, view } }: { topics: ShownThreads }) {
  const { chatId } = useChatView();
  const { marks, lastActivity } = useThreadFigures({ topics });
  useEffect(() => {
    if (!marks || view === TOPIC_LIST) return;
    const { markRead } = useBotThreadReadStore.getState();
    const seen = isOneTopic(view) ? [view ?? MAIN_THREAD_KEY] : Object.keys(lastActivity);
    for (const key of seen) markRead(chatId, key, lastActivity[key] ?? 0);
  }, [marks, view, lastActivity, chatId]);
  return null;
}
