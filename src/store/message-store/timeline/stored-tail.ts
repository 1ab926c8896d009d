/** The end of a chat as stored on the device. */
import { ownUserId } from '@/core/current-account';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import { getAppState } from '@/platform/app-state';
import { countNewerMessages } from '@/storage/messages';
import { awayArrivalKeys } from '../arriving/message-marks';
import { HISTORY_PAGE_SIZE } from '../constants';
import { preserveScrollPosition } from '../opening/openings';
import { loadUnreadState } from '../reading/own-read-marks';
import { messageState } from '../state';
import { compareSequences } from './chain';
import { newestDelivered } from './rows';
import { readAndPaint, rowsOf, storedRowsOf, timelineOf, updateTimeline } from './timelines';
import { buildRowsFromLocal, mergeTail } from './window';

/**
 * If there are more new messages than this, they are not joined with the displayed rows: the end of the chat
 * is shown alone.
 */
const MAX_MERGED_ARRIVALS = 400;

/**
 * Records what reaches the open chat while no one is looking at it. Call it before the messages are shown.
 */
function recordAwayArrivals(
  conversationId: string,
  rows: MessageRow[],
  isAway = getAppState() !== 'active',
): void {
  if (!isAway || messageState.getState().activeConversationId !== conversationId) return;
  const newestDisplayed = newestDelivered(rowsOf(conversationId));
  for (const { key, sequence, isOwn, isDeleted } of rows) {
    if (sequence === null || isOwn || isDeleted) continue;
    if (!newestDisplayed || compareSequences(sequence, newestDisplayed.sequence) > 0)
      awayArrivalKeys.add(key);
  }
}

/** Updates a chat that shows its newest messages from what is stored, even across a gap. */
export async function showStoredTail(conversationId: string, isAway?: boolean): Promise<void> {
  const read = async () => {
    const displayedRows = storedRowsOf(conversationId);
    const newerCount = await countNewerMessages(
      conversationId,
      newestDelivered(displayedRows)?.sequence ?? '0',
    );
    const limit =
      newerCount < MAX_MERGED_ARRIVALS ? Math.max(HISTORY_PAGE_SIZE, newerCount + 1) : HISTORY_PAGE_SIZE;
    const tail = await buildRowsFromLocal(conversationId, limit, ownUserId());
    const hasGap = mergeTail(displayedRows, tail) === null;
    const hasUnread = hasGap && (await loadUnreadState(conversationId, ownUserId())).count > 0;
    return { tail, newerCount, hasUnread };
  };
  await readAndPaint(conversationId, read, ({ tail, newerCount, hasUnread }) =>
    updateTimeline(conversationId, (timeline) => {
      if (timeline.hasMoreNewer) return null;
      const rows = mergeTail(timeline.rows, tail);
      recordAwayArrivals(conversationId, rows ?? tail, isAway);
      // A chat that showed nothing accepts any tail, even if there is more above it.
      if (rows) return { rows, hasMoreOlder: timeline.hasMoreOlder || newerCount >= MAX_MERGED_ARRIVALS };
      const { activeConversationId, activeConversationAtBottom } = messageState.getState();
      const isReadingAbove =
        timeline.unreadAnchorSequence !== null ||
        (activeConversationId === conversationId && !activeConversationAtBottom);
      // A user who is reading further up, or has not read the new messages yet, keeps their position; the
      // newest messages wait below.
      return isReadingAbove || hasUnread
        ? { hasMoreNewer: true, pendingNewerCount: newerCount }
        : { rows: tail, hasMoreOlder: true };
    }),
  );
}

/** Returns from any position to the chat's newest messages. */
export async function returnToLiveTail({
  conversationId,
}: Pick<ConversationContext, 'conversationId'>): Promise<void> {
  if (timelineOf(conversationId)?.hasMoreNewer) await resetToTail(conversationId);
}

/** Replaces what the chat shows with its newest messages. */
export async function resetToTail(conversationId: string): Promise<void> {
  preserveScrollPosition(conversationId);
  await readAndPaint(
    conversationId,
    () => buildRowsFromLocal(conversationId, HISTORY_PAGE_SIZE, ownUserId()),
    (rows) =>
      updateTimeline(conversationId, () => ({
        rows,
        hasMoreOlder: true,
        hasMoreNewer: false,
        pendingNewerCount: 0,
        isLoadingNewer: false,
        unreadAnchorSequence: null,
        unreadAnchorPending: false,
      })),
  );
}
