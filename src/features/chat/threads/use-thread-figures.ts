import { useEffect } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { ownReadMark, useMessageStore } from '@/store/message-store';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { useChatView } from '../contract';
import { readBase, threadFigures } from './thread-figures';
import type { ShownThreads } from './topic-view';

const NO_ROWS: MessageRow[] = [];

/** How far the topics of the open chat were read. The marks begin as soon as messages tell from where. */
function useThreadMarks() {
  const { chatId } = useChatView();
  const timeline = useMessageStore((state) => state.byConversation[chatId]);
  const marks = useBotThreadReadStore((state) => state.byChat[chatId]);
  useEffect(() => {
    if (marks || !timeline || timeline.rows.length === 0 || timeline.unreadAnchorPending) return;
    // Somewhere in the middle nothing tells what was read.
    if (timeline.hasMoreNewer && !timeline.unreadAnchorSequence) return;
    const { seed, cover } = useBotThreadReadStore.getState();
    seed(chatId, readBase(timeline.rows, timeline));
    const readTo = ownReadMark(chatId);
    if (readTo !== null) cover(chatId, readTo);
  }, [marks, timeline, chatId]);
  return { rows: timeline?.rows ?? NO_ROWS, marks };
}

/** What waits in each topic. */
export function useThreadFigures({ topics }: Pick<ShownThreads, 'topics'>) {
  const { rows, marks } = useThreadMarks();
  return { rows, ...threadFigures(rows, topics, marks) };
}

/** Stands beside the messages, where nothing else may tell of their topics. Draws nothing. */
export function ThreadMarks() {
  useThreadMarks();
  return null;
}
