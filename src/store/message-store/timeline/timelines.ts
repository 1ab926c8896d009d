import { perAccountAndMode } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { getLocalConversation } from '@/storage/conversations';
import { getLatestNonDeletedMessage, readStoredMessages } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { ensureDecodedViews } from '../decode';
import { refreshPreviewAfterEdit } from '../preview-fields';
import { messageState } from '../state';
import { EMPTY_TIMELINE, shareUnchangedRows, sortRows } from './rows';
import { type UnstoredRow, unstoredRowsOf, withUnstoredRows } from './unstored-rows';

const log = createDevLogger('message-store');

export const timelineOf = (conversationId: string): ConversationTimeline | undefined =>
  messageState.getState().byConversation[conversationId];

export const rowsOf = (conversationId: string): MessageRow[] => timelineOf(conversationId)?.rows ?? [];

/**
 * For each displayed list of rows, the same list without the rows that exist only in memory
 * (`unstored-rows.ts`).
 */
const storedRowsByDisplayed = new WeakMap<MessageRow[], MessageRow[]>();

export function storedRowsOf(conversationId: string): MessageRow[] {
  const rows = rowsOf(conversationId);
  return storedRowsByDisplayed.get(rows) ?? rows;
}

/**
 * Changes what a chat shows. `change` receives the timeline with its stored rows only, and returns the fields
 * to replace; the rows in `unstored-rows.ts` are added afterwards. A chat without a timeline gets one only if
 * `create` is set.
 */
export function updateTimeline(
  conversationId: string,
  change: (timeline: ConversationTimeline) => Partial<ConversationTimeline> | null,
  { create = false } = {},
): void {
  const rowsBefore = rowsOf(conversationId);
  messageState.setState((state) => {
    const timeline = state.byConversation[conversationId] ?? (create ? EMPTY_TIMELINE : undefined);
    if (!timeline) return state;
    const previousStored = storedRowsByDisplayed.get(timeline.rows) ?? timeline.rows;
    const changes = change({ ...timeline, rows: previousStored });
    if (!changes) return state;
    const updated: ConversationTimeline = { ...timeline, ...changes };
    const stored = changes.rows ? shareUnchangedRows(previousStored, sortRows(changes.rows)) : previousStored;
    const allRows = updated.hasMoreNewer ? stored : withUnstoredRows(conversationId, stored);
    const areAllStored = allRows === stored && timeline.rows === previousStored;
    updated.rows = areAllStored ? stored : shareUnchangedRows(timeline.rows, sortRows(allRows));
    storedRowsByDisplayed.set(updated.rows, stored);
    const fields = Object.keys(updated) as (keyof ConversationTimeline)[];
    const isNew = state.byConversation[conversationId] === undefined;
    const isUnchanged = !isNew && fields.every((field) => updated[field] === timeline[field]);
    if (isUnchanged) return state;
    return { byConversation: { ...state.byConversation, [conversationId]: updated } };
  });
  // A message is stored before it is decrypted: a read in between, or after a failed attempt, finds no text
  // for it. Its key may have arrived while the chat did not show the message.
  const rows = rowsOf(conversationId);
  const hasNewUndecrypted =
    rows !== rowsBefore && rows.some((row) => isAwaitingKey(row.decodeStatus) && !rowsBefore.includes(row));
  if (!hasNewUndecrypted) return;
  redecodeAwaitingKey(conversationId).catch((error) =>
    log('decrypting messages failed', { conversationId, error }),
  );
}

/** Changes the rows that a chat shows before the device has stored them. */
export function updateUnstoredRows(
  conversationId: string,
  change: (unstoredRows: Map<string, UnstoredRow>) => void,
  options?: { create: boolean },
): void {
  const unstoredRows = unstoredRowsOf(conversationId);
  change(unstoredRows);
  updateTimeline(
    conversationId,
    ({ rows }) => ({ rows: rows.filter(({ key }) => !unstoredRows.has(key)) }),
    options,
  );
}

const getQueue = perAccountAndMode(createKeyedQueue);

/**
 * Runs reads of one chat, and writes of new messages that are already shown, one at a time: what is painted
 * is never older than what the chat shows.
 */
export function inTimelineOrder<T>(conversationId: string, task: () => Promise<T>): Promise<T> {
  return getQueue()(conversationId, task);
}

/**
 * Reads from the database and shows the result in timeline order, unless another user has signed in or the
 * decoy PIN was entered in between.
 */
export function readAndPaint<T>(
  conversationId: string,
  read: () => Promise<T>,
  paint: (result: T) => void,
): Promise<T> {
  const queue = getQueue();
  return inTimelineOrder(conversationId, async () => {
    const result = await read();
    if (queue === getQueue()) paint(result);
    return result;
  });
}

/** Resolves when a chat shows everything that has been written so far. */
export const waitForPaint = (conversationId: string) => inTimelineOrder(conversationId, async () => {});

export const isAwaitingKey = (status: string) => status === 'missing_session' || status === 'pending';

const idsAwaitingKey = (rows: MessageRow[]) =>
  rows.flatMap((row) =>
    row.messageId && !row.isDeleted && isAwaitingKey(row.decodeStatus) ? [row.messageId] : [],
  );

/**
 * Decrypts the messages that a chat or the chat list shows without their text: a key may have arrived since.
 */
export async function redecodeAwaitingKey(conversationId: string): Promise<void> {
  const conversation = await getLocalConversation(conversationId);
  const awaitingKey = await readStoredMessages(idsAwaitingKey(rowsOf(conversationId)));
  // The chat may not show this message, or nothing yet.
  const isListWaiting = conversation?.lastPreviewStatus === 'missing_session';
  const newest = isListWaiting ? await getLatestNonDeletedMessage(conversationId) : null;
  const records = [...awaitingKey.values()];
  if (newest && !awaitingKey.has(newest.messageId)) records.push(newest);
  if (records.length === 0) return;
  const results = await ensureDecodedViews(records, conversation?.type ?? 'direct', ownUserId());
  const last = records.find((record) => record.sequence === conversation?.lastMessageSequence);
  const result = last && results.get(last.messageId);
  if (result && !isAwaitingKey(result.decodeStatus)) {
    await refreshPreviewAfterEdit(conversationId, last.messageId, result.renderText, result.decodeStatus);
  }
}
