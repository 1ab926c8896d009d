import { createDevLogger } from '@/core/dev-logger';
import { ownUserId } from '@/core/this-account';
import { contentFields } from '@/model/message-content';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { getLocalConversation } from '@/storage/conversations';
import { readChainDesc, readStoredMessages } from '@/storage/messages';
import { ensureDecodedViews } from './decode';
import { refreshPreviewAfterEdit } from './preview-fields';
import { FRESH_TIMELINE, inOrder, shareUnchangedRows } from './rows';
import { messageState } from './state';
import type { DecodeStatus } from './types';
import { changeUnstored } from './unstored-rows';

const log = createDevLogger('message-store');

export const timelineOf = (conversationId: string): ConversationTimeline | undefined =>
  messageState.getState().byConversation[conversationId];

export const rowsOf = (conversationId: string): MessageRow[] => timelineOf(conversationId)?.rows ?? [];

/** Chats without a timeline stay without one, unless `create` is set. */
export function updateTimeline(
  conversationId: string,
  change: (timeline: ConversationTimeline) => Partial<ConversationTimeline> | null,
  { create = false } = {},
): void {
  const shown = rowsOf(conversationId);
  messageState.setState((state) => {
    const timeline = state.byConversation[conversationId] ?? (create ? FRESH_TIMELINE : undefined);
    const changes = timeline && change(timeline);
    if (!changes) return state;
    const next: ConversationTimeline = { ...timeline, ...changes };
    if (changes.rows) next.rows = shareUnchangedRows(timeline.rows, inOrder(changes.rows));
    const fields = Object.keys(next) as (keyof ConversationTimeline)[];
    const isKnown = state.byConversation[conversationId] !== undefined;
    if (isKnown && fields.every((field) => next[field] === timeline[field])) return state;
    return { byConversation: { ...state.byConversation, [conversationId]: next } };
  });
  // A message is stored before it is opened: a reading in between, or after a broken attempt, has no text of it.
  const rows = rowsOf(conversationId);
  if (rows === shown || !rows.some((row) => row.decodeStatus === 'pending' && !shown.includes(row))) return;
  redecodeAwaitingKey(conversationId).catch((error) => log('messages not opened', { conversationId, error }));
}

/** `change` returns the row itself where nothing changes. */
export function updateRows(conversationId: string, change: (row: MessageRow) => MessageRow): void {
  changeUnstored(conversationId, change);
  updateTimeline(conversationId, (timeline) => {
    const rows = timeline.rows.map(change);
    return rows.some((row, index) => row !== timeline.rows[index]) ? { rows } : null;
  });
}

export function updateRow(conversationId: string, key: string, changes: Partial<MessageRow>): void {
  updateRows(conversationId, (row) => (row.key === key ? { ...row, ...changes } : row));
}

export function removeRows(conversationId: string, keys: string[]): void {
  const gone = new Set(keys);
  changeUnstored(conversationId, (row) => (gone.has(row.key) ? null : row));
  updateTimeline(conversationId, (timeline) =>
    timeline.rows.some((row) => gone.has(row.key))
      ? { rows: timeline.rows.filter((row) => !gone.has(row.key)) }
      : null,
  );
}

const awaitsKey = (status: DecodeStatus) => status === 'missing_session' || status === 'pending';

const idsAwaitingKey = (rows: MessageRow[]) =>
  rows.flatMap((row) =>
    row.messageId && !row.isDeleted && awaitsKey(row.decodeStatus) ? [row.messageId] : [],
  );

/** Opens what a chat shows, or the chat list says of it, without its text: a key may have come since. */
export async function redecodeAwaitingKey(conversationId: string): Promise<void> {
  const conversation = await getLocalConversation(conversationId);
  const timeline = timelineOf(conversationId);
  const waiting = timeline
    ? [...(await readStoredMessages(idsAwaitingKey(timeline.rows))).values()]
    : conversation?.lastPreviewStatus === 'missing_session'
      ? await readChainDesc(conversationId, null, 1)
      : [];
  if (waiting.length === 0) return;
  const results = await ensureDecodedViews(waiting, conversation?.type ?? 'direct', ownUserId());
  for (const [messageId, { decodeStatus }] of results) {
    if (awaitsKey(decodeStatus)) results.delete(messageId);
  }
  updateRows(conversationId, (row) => {
    const result = row.messageId ? results.get(row.messageId) : undefined;
    if (!result || row.isDeleted) return row;
    return { ...row, ...contentFields(result.renderText), decodeStatus: result.decodeStatus };
  });
  const last = waiting.find((record) => record.sequence === conversation?.lastMessageSequence);
  const result = last && results.get(last.messageId);
  if (result) {
    await refreshPreviewAfterEdit(conversationId, last.messageId, result.renderText, result.decodeStatus);
  }
}
