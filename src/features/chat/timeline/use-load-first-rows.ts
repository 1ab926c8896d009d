import type { ConversationTimeline } from '@/model/types/timeline';
import { useConnectionStore } from '@/store/connection-store';
import { useMessageStore } from '@/store/message-store';
import { useChatView } from '../chat-view';
import { mayHaveOlder, type ShownThreads } from '../threads/topic-view';
import { useLoadPageByPage } from './use-load-page-by-page';

const NOTHING_LOADED = { rows: [], isLoadingOlder: false };

/**
 * Loads more history until the chat, or its open topic, has a message to display; returns true meanwhile. A
 * chat is empty only once its whole history was searched.
 */
export function useLoadFirstRows(
  timeline: ConversationTimeline | undefined,
  hasNoRows: boolean,
  topics: ShownThreads,
  /** A jump is loading the history around a message, perhaps of another topic. This waits for it. */
  isLocatingMessage = false,
): boolean {
  const view = useChatView();
  const isOnline = useConnectionStore((state) => state.isOnline);
  // The newest messages are on the device.
  const isAwayFromEnd = topics.isByTopic && timeline?.hasMoreNewer === true;
  const needsRows = hasNoRows && timeline !== undefined && (isAwayFromEnd || mayHaveOlder(timeline, topics));
  // The newest messages load when the chat opens. All of them may have been deleted.
  const hasNewest = topics.isByTopic || (timeline !== undefined && timeline.rows.length > 0);
  const isBusy = isLocatingMessage || timeline?.isLoadingInitial || timeline?.unreadAnchorPending;
  const mustLoad = needsRows && hasNewest && !isBusy;
  const load = () => {
    const { returnToLiveTail, loadOlderHistory } = useMessageStore.getState();
    if (isAwayFromEnd) void returnToLiveTail(view.context());
    else void loadOlderHistory(view.context());
  };
  // Offline, load what the device has, and continue from there once back online.
  useLoadPageByPage(timeline ?? NOTHING_LOADED, mustLoad && !isOnline, load);
  useLoadPageByPage(timeline ?? NOTHING_LOADED, mustLoad && isOnline, load);
  return needsRows && (isAwayFromEnd || isOnline);
}
