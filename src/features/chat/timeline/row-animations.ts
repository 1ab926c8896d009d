import type { MessageRow } from '@/model/types/timeline';
import { stableKey } from '../rows/stable-key';

/** Messages removed or added between others collapse or expand. New ones at the end slide in instead. */
export interface RowAnimations {
  /** Deleted messages that are collapsing, as last displayed, by `stableKey`. */
  folding: ReadonlyMap<string, MessageRow>;
  /** The `stableKey` of each message added between others. */
  unfolding: ReadonlySet<string>;
}

export const NO_ROW_ANIMATIONS: RowAnimations = { folding: new Map(), unfolding: new Set() };

/** More new messages than this are loaded history, not a change to animate. */
const MAX_UNFOLDING = 10;

/** `stored` includes deleted messages, `before` and `now` only displayed ones. All are newest first. */
export function findRowAnimations(
  before: MessageRow[],
  now: MessageRow[],
  stored: MessageRow[],
): RowAnimations {
  const shown = new Map(before.map((row) => [stableKey(row), row]));
  const folding = new Map<string, MessageRow>();
  for (const deleted of stored) {
    const key = stableKey(deleted);
    const row = deleted.isDeleted && shown.get(key);
    if (row) folding.set(key, row);
  }
  const isKnown = (row: MessageRow) => shown.has(stableKey(row));
  const first = now.findIndex(isKnown);
  const between =
    first < 0 ? [] : now.slice(first, now.findLastIndex(isKnown)).filter((row) => !isKnown(row));
  const stayed = now.length - now.filter((row) => !isKnown(row)).length;
  const isSameWindow = stayed >= before.length / 2;
  const unfolding = new Set(isSameWindow && between.length <= MAX_UNFOLDING ? between.map(stableKey) : []);
  return folding.size + unfolding.size > 0 ? { folding, unfolding } : NO_ROW_ANIMATIONS;
}

/** Returns the displayed rows, with the collapsing ones in their former positions. */
export function withCollapsingRows(
  rows: MessageRow[],
  stored: MessageRow[],
  { folding }: RowAnimations,
): MessageRow[] {
  if (folding.size === 0) return rows;
  const shown = new Set(rows);
  return stored.flatMap((row) => folding.get(stableKey(row)) ?? (shown.has(row) ? row : []));
}
