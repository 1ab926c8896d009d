import type { ConversationTimeline } from '@/model/types/timeline';
import { useConnectionStore } from '@/store/connection-store';
import { useMessageStore } from '@/store/message-store';
import { useChatView } from '../contract';
import { mayHaveOlder, type ShownThreads } from '../threads/topic-view';
import { usePageByPage } from './use-page-by-page';

const NOTHING_LOADED = { rows: [], isLoadingOlder: false };

/**
 * Loads more history as long as the chat, or its open topic, shows no message; true meanwhile. It is empty only once the
 * history was searched from its end to its start.
 */
export function useFirstRows(
  timeline: ConversationTimeline | undefined,
  isMissing: boolean,
  topics: ShownThreads,
  /** What is loaded around a message of another topic may hold none of this one. */
  isFinding = false,
): boolean {
  const view = useChatView();
  const isOnline = useConnectionStore((state) => state.isOnline);
  const isElsewhere = topics.isByTopic && timeline?.hasMoreNewer === true; // the newest ones are on the device
  const isWanted = isMissing && timeline !== undefined && (isElsewhere || mayHaveOlder(timeline, topics));
  // The newest messages of a chat come with its opening. All of them may have been deleted.
  const hasNewest = topics.isByTopic || (timeline !== undefined && timeline.rows.length > 0);
  const isBusy = isFinding || timeline?.isLoadingInitial || timeline?.unreadAnchorPending;
  const mustLoad = isWanted && hasNewest && !isBusy;
  const load = () => {
    const { returnToLiveTail, loadOlderHistory } = useMessageStore.getState();
    void (isElsewhere ? returnToLiveTail : loadOlderHistory)(view.context());
  };
  // Without a line as far as the device has them, and on from there when it is back.
  usePageByPage(timeline ?? NOTHING_LOADED, mustLoad && !isOnline, load);
  usePageByPage(timeline ?? NOTHING_LOADED, mustLoad && isOnline, load);
  return isWanted && (isElsewhere || isOnline);
}
