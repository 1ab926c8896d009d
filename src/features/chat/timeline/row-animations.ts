import type { MessageRow } from '@/model/types/timeline';
import { stableKey } from '../rows/stable-key';

/** Messages removed or added between others collapse or expand. New ones at the end slide in instead. */
export interface RowAnimations {
  /** Deleted messages that are collapsing, as last displayed, by `stableKey`. */
  collapsing: ReadonlyMap<string, MessageRow>;
  /** The `stableKey` of each message added between others. */
  expanding: ReadonlySet<string>;
}

export const NO_ROW_ANIMATIONS: RowAnimations = { collapsing: new Map(), expanding: new Set() };

/** More new messages than this are loaded history, not a change to animate. */
const MAX_EXPANDING_ROWS = 10;

/** `stored` includes deleted messages, `before` and `after` only displayed ones. All are newest first. */
export function findRowAnimations(
  before: MessageRow[],
  after: MessageRow[],
  stored: MessageRow[],
): RowAnimations {
  const previousRows = new Map(before.map((row) => [stableKey(row), row]));
  const collapsing = new Map<string, MessageRow>();
  for (const deleted of stored) {
    const key = stableKey(deleted);
    const row = deleted.isDeleted && previousRows.get(key);
    if (row) collapsing.set(key, row);
  }
  const wasDisplayed = (row: MessageRow) => previousRows.has(stableKey(row));
  const firstIndex = after.findIndex(wasDisplayed);
  const lastIndex = after.findLastIndex(wasDisplayed);
  const inserted = after.filter(
    (row, index) => index > firstIndex && index < lastIndex && !wasDisplayed(row),
  );
  // Otherwise the user has jumped to another part of the history.
  const isSameWindow = after.filter(wasDisplayed).length >= before.length / 2;
  const expanding = new Set(
    isSameWindow && inserted.length <= MAX_EXPANDING_ROWS ? inserted.map(stableKey) : [],
  );
  return collapsing.size + expanding.size > 0 ? { collapsing, expanding } : NO_ROW_ANIMATIONS;
}

/** Returns the displayed rows, with the collapsing ones in their former positions. */
export function withCollapsingRows(
  rows: MessageRow[],
  stored: MessageRow[],
  { collapsing }: RowAnimations,
): MessageRow[] {
  if (collapsing.size === 0) return rows;
  const displayedRows = new Set(rows);
  return stored.flatMap((row) => collapsing.get(stableKey(row)) ?? (displayedRows.has(row) ? row : []));
}
