import { useEffect } from 'react';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { MAIN_THREAD_KEY, useBotThreadReadStore } from '@/store/thread-read-store';
import { useChatView } from '../contract';
import { readBase, threadFigures } from './thread-figures';
import { isOneTopic } from './topic-view';
import type { Topics } from './use-topics';

const NO_ROWS: MessageRow[] = [];

/** What waits in each topic, and the marks that tell how far each was read. */
export function useThreadFigures({ topics, view }: Topics) {
  const { chatId } = useChatView();
  const timeline = useMessageStore((state) => state.byConversation[chatId]);
  const rows = timeline?.rows ?? NO_ROWS;
  const marks = useBotThreadReadStore((state) => state.byChat[chatId]);
  const figures = threadFigures(rows, topics, marks);

  const unreadCount = timeline?.unreadCount ?? 0;
  useEffect(() => {
    if (!marks && rows.length > 0) {
      useBotThreadReadStore.getState().seed(chatId, readBase(rows, unreadCount));
    }
  }, [marks, rows, unreadCount, chatId]);
  useEffect(() => {
    if (!marks || view === 'list') return;
    const { markRead } = useBotThreadReadStore.getState();
    const seen = isOneTopic(view) ? [view ?? MAIN_THREAD_KEY] : Object.keys(figures.lastActivity);
    for (const key of seen) markRead(chatId, key, figures.lastActivity[key] ?? 0);
  }, [marks, view, figures, chatId]);
  return { rows, ...figures };
}
