import { ownUserId } from '@/core/this-account';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import { getAppState } from '@/platform/app-state';
import { countStoredNewer } from '@/storage/messages';
import { awayArrivalKeys } from '../arriving/arrival-marks';
import { HISTORY_PAGE_SIZE } from '../constants';
import { keepReaderPlace } from '../opening/openings';
import { readUnread } from '../reading/own-marks';
import { messageState } from '../state';
import { compareSequences } from './chain';
import { newestDelivered } from './rows';
import { paintInTurn, rowsOf, storedRowsOf, timelineOf, updateTimeline } from './timelines';
import { buildRowsFromLocal, joinTail } from './window';

/** The end of a chat as it lies on the device. */

/** More new messages than this are not read to join the rows shown; the chat's end then stands alone. */
const MAX_JOINED_ARRIVALS = 400;

/** Notes what comes into the open chat while nobody looks at it. To be called before it is shown. */
function markUnseen(conversationId: string, rows: MessageRow[], away = getAppState() !== 'active'): void {
  if (!away || messageState.getState().activeConversationId !== conversationId) return;
  const top = newestDelivered(rowsOf(conversationId));
  for (const { key, sequence, isOwn, isDeleted } of rows) {
    if (sequence === null || isOwn || isDeleted) continue;
    if (!top || compareSequences(sequence, top.sequence) > 0) awayArrivalKeys.add(key);
  }
}

/** Brings the end of a chat that shows its newest messages up to date with the device, also over a hole. */
export async function showStoredTail(conversationId: string, away?: boolean): Promise<void> {
  const read = async () => {
    const shown = storedRowsOf(conversationId);
    const above = await countStoredNewer(conversationId, newestDelivered(shown)?.sequence ?? '0');
    const limit = above < MAX_JOINED_ARRIVALS ? Math.max(HISTORY_PAGE_SIZE, above + 1) : HISTORY_PAGE_SIZE;
    const tail = await buildRowsFromLocal(conversationId, limit, ownUserId());
    const isApart = joinTail(shown, tail) === null;
    const hasUnread = isApart && (await readUnread(conversationId, ownUserId())).count > 0;
    return { tail, above, hasUnread };
  };
  await paintInTurn(conversationId, read, ({ tail, above, hasUnread }) =>
    updateTimeline(conversationId, (timeline) => {
      if (timeline.hasMoreNewer) return null;
      const rows = joinTail(timeline.rows, tail);
      markUnseen(conversationId, rows ?? tail, away);
      // A chat that showed nothing takes any tail, also one that has more above it.
      if (rows) return { rows, hasMoreOlder: timeline.hasMoreOlder || above >= MAX_JOINED_ARRIVALS };
      const { activeConversationId, activeConversationAtBottom } = messageState.getState();
      const isReadingAbove =
        timeline.unreadAnchorSequence !== null ||
        (activeConversationId === conversationId && !activeConversationAtBottom);
      // Who reads further up, or has yet to read what came, keeps his place; the newest messages wait below.
      return isReadingAbove || hasUnread
        ? { hasMoreNewer: true, pendingNewerCount: above }
        : { rows: tail, hasMoreOlder: true };
    }),
  );
}

/** From wherever the reader is to the chat's newest messages. */
export async function returnToLiveTail({
  conversationId,
}: Pick<ConversationContext, 'conversationId'>): Promise<void> {
  if (timelineOf(conversationId)?.hasMoreNewer) await showTailAlone(conversationId);
}

/** In place of what the chat shows. */
export async function showTailAlone(conversationId: string): Promise<void> {
  keepReaderPlace(conversationId);
  await paintInTurn(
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
