import type { MessageRow } from '@/model/types/timeline';
import {
  countStoredNewer,
  deletePendingOutgoing,
  getMessageViews,
  getReactionsForMessages,
  listPendingOutgoing,
  readChainAsc,
  readChainDesc,
  readDeliveredClientIds,
  type StoredMessage,
} from '@/storage/messages';
import type { LocalMessageRecord } from '@/storage/types';
import { areNeighbours, compareSequences } from './chain';
import { JUMP_CONTEXT_ABOVE, JUMP_CONTEXT_BELOW } from './constants';
import { newestDelivered, oldestDelivered, toRowFromMessage, toRowFromPending } from './rows';

/** An unbroken piece of the stored history. */
export interface HistoryRun {
  /** The messages to show, in the order of reading. */
  records: StoredMessage[];
  /** Why the run ends: at a hole, where nothing more is stored, or because it is long enough. */
  end: 'hole' | 'stored-end' | 'limit';
  /** The last link, also when it is hidden; the message the run starts from when there is none. */
  last: StoredMessage | null;
}

async function readRun(
  readPage: (from: StoredMessage | null) => Promise<StoredMessage[]>,
  joins: (previous: StoredMessage, next: StoredMessage) => boolean,
  start: StoredMessage | null,
  limit: number,
): Promise<HistoryRun> {
  const records: StoredMessage[] = [];
  let last = start;
  for (;;) {
    const page = await readPage(last);
    for (const record of page) {
      if (last && !joins(last, record)) return { records, end: 'hole', last };
      last = record;
      if (!record.hiddenLocally) records.push(record);
      if (records.length >= limit) return { records, end: 'limit', last };
    }
    if (page.length < limit) return { records, end: 'stored-end', last };
  }
}

/** Newest first, from below `newer` (or from the chat's newest message) down to the first hole. */
export function readOlderRun(
  conversationId: string,
  newer: StoredMessage | null,
  limit: number,
): Promise<HistoryRun> {
  return readRun(
    (from) => readChainDesc(conversationId, from?.sequence ?? null, limit),
    areNeighbours,
    newer,
    limit,
  );
}

/** Oldest first, from above `older` up to the first hole; `overHole` also takes what does not join `older`. */
export function readNewerRun(
  conversationId: string,
  older: StoredMessage,
  limit: number,
  overHole = false,
): Promise<HistoryRun> {
  return readRun(
    async (from) => {
      // The page starts with the message itself, so that its link to the next one can be tested.
      const page = await readChainAsc(conversationId, (from ?? older).sequence, limit + 1);
      return page.filter((record) => record.messageId !== (from ?? older).messageId);
    },
    (previous, next) => areNeighbours(next, previous) || (overHole && previous === older),
    older,
    limit,
  );
}

export async function rowsFromRecords(
  records: LocalMessageRecord[],
  ownUserId: string | null,
): Promise<MessageRow[]> {
  const ids = records.map((record) => record.messageId);
  const [views, reactions] = await Promise.all([getMessageViews(ids), getReactionsForMessages(ids)]);
  return records.map((record) =>
    toRowFromMessage(record, views.get(record.messageId), ownUserId, reactions.get(record.messageId)),
  );
}

/** The rows of the messages not sent yet, newest first. What has reached the chat meanwhile leaves the outbox. */
async function readUnsentRows(conversationId: string, ownUserId: string | null): Promise<MessageRow[]> {
  const outbox = (await listPendingOutgoing(conversationId)).filter((record) => record.sendStatus !== 'sent');
  const delivered = ownUserId
    ? await readDeliveredClientIds(
        conversationId,
        ownUserId,
        outbox.map((record) => record.clientMessageId),
      )
    : new Set<string>();
  const rows: MessageRow[] = [];
  for (const record of outbox) {
    if (delivered.has(record.clientMessageId)) await deletePendingOutgoing(record.localPendingId);
    else rows.unshift(toRowFromPending(record, ownUserId));
  }
  return rows;
}

export interface LocalWindow {
  /** Newest first. */
  rows: MessageRow[];
  hasMoreNewer: boolean;
  /** The stored history has a hole within the window's reach; the window ends there. */
  gapped: boolean;
}

/** The stored messages around one, as far as they hang together. */
export async function buildWindowFromLocal(
  conversationId: string,
  anchorSequence: string,
  ownUserId: string | null,
): Promise<LocalWindow | null> {
  const [anchor] = await readChainAsc(conversationId, anchorSequence, 1);
  if (!anchor) return null;
  const [newer, older] = await Promise.all([
    readNewerRun(conversationId, anchor, JUMP_CONTEXT_BELOW),
    readOlderRun(conversationId, anchor, JUMP_CONTEXT_ABOVE),
  ]);
  const records = [
    ...newer.records.slice().reverse(),
    ...(anchor.hiddenLocally ? [] : [anchor]),
    ...older.records,
  ];
  const newest = records[0];
  if (!newest) return null;
  const hasMoreNewer =
    newer.end !== 'stored-end' && (await countStoredNewer(conversationId, newest.sequence)) > 0;
  const [rows, unsent] = await Promise.all([
    rowsFromRecords(records, ownUserId),
    hasMoreNewer ? [] : readUnsentRows(conversationId, ownUserId),
  ]);
  return {
    rows: [...unsent, ...rows],
    hasMoreNewer,
    gapped: newer.end === 'hole' || older.end === 'hole',
  };
}

/** The chat's end as it lies on the device: the unsent messages, then the newest ones down to the first hole. */
export async function buildRowsFromLocal(
  conversationId: string,
  limit: number,
  ownUserId: string | null,
): Promise<MessageRow[]> {
  const unsent = await readUnsentRows(conversationId, ownUserId);
  const tail = await readOlderRun(conversationId, null, limit);
  return [...unsent, ...(await rowsFromRecords(tail.records, ownUserId))];
}

/**
 * The newest stored messages above the rows already shown. Null when a hole lies between the two: then they
 * are no list together.
 */
export function joinTail(shown: MessageRow[], tail: MessageRow[]): MessageRow[] | null {
  const newestShown = newestDelivered(shown);
  const oldestOfTail = oldestDelivered(tail);
  if (!newestShown || !oldestOfTail) return tail;
  if (compareSequences(oldestOfTail.sequence, newestShown.sequence) > 0) return null;
  const below = shown.filter(
    (row) => row.sequence !== null && compareSequences(row.sequence, oldestOfTail.sequence) < 0,
  );
  return [...tail, ...below];
}
