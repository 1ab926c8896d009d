import type { ConversationContext, ConversationTimeline } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { mayHaveOlder, type OpenThread } from '../threads/topic-view';
import type { ViewportReport } from './timeline-list-types';

/** More history loads when the user is this close to its edge. */
const LOAD_AHEAD_VIEWPORTS = 2.5;

const MIN_PAGE_ROWS = 30;
const MAX_PAGE_ROWS = 100;
/** For a view with too few messages to estimate their height. */
const DEFAULT_PAGE_ROWS = 40;
const MIN_MEASURED_ROWS = 5;

/** Returns how many messages fill two viewports. */
export function historyPageLimit({ height, visible }: Pick<ViewportReport, 'height' | 'visible'>): number {
  if (visible.length < MIN_MEASURED_ROWS || height === 0) return DEFAULT_PAGE_ROWS;
  const averageHeight = visible.reduce((sum, { top, bottom }) => sum + bottom - top, 0) / visible.length;
  return Math.min(MAX_PAGE_ROWS, Math.max(MIN_PAGE_ROWS, Math.ceil((2 * height) / averageHeight)));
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
  const loadDistance = report.height * LOAD_AHEAD_VIEWPORTS;
  const isNear = report.toStart < loadDistance && mayHaveOlder(timeline, openThread);
  // The read mark belongs to the whole chat: finding it may take messages from before the open topic began.
  const shouldLoadOlder = isNear || (needsOlderHistory && !isUnreadSearchOver(timeline));
  if (shouldLoadOlder && !timeline.isLoadingOlder) {
    const limit = historyPageLimit(report);
    void store
      .loadOlderHistory(context, { limit })
      .then(() => store.prefetchOlderHistory(context, { rowsAhead: 2 * limit }));
  }
  if (report.toEnd < loadDistance && timeline.hasMoreNewer && !timeline.isLoadingNewer) {
    void store.loadNewerHistory(context);
  }
}
