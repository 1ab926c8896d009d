import { pendingIdOfRow } from '@/model/row-keys';
import type { MessageRow } from '@/model/types/timeline';
import {
  deletePendingOutgoing,
  readAround,
  readChatEnd,
  readShownMessages,
  readStretch,
  readUnsentMessages,
  type ShownMessage,
  type StoredMessage,
  type UnsentMessage,
} from '@/storage/messages';
import { JUMP_CONTEXT_ABOVE, JUMP_CONTEXT_BELOW } from '../constants';
import { areNeighbours, compareSequences } from './chain';
import { inOrder, newestDelivered, oldestDelivered, toRowFromMessage, toRowFromPending } from './rows';

/** An unbroken piece of the stored history. */
export interface HistoryRun {
  /** The messages to show, in the order of reading. */
  messages: ShownMessage[];
  /** Why the run ends: at a hole, where nothing more is stored, or because it is long enough. */
  end: 'hole' | 'stored-end' | 'limit';
  /** The last link, also when it is hidden; the message the run starts from when there is none. */
  last: StoredMessage | null;
}

interface RunStart {
  message: StoredMessage | null;
  /** What was read behind it already. */
  page?: ShownMessage[];
}

async function readRun(
  start: RunStart,
  limit: number,
  readPage: (from: StoredMessage | null) => Promise<ShownMessage[]>,
  joins: (previous: StoredMessage, next: StoredMessage) => boolean,
): Promise<HistoryRun> {
  const messages: ShownMessage[] = [];
  let last = start.message;
  let page = start.page ?? (await readPage(last));
  for (;;) {
    for (const message of page) {
      if (last && !joins(last, message)) return { messages, end: 'hole', last };
      last = message;
      if (!message.hiddenLocally) messages.push(message);
      if (messages.length >= limit) return { messages, end: 'limit', last };
    }
    if (page.length < limit) return { messages, end: 'stored-end', last };
    page = await readPage(last);
  }
}

/** Newest first, from below `newer` (or from the chat's newest message) down to the first hole. */
export function readOlderRun(
  conversationId: string,
  newer: StoredMessage | null,
  limit: number,
  page?: ShownMessage[],
): Promise<HistoryRun> {
  return readRun(
    { message: newer, page },
    limit,
    (from) => readStretch(conversationId, { below: from?.sequence ?? null }, limit),
    areNeighbours,
  );
}

/** Oldest first, from above `older` up to the first hole; `overHole` also takes what does not join `older`. */
export function readNewerRun(
  conversationId: string,
  older: StoredMessage,
  limit: number,
  { overHole = false, page }: { overHole?: boolean; page?: ShownMessage[] } = {},
): Promise<HistoryRun> {
  return readRun(
    { message: older, page },
    limit,
    // A stretch starts with its message.
    async (from) => (await readStretch(conversationId, { from: from!.sequence }, limit + 1)).slice(1),
    (previous, next) => areNeighbours(next, previous) || (overHole && previous === older),
  );
}

export const toRow = (message: ShownMessage, ownUserId: string | null): MessageRow =>
  toRowFromMessage(message, message.view, ownUserId, message.reactions);

/** The rows of the messages not sent yet, newest first. What has reached the chat meanwhile leaves the outbox. */
async function toUnsentRows(unsent: UnsentMessage[], ownUserId: string | null): Promise<MessageRow[]> {
  const rows: MessageRow[] = [];
  for (const record of unsent) {
    if (record.isDelivered) await deletePendingOutgoing(record.localPendingId);
    else rows.unshift(toRowFromPending(record, ownUserId));
  }
  return rows;
}

/** Rows as the device has them now, by key. Those that are gone are missing. */
export async function readRows(
  conversationId: string,
  rows: MessageRow[],
  ownUserId: string | null,
): Promise<{ messages: Map<string, MessageRow>; unsent: MessageRow[] }> {
  const [messages, unsent] = await Promise.all([
    readShownMessages(rows.flatMap(({ messageId }) => messageId ?? [])),
    readUnsentMessages(
      conversationId,
      ownUserId,
      rows.flatMap((row) => pendingIdOfRow(row) ?? []),
    ),
  ]);
  const shown = messages.filter((message) => !message.hiddenLocally);
  return {
    messages: new Map(shown.map((message) => [message.messageId, toRow(message, ownUserId)])),
    unsent: await toUnsentRows(unsent, ownUserId),
  };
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
  const around = await readAround(conversationId, anchorSequence, ownUserId, {
    newer: JUMP_CONTEXT_BELOW + 1,
    older: JUMP_CONTEXT_ABOVE,
  });
  const [anchor, ...above] = around.newer;
  if (!anchor) return null;
  const newer = await readNewerRun(conversationId, anchor, JUMP_CONTEXT_BELOW, { page: above });
  const older = await readOlderRun(conversationId, anchor, JUMP_CONTEXT_ABOVE, around.older);
  const messages = [
    ...newer.messages.slice().reverse(),
    ...(anchor.hiddenLocally ? [] : [anchor]),
    ...older.messages,
  ];
  if (messages.length === 0) return null;
  const hasMoreNewer = around.newerCount > newer.messages.length;
  const unsent = await toUnsentRows(around.unsent, ownUserId);
  // Far from the chat's end only what was refused there stands among the others.
  const isHere = (row: MessageRow) =>
    !hasMoreNewer || (row.sendStatus === 'failed' && row.createdAt <= messages[0]!.createdAt);
  return {
    rows: inOrder([...unsent.filter(isHere), ...messages.map((message) => toRow(message, ownUserId))]),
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
  const end = await readChatEnd(conversationId, ownUserId, limit);
  const tail = await readOlderRun(conversationId, null, limit, end.messages);
  return [
    ...(await toUnsentRows(end.unsent, ownUserId)),
    ...tail.messages.map((message) => toRow(message, ownUserId)),
  ];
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
