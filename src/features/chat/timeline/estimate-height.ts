import { contentView } from '../contents';
import type { TimelineEntry } from './entries';

/** A guess that is near enough for the scroll bar; the real height replaces it once a row is drawn. */
export function estimateHeight(entry: TimelineEntry, width: number): number {
  const { row } = entry;
  const { height, isWholeRow } = contentView(row);
  const above = (entry.date ? 40 : 0) + (entry.isFirstUnread ? 34 : 0);
  const body = height(row, Math.min(width * 0.78, 520) - 28);
  if (isWholeRow) return above + body;
  return above + 38 + body + (row.replyToMessageId ? 44 : 0) + (row.reactions.length > 0 ? 32 : 0);
}
