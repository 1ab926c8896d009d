import { ownUserId } from '@/core/this-account';
import type { ConversationContext, MessageRow } from '@/model/types/timeline';
import { countStoredNewer, readShownMessages } from '@/storage/messages';
import { HISTORY_PAGE_SIZE } from './constants';
import { overtakeOpening } from './openings';
import { readUnread } from './read';
import { newestDelivered } from './rows';
import { messageState } from './state';
import { rowsOf, timelineOf, updateRows, updateTimeline } from './timelines';
import { buildRowsFromLocal, joinTail, toRow } from './window';

/** Rows that changed while a reading was under way may be newer than it: then it is read once more. */
const MAX_READINGS = 6;

/** More new messages than this are not read to join the rows shown; the chat's end then stands alone. */
const MAX_JOINED_ARRIVALS = 400;

export async function readAndPaint<T>(
  conversationId: string,
  read: () => Promise<T>,
  paint: (result: T) => void,
): Promise<T> {
  for (let reading = 1; ; reading++) {
    const rows = timelineOf(conversationId)?.rows;
    const result = await read();
    if (reading < MAX_READINGS && timelineOf(conversationId)?.rows !== rows) continue;
    paint(result);
    return result;
  }
}

/** Rows that the chat shows, as they lie on the device now. */
export async function renewRows(conversationId: string, messageIds: string[]): Promise<void> {
  await readAndPaint(
    conversationId,
    () => readShownMessages(messageIds),
    (current) => {
      const rows = new Map(current.map((message) => [message.messageId, toRow(message, ownUserId())]));
      updateRows(conversationId, (row) => {
        const next = rows.get(row.key);
        return next && next.decodeStatus !== 'pending' ? next : row;
      });
    },
  );
}

/** Brings the end of a chat that shows its newest messages up to date with the device. */
export async function showStoredTail(
  conversationId: string,
  beforeShown?: (rows: MessageRow[]) => void,
): Promise<void> {
  await readAndPaint(
    conversationId,
    async () => {
      const newest = newestDelivered(rowsOf(conversationId));
      const above = newest ? await countStoredNewer(conversationId, newest.sequence) : 0;
      const limit = above < MAX_JOINED_ARRIVALS ? Math.max(HISTORY_PAGE_SIZE, above + 1) : HISTORY_PAGE_SIZE;
      const tail = await buildRowsFromLocal(conversationId, limit, ownUserId());
      const isApart = joinTail(rowsOf(conversationId), tail) === null;
      const hasUnread = isApart && (await readUnread(conversationId, ownUserId())).count > 0;
      return { tail, above, hasUnread };
    },
    ({ tail, above, hasUnread }) =>
      updateTimeline(conversationId, (timeline) => {
        if (timeline.hasMoreNewer) return null;
        const rows = joinTail(timeline.rows, tail);
        beforeShown?.(rows ?? tail);
        if (rows) return { rows };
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
  overtakeOpening(conversationId);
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
