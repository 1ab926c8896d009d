import type { MessageRow } from '@/model/types/timeline';
import { BUBBLE_PADDING, bubbleMaxWidth } from '../bubble/bubble-width';
import { contentView } from '../contents';
import type { TimelineEntry } from './entries';

/** Of the line that stands for a message that cannot be drawn. */
const FAILURE_HEIGHT = 44;

function bodyHeight(row: MessageRow, width: number): number {
  try {
    return contentView(row).height(row, width);
  } catch {
    return FAILURE_HEIGHT; // what is wrong with it shows where it stands, not in the whole timeline
  }
}

/** A guess that is near enough for the scroll bar; the real height replaces it once a row is drawn. */
export function estimateHeight(entry: TimelineEntry, width: number, hasSenders: boolean): number {
  const { row } = entry;
  const { isWholeRow } = contentView(row);
  const above = (entry.date ? 40 : 0) + (entry.isFirstUnread ? 34 : 0);
  const body = bodyHeight(row, bubbleMaxWidth(width, false, false) - BUBBLE_PADDING);
  if (isWholeRow) return above + body;
  const sender = hasSenders && !row.isOwn ? 19 : 0;
  return above + 38 + sender + body + (row.replyToMessageId ? 44 : 0) + (row.reactions.length > 0 ? 32 : 0);
}
