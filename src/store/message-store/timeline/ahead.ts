import { perWorld } from '@/core/account-store';
import type { MessageRow } from '@/model/types/timeline';
import type { LocalMessageRecord } from '@/storage/types';
import { bySequenceAscending, compareSequences } from './chain';
import { identityOf, joinsRows, newestDelivered, placeRow } from './rows';

/**
 * What a chat shows although the device does not have it: texts that are still being written there, and new messages that
 * find no room. `timelines.ts` lays them over the stored rows.
 */
export interface Ahead {
  row: MessageRow;
  /** Only of a received message for which the device has no room. The server brings it again. */
  record?: LocalMessageRecord;
}

const worldAhead = perWorld(() => new Map<string, Map<string, Ahead>>());

/** By the key of the row. */
export function aheadOf(conversationId: string): Map<string, Ahead> {
  const chats = worldAhead();
  const ahead = chats.get(conversationId) ?? new Map<string, Ahead>();
  chats.set(conversationId, ahead);
  return ahead;
}

/** The end of a chat with what is ahead of it. Whatever the device has by now is forgotten here. */
export function withAhead(conversationId: string, stored: MessageRow[]): MessageRow[] {
  const ahead = worldAhead().get(conversationId);
  if (!ahead?.size) return stored;
  const newest = newestDelivered(stored)?.sequence;
  const known = new Map(stored.map((row) => [identityOf(row), row]));
  for (const [key, { row, record }] of ahead) {
    const found = known.get(identityOf(row));
    const isOvertaken = record && newest && compareSequences(record.sequence, newest) <= 0;
    if (isOvertaken || (found && (found.sequence !== null || !record))) ahead.delete(key);
  }
  const unsent = [...ahead.values()].flatMap(({ row, record }) => (record ? [] : row));
  const arrived = [...ahead.values()].flatMap(({ row, record }) => (record ? { row, ...record } : []));
  let rows = [...unsent, ...stored];
  for (const message of arrived.sort(bySequenceAscending)) {
    // With messages missing in between, the older ones would seem to come right before it: they are left out.
    if (!joinsRows(rows, message)) rows = rows.filter(({ sequence }) => sequence === null);
    rows = placeRow(rows, message.row);
  }
  return rows;
}
