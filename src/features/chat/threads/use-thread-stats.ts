import { useEffect } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { ownReadMark, useMessageStore } from '@/store/message-store';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { useChatView } from '../chat-view';
import { getInitialReadPosition, getThreadStats } from './thread-stats';
import type { ShownThreads } from './topic-view';

const NO_ROWS: MessageRow[] = [];

/** Tracks how far each topic of the open chat was read, once the loaded messages show what is unread. */
function useThreadMarks() {
  const { chatId } = useChatView();
  const timeline = useMessageStore((state) => state.byConversation[chatId]);
  const marks = useBotThreadReadStore((state) => state.byChat[chatId]);
  useEffect(() => {
    if (marks || !timeline || timeline.rows.length === 0 || timeline.unreadAnchorPending) return;
    // Rows from the middle of the history do not show what is unread.
    if (timeline.hasMoreNewer && !timeline.unreadAnchorSequence) return;
    useBotThreadReadStore
      .getState()
      .seed(chatId, ownReadMark(chatId) ?? getInitialReadPosition(timeline.rows, timeline));
  }, [marks, timeline, chatId]);
  return { rows: timeline?.rows ?? NO_ROWS, marks };
}

/** Returns how many messages are unread in each topic, and when it was last written in. */
export function useThreadStats({ topics }: Pick<ShownThreads, 'topics'>) {
  const { rows, marks } = useThreadMarks();
  return { rows, ...getThreadStats(rows, topics, marks) };
}

/** Keeps the read marks up to date where neither tabs nor a list of topics are displayed. Renders nothing. */
export function ThreadReadTracker() {
  useThreadMarks();
  return null;
}
