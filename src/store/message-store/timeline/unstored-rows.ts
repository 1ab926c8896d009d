import { perAccountAndMode } from '@/core/account-store';
import type { MessageRow } from '@/model/types/timeline';
import type { LocalMessageRecord } from '@/storage/types';
import { bySequenceAscending, compareSequences } from './chain';
import { continuesRows, identityOf, insertTimelineRow, newestDelivered } from './rows';

/**
 * What a chat shows although the device has not stored it: messages that are still being written, and new
 * ones that do not fit on the device. `timelines.ts` merges them with the stored rows.
 */
export interface UnstoredRow {
  row: MessageRow;
  /** Set only for a received message that does not fit on the device. The server sends it again. */
  record?: LocalMessageRecord;
}

const getRowsByChat = perAccountAndMode(() => new Map<string, Map<string, UnstoredRow>>());

/** By row key. */
export function unstoredRowsOf(conversationId: string): Map<string, UnstoredRow> {
  const chats = getRowsByChat();
  const unstoredRows = chats.get(conversationId) ?? new Map<string, UnstoredRow>();
  chats.set(conversationId, unstoredRows);
  return unstoredRows;
}

/**
 * Returns the stored rows at the end of a chat together with its unstored ones, which are dropped once the
 * device has stored them.
 */
export function withUnstoredRows(conversationId: string, stored: MessageRow[]): MessageRow[] {
  const unstoredRows = getRowsByChat().get(conversationId);
  if (!unstoredRows?.size) return stored;
  const newest = newestDelivered(stored)?.sequence;
  const storedById = new Map(stored.map((row) => [identityOf(row), row]));
  for (const [key, { row, record }] of unstoredRows) {
    const storedRow = storedById.get(identityOf(row));
    // The user's own message may still be stored as a pending one, without a sequence.
    const isStored = storedRow && (!record || storedRow.sequence !== null);
    const isOutdated = record && newest && compareSequences(record.sequence, newest) <= 0;
    if (isStored || isOutdated) unstoredRows.delete(key);
  }
  const unsent = [...unstoredRows.values()].flatMap(({ row, record }) => (record ? [] : row));
  const received = [...unstoredRows.values()].flatMap(({ row, record }) =>
    record ? { row, ...record } : [],
  );
  let rows = [...unsent, ...stored];
  for (const message of received.sort(bySequenceAscending)) {
    // With messages missing in between, the older ones would seem to come right before it, so they are left
    // out.
    if (!continuesRows(rows, message)) rows = rows.filter(({ sequence }) => sequence === null);
    rows = insertTimelineRow(rows, message.row);
  }
  return rows;
}
