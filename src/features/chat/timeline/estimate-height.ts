import type { MessageRow } from '@/model/types/timeline';
import { getBelowBubbleHeight } from '../bubble/below-bubble';
import { BUBBLE_PADDING, getBubbleMaxWidth } from '../bubble/bubble-width';
import { getMessageRenderer } from '../contents';
import { wholeMessageReactions } from '../rows/reactions';
import type { TimelineEntry } from './entries';

/** Height of the line that replaces a message that cannot be rendered. */
const FAILURE_HEIGHT = 44;

function estimateBodyHeight(row: MessageRow, width: number): number {
  try {
    return getMessageRenderer(row).height(row, width);
  } catch {
    return FAILURE_HEIGHT; // the error appears in the row itself, not in the whole timeline
  }
}

/** Around the body: the margins of the row, the time and, if there is a bubble, its edge. */
const FRAME_HEIGHT = 38;
const BARE_FRAME_HEIGHT = 27;
/** Added by the ticks of the user's own messages. */
const TICKS_HEIGHT = 4;
const SENDER_HEIGHT = 19;
const QUOTE_HEIGHT = 44;
const REACTIONS_HEIGHT = 32;
const DATE_HEIGHT = 40;
const UNREAD_DIVIDER_HEIGHT = 34;
const TOPIC_CHIP_HEIGHT = 33;

/** An estimate good enough for the scroll bar; the real height replaces it once the row is rendered. */
export function estimateHeight(entry: TimelineEntry, width: number, hasSenders: boolean): number {
  const { row } = entry;
  const { isWholeRow, isBare } = getMessageRenderer(row);
  const { startedTopicId, created, createdSince } = entry.topic;
  const chipCount = (startedTopicId === undefined ? 0 : 1) + created.length + createdSince.length;
  const date = entry.date ? DATE_HEIGHT : 0;
  const unreadDivider = entry.isFirstUnread ? UNREAD_DIVIDER_HEIGHT : 0;
  const outsideRow = date + unreadDivider + chipCount * TOPIC_CHIP_HEIGHT;
  const body = estimateBodyHeight(row, getBubbleMaxWidth(width) - BUBBLE_PADDING);
  if (isWholeRow) return outsideRow + body;
  const ticks = row.isOwn ? TICKS_HEIGHT : 0;
  const sender = hasSenders && !row.isOwn ? SENDER_HEIGHT : 0;
  const reactions = wholeMessageReactions(row).length > 0 ? REACTIONS_HEIGHT : 0;
  const quote = row.replyToMessageId ? QUOTE_HEIGHT : 0;
  // A message without a bubble has the quoted message beside it.
  const content = isBare?.(row) ? BARE_FRAME_HEIGHT + Math.max(body, quote) : FRAME_HEIGHT + quote + body;
  return outsideRow + sender + content + ticks + reactions + getBelowBubbleHeight(row);
}
