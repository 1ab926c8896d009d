import { formatDateSeparator, isSameCalendarDay } from '@/messaging/people';
import type { MessageRow } from '@/messaging/types';

export type TimelineEntry =
  | { kind: 'row'; key: string; row: MessageRow }
  | { kind: 'unread'; key: string }
  | { kind: 'date'; key: string; label: string };

/** An own message keeps its place while it is confirmed: its client id outlives the pending row. */
export function stableKey(row: MessageRow): string {
  return row.isOwn && row.clientMessageId ? row.clientMessageId : row.key;
}

const rowEntries = new WeakMap<MessageRow, TimelineEntry>();

/** The same object for the same row, so that nothing is drawn again for a neighbour's change. */
function entryOfRow(row: MessageRow): TimelineEntry {
  let entry = rowEntries.get(row);
  if (!entry) {
    entry = { kind: 'row', key: stableKey(row), row };
    rowEntries.set(row, entry);
  }
  return entry;
}

/**
 * What the timeline shows, oldest first: each day under its date, and the rule above the first
 * unread message. The rows come newest first, as the store holds them.
 */
export function buildTimelineEntries(rows: MessageRow[], unreadAnchorKey: string | null): TimelineEntry[] {
  const entries: TimelineEntry[] = [];
  for (let index = rows.length - 1; index >= 0; index--) {
    const row = rows[index]!;
    const older = rows[index + 1];
    const entry = entryOfRow(row);
    if (!older || !isSameCalendarDay(older.createdAt, row.createdAt)) {
      entries.push({ kind: 'date', key: `date:${entry.key}`, label: formatDateSeparator(row.createdAt) });
    }
    if (row.key === unreadAnchorKey) entries.push({ kind: 'unread', key: `unread:${row.key}` });
    entries.push(entry);
  }
  return entries;
}

/** Where a message stands among the entries, or -1. */
export function indexOfMessage(entries: TimelineEntry[], messageId: string): number {
  return entries.findIndex((entry) => entry.kind === 'row' && entry.row.messageId === messageId);
}
