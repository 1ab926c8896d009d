import type { TimelineEntry } from './entries';

const LINE_HEIGHT = 21;
const CHARACTER_WIDTH = 8;

/** A guess that is near enough for the scroll bar; the real height replaces it once a row is drawn. */
export function estimateHeight(entry: TimelineEntry, width: number): number {
  const { row } = entry;
  const above = (entry.date ? 40 : 0) + (entry.isFirstUnread ? 34 : 0);
  if (row.systemNoticeType) return above + 44;
  const perLine = Math.max(10, Math.floor((Math.min(width * 0.78, 520) - 28) / CHARACTER_WIDTH));
  let lines = 0;
  for (const line of (row.renderText ?? '').split('\n'))
    lines += Math.max(1, Math.ceil(line.length / perLine));
  const extras = (row.replyToMessageId ? 44 : 0) + (row.reactions.length > 0 ? 32 : 0);
  return above + 38 + lines * LINE_HEIGHT + extras;
}
