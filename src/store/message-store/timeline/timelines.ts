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
import type { DecodeStatus } from '../types';
import { EMPTY_TIMELINE, inOrder, shareUnchangedRows } from './rows';
import { type UnstoredRow, unstoredRowsOf, withUnstoredRows } from './unstored-rows';

const log = createDevLogger('message-store');

export const timelineOf = (conversationId: string): ConversationTimeline | undefined =>
  messageState.getState().byConversation[conversationId];

export const rowsOf = (conversationId: string): MessageRow[] => timelineOf(conversationId)?.rows ?? [];

/** For each displayed list of rows, the same list without the rows that exist only in memory (`ahead.ts`). */
const storedUnder = new WeakMap<MessageRow[], MessageRow[]>();

export function storedRowsOf(conversationId: string): MessageRow[] {
  const rows = rowsOf(conversationId);
  return storedUnder.get(rows) ?? rows;
}

/**
 * `change` receives the stored rows and returns new ones. A chat without a timeline gets one only if `create`
 * is set.
 */
export function updateTimeline(
  conversationId: string,
  change: (timeline: ConversationTimeline) => Partial<ConversationTimeline> | null,
  { create = false } = {},
): void {
  const shown = rowsOf(conversationId);
  messageState.setState((state) => {
    const timeline = state.byConversation[conversationId] ?? (create ? EMPTY_TIMELINE : undefined);
    if (!timeline) return state;
    const before = storedUnder.get(timeline.rows) ?? timeline.rows;
    const changes = change({ ...timeline, rows: before });
    if (!changes) return state;
    const next: ConversationTimeline = { ...timeline, ...changes };
    const stored = changes.rows ? shareUnchangedRows(before, inOrder(changes.rows)) : before;
    const all = next.hasMoreNewer ? stored : withUnstoredRows(conversationId, stored);
    const isPlain = all === stored && timeline.rows === before;
    next.rows = isPlain ? stored : shareUnchangedRows(timeline.rows, inOrder(all));
    storedUnder.set(next.rows, stored);
    const fields = Object.keys(next) as (keyof ConversationTimeline)[];
    const isKnown = state.byConversation[conversationId] !== undefined;
    if (isKnown && fields.every((field) => next[field] === timeline[field])) return state;
    return { byConversation: { ...state.byConversation, [conversationId]: next } };
  });
  // A message is stored before it is decrypted: a read in between, or after a failed attempt, finds no text
  // for it.
  const rows = rowsOf(conversationId);
  if (rows === shown || !rows.some((row) => row.decodeStatus === 'pending' && !shown.includes(row))) return;
  redecodeAwaitingKey(conversationId).catch((error) =>
    log('decrypting messages failed', { conversationId, error }),
  );
}

/** Changes the rows that a chat shows before the device has stored them. */
export function updateUnstoredRows(
  conversationId: string,
  change: (ahead: Map<string, UnstoredRow>) => void,
  options?: { create: boolean },
): void {
  const ahead = unstoredRowsOf(conversationId);
  change(ahead);
  updateTimeline(
    conversationId,
    ({ rows }) => ({ rows: rows.filter(({ key }) => !ahead.has(key)) }),
    options,
  );
}

const worldTurns = perAccountAndMode(createKeyedQueue);

/**
 * Runs reads of one chat, and writes of new messages that are already shown, one at a time: what is painted
 * is never older than what the chat shows.
 */
export function inTurn<T>(conversationId: string, work: () => Promise<T>): Promise<T> {
  return worldTurns()(conversationId, work);
}

export function paintInTurn<T>(
  conversationId: string,
  read: () => Promise<T>,
  paint: (result: T) => void,
): Promise<T> {
  const turns = worldTurns();
  return inTurn(conversationId, async () => {
    const result = await read();
    if (turns === worldTurns()) paint(result);
    return result;
  });
}

/** Resolves when a chat shows everything that has been written so far. */
export const waitForPaint = (conversationId: string) => inTurn(conversationId, async () => {});

const awaitsKey = (status: DecodeStatus) => status === 'missing_session' || status === 'pending';

const idsAwaitingKey = (rows: MessageRow[]) =>
  rows.flatMap((row) =>
    row.messageId && !row.isDeleted && awaitsKey(row.decodeStatus) ? [row.messageId] : [],
  );

/**
 * Decrypts the messages that a chat or the chat list shows without their text: a key may have arrived since.
 */
export async function redecodeAwaitingKey(conversationId: string): Promise<void> {
  const conversation = await getLocalConversation(conversationId);
  const waiting = await readStoredMessages(idsAwaitingKey(rowsOf(conversationId)));
  // The chat may not show this message, or nothing yet.
  const isListWaiting = conversation?.lastPreviewStatus === 'missing_session';
  const newest = isListWaiting ? await getLatestNonDeletedMessage(conversationId) : null;
  const records = [...waiting.values()];
  if (newest && !waiting.has(newest.messageId)) records.push(newest);
  if (records.length === 0) return;
  const results = await ensureDecodedViews(records, conversation?.type ?? 'direct', ownUserId());
  const last = records.find((record) => record.sequence === conversation?.lastMessageSequence);
  const result = last && results.get(last.messageId);
  if (result && !awaitsKey(result.decodeStatus)) {
    await refreshPreviewAfterEdit(conversationId, last.messageId, result.renderText, result.decodeStatus);
  }
}
