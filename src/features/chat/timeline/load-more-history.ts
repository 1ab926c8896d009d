import type { ConversationContext, ConversationTimeline } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { mayHaveOlder, type OpenThread } from '../threads/topic-view';
import type { ViewportReport } from './timeline-list-types';

/** In viewport heights. More history loads when the user is this close to its edge. */
const PAGE_AHEAD = 2.5;

/** Returns how many messages fill two viewports. */
export function historyPageLimit({ height, visible }: Pick<ViewportReport, 'height' | 'visible'>): number {
  if (visible.length < 5 || height === 0) return 40;
  const average = visible.reduce((sum, { top, bottom }) => sum + bottom - top, 0) / visible.length;
  return Math.min(100, Math.max(30, Math.ceil((2 * height) / average)));
}

/** The maximum number of rows loaded to find the first unread message of a topic, wherever the user is. */
const UNREAD_SEARCH_ROWS = 800;

/**
 * Returns whether the search for older unread messages has ended: the oldest loaded one counts as the first.
 */
export const isUnreadSearchOver = ({
  rows,
  hasMoreOlder,
}: Pick<ConversationTimeline, 'rows' | 'hasMoreOlder'>) => !hasMoreOlder || rows.length >= UNREAD_SEARCH_ROWS;

export function loadMoreHistory(
  context: ConversationContext,
  report: ViewportReport,
  openThread?: OpenThread,
  needsOlderHistory = false,
) {
  const store = useMessageStore.getState();
  const timeline = store.byConversation[context.conversationId];
  if (!timeline) return;
  const ahead = report.height * PAGE_AHEAD;
  const isNear = report.toStart < ahead && mayHaveOlder(timeline, openThread);
  // How far a chat was read may only become clear above the start of the open topic.
  const shouldLoadOlder = isNear || (needsOlderHistory && !isUnreadSearchOver(timeline));
  if (shouldLoadOlder && !timeline.isLoadingOlder) {
    const limit = historyPageLimit(report);
    void store
      .loadOlderHistory(context, { limit })
      .then(() => store.prefetchOlderHistory(context, { rowsAhead: 2 * limit }));
  }
  if (report.toEnd < ahead && timeline.hasMoreNewer && !timeline.isLoadingNewer) {
    void store.loadNewerHistory(context);
  }
}
