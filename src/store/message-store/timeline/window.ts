import { pendingIdOfRow } from '@/model/row-keys';
import type { MessageRow } from '@/model/types/timeline';
import {
  deletePendingOutgoing,
  readMessageRange,
  readMessagesAround,
  readNewestMessages,
  readTimelineMessages,
  readUnsentMessages,
  type StoredMessage,
  type TimelineMessage,
  type UnsentMessage,
} from '@/storage/messages';
import { JUMP_CONTEXT_ABOVE, JUMP_CONTEXT_BELOW } from '../constants';
import { areNeighbours, compareSequences } from './chain';
import { newestDelivered, oldestDelivered, sortRows, toRowFromMessage, toRowFromPending } from './rows';

/** A part of the stored history without gaps. */
export interface HistoryRun {
  /** The messages to show, starting with the one nearest to the start of the run. */
  messages: TimelineMessage[];
  /** Why the run ends: at a gap, at the end of what is stored, or at the limit. */
  end: 'gap' | 'stored-end' | 'limit';
  /** The last link, even if it is hidden; if there is none, the message that the run starts from. */
  last: StoredMessage | null;
}

interface RunStart {
  message: StoredMessage | null;
  /** The messages beyond it, if they are already loaded. */
  page?: TimelineMessage[];
}

async function readRun(
  start: RunStart,
  limit: number,
  readPage: (from: StoredMessage | null) => Promise<TimelineMessage[]>,
  isContiguous: (previous: StoredMessage, next: StoredMessage) => boolean,
): Promise<HistoryRun> {
  const messages: TimelineMessage[] = [];
  let last = start.message;
  let page = start.page ?? (await readPage(last));
  for (;;) {
    for (const message of page) {
      if (last && !isContiguous(last, message)) return { messages, end: 'gap', last };
      last = message;
      if (!message.hiddenLocally) messages.push(message);
      if (messages.length >= limit) return { messages, end: 'limit', last };
    }
    if (page.length < limit) return { messages, end: 'stored-end', last };
    page = await readPage(last);
  }
}

/** Reads newest first, from below `newer` (or from the chat's newest message) down to the first gap. */
export function readOlderRun(
  conversationId: string,
  newer: StoredMessage | null,
  limit: number,
  page?: TimelineMessage[],
): Promise<HistoryRun> {
  return readRun(
    { message: newer, page },
    limit,
    (from) => readMessageRange(conversationId, { below: from?.sequence ?? null }, limit),
    areNeighbours,
  );
}

/**
 * Reads oldest first, from above `older` up to the first gap; `acrossGap` also crosses a gap right after
 * `older`.
 */
export function readNewerRun(
  conversationId: string,
  older: StoredMessage,
  limit: number,
  { acrossGap = false, page }: { acrossGap?: boolean; page?: TimelineMessage[] } = {},
): Promise<HistoryRun> {
  return readRun(
    { message: older, page },
    limit,
    // The result starts with the message itself.
    async (from) => (await readMessageRange(conversationId, { from: from!.sequence }, limit + 1)).slice(1),
    (previous, next) => areNeighbours(next, previous) || (acrossGap && previous === older),
  );
}

export const toRow = (message: TimelineMessage, ownUserId: string | null): MessageRow =>
  toRowFromMessage(message, message.view, ownUserId, message.reactions);

/**
 * Returns the rows of unsent messages, newest first. Removes messages from the outbox that have arrived in
 * the meantime.
 */
async function toUnsentRows(unsent: UnsentMessage[], ownUserId: string | null): Promise<MessageRow[]> {
  const rows: MessageRow[] = [];
  for (const record of unsent) {
    if (record.isDelivered) await deletePendingOutgoing(record.localPendingId);
    else rows.unshift(toRowFromPending(record, ownUserId));
  }
  return rows;
}

/** Returns the rows as they are stored now, by key. Rows that were hidden or no longer exist are missing. */
export async function readRows(
  conversationId: string,
  rows: MessageRow[],
  ownUserId: string | null,
): Promise<{ messages: Map<string, MessageRow>; unsent: MessageRow[] }> {
  const [messages, unsent] = await Promise.all([
    readTimelineMessages(rows.flatMap(({ messageId }) => messageId ?? [])),
    readUnsentMessages(
      conversationId,
      ownUserId,
      rows.flatMap((row) => pendingIdOfRow(row) ?? []),
    ),
  ]);
  const visible = messages.filter((message) => !message.hiddenLocally);
  return {
    messages: new Map(visible.map((message) => [message.messageId, toRow(message, ownUserId)])),
    unsent: await toUnsentRows(unsent, ownUserId),
  };
}

export interface LocalWindow {
  /** Newest first. */
  rows: MessageRow[];
  hasMoreNewer: boolean;
  /** The stored history has a gap within reach of the window, which ends there. */
  gapped: boolean;
}

/** Returns the stored messages around one, up to the nearest gaps. */
export async function buildWindowFromLocal(
  conversationId: string,
  anchorSequence: string,
  ownUserId: string | null,
): Promise<LocalWindow | null> {
  const around = await readMessagesAround(conversationId, anchorSequence, ownUserId, {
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
  // Away from the end of the chat, only refused messages are shown among the others.
  const isInWindow = (row: MessageRow) =>
    !hasMoreNewer || (row.sendStatus === 'failed' && row.createdAt <= messages[0]!.createdAt);
  return {
    rows: sortRows([...unsent.filter(isInWindow), ...messages.map((message) => toRow(message, ownUserId))]),
    hasMoreNewer,
    gapped: newer.end === 'gap' || older.end === 'gap',
  };
}

/** Returns the end of the chat as stored: the unsent messages, then the newest ones down to the first gap. */
export async function buildRowsFromLocal(
  conversationId: string,
  limit: number,
  ownUserId: string | null,
): Promise<MessageRow[]> {
  const end = await readNewestMessages(conversationId, ownUserId, limit);
  const tail = await readOlderRun(conversationId, null, limit, end.messages);
  return [
    ...(await toUnsentRows(end.unsent, ownUserId)),
    ...tail.messages.map((message) => toRow(message, ownUserId)),
  ];
}

/**
 * Joins the newest stored messages with the rows already shown. Returns null if there is a gap between them:
 * then they do not form one list.
 */
export function mergeTail(displayedRows: MessageRow[], tail: MessageRow[]): MessageRow[] | null {
  const newestShown = newestDelivered(displayedRows);
  const oldestOfTail = oldestDelivered(tail);
  if (!newestShown || !oldestOfTail) return tail;
  if (compareSequences(oldestOfTail.sequence, newestShown.sequence) > 0) return null;
  const olderRows = displayedRows.filter(
    (row) => row.sequence !== null && compareSequences(row.sequence, oldestOfTail.sequence) < 0,
  );
  return [...tail, ...olderRows];
}
