import { perWorld } from '@/core/account-store';
import type { MessageRow } from '@/model/types/timeline';
import type { LocalMessageRecord } from '@/storage/types';
import { bySequenceAscending, compareSequences } from './chain';
import { joinsRows, newestDelivered, placeRow } from './rows';

/**
 * New messages that found no room on the device. They are shown as long as the app runs, and nothing else is done with
 * them: the server brings them again.
 */

interface Unstored {
  record: LocalMessageRecord;
  row: MessageRow;
}

/** By the id of the message. */
const worldUnstored = perWorld(() => new Map<string, Unstored>());

export function keepUnstored(record: LocalMessageRecord, row: MessageRow): void {
  worldUnstored().set(record.messageId, { record, row });
}

/** `change` answers null for those that are to go. */
export function changeUnstored(conversationId: string, change: (row: MessageRow) => MessageRow | null): void {
  const unstored = worldUnstored();
  for (const [messageId, { record, row }] of unstored) {
    if (record.conversationId !== conversationId) continue;
    const changed = change(row);
    if (changed) unstored.set(messageId, { record, row: changed });
    else unstored.delete(messageId);
  }
}

/** Adds them to the end of a chat as it lies on the device. */
export function withUnstored(conversationId: string, stored: MessageRow[]): MessageRow[] {
  const newest = newestDelivered(stored)?.sequence;
  const newer = [...worldUnstored().values()].filter(
    ({ record }) =>
      record.conversationId === conversationId && (!newest || compareSequences(record.sequence, newest) > 0),
  );
  let rows = stored;
  for (const { record, row } of newer.sort((one, other) => bySequenceAscending(one.record, other.record))) {
    // Where messages between are missing, the older ones are no list with it.
    if (!joinsRows(rows, record)) rows = rows.filter(({ sequence }) => sequence === null);
    rows = placeRow(rows, row);
  }
  return rows;
}
