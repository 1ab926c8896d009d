/**
 * The decrypted text of each message, stored apart from the message: code that replaces a body must also
 * update its text.
 */
import type { SqlStep } from '@/platform/sql';
import { writeBatch } from '../db-queues';
import { getLocalDb } from '../local-db';
import { createInsertSteps, JSON_LIST, overwriteColumns } from '../rows';
import type { DecodedMessageText, MessageLocation, MessageView } from '../types';
import { notifyLocalMessagesChanged } from './changes';

const COLUMNS = ['messageId', 'conversationId', 'renderText', 'decodeStatus', 'decodedAt'] as const;
const ON_CONFLICT = `ON CONFLICT(messageId) DO UPDATE SET ${overwriteColumns(['renderText', 'decodeStatus', 'decodedAt'])}`;

export function createViewSteps(views: MessageView[]): SqlStep[] {
  const rows = views.map((view) => COLUMNS.map((column) => view[column]));
  return createInsertSteps('local_message_views', COLUMNS, rows, ON_CONFLICT);
}

/** A text, with the edit time of the message it was decrypted from. */
export interface DecryptedView {
  view: MessageView;
  editedAt: string | null;
}

/**
 * Writes texts without notifying the listeners, for callers that write a page in pieces and notify them once
 * it is complete. Returns the messages that were edited or deleted while they were being decrypted: their
 * texts are not stored.
 */
export async function writeViewsSilently(decryptedViews: DecryptedView[]): Promise<string[]> {
  if (decryptedViews.length === 0) return [];
  const selectChanged = `SELECT messageId FROM local_messages JOIN json_each(?) ON messageId = json_extract(value, '$[0]')
    WHERE deletedAt IS NOT NULL OR editedAt IS NOT json_extract(value, '$[1]')`;
  const editTimes = JSON.stringify(decryptedViews.map(({ view, editedAt }) => [view.messageId, editedAt]));
  const results = await writeBatch([
    [selectChanged, [editTimes]],
    ...createViewSteps(decryptedViews.map(({ view }) => view)),
    [`DELETE FROM local_message_views WHERE messageId IN (${selectChanged})`, [editTimes]],
  ]);
  return ((results?.[0]?.rows ?? []) as { messageId: string }[]).map(({ messageId }) => messageId);
}

/** Uses one transaction and one notification for the texts of a whole page. */
export async function writeViews(views: MessageView[]): Promise<void> {
  if (views.length === 0) return;
  await writeBatch(createViewSteps(views));
  notifyLocalMessagesChanged({ messageIds: views.map(({ messageId }) => messageId) });
}

export const upsertMessageView = (view: MessageView) => writeViews([view]);

/** Messages that were never decrypted are not in the map. */
export async function getMessageViews(messageIds: string[]): Promise<Map<string, MessageView>> {
  if (messageIds.length === 0) return new Map();
  const db = await getLocalDb();
  const views = await db.getAll<MessageView>(
    `SELECT * FROM local_message_views WHERE messageId IN ${JSON_LIST}`,
    [JSON.stringify(messageIds)],
  );
  return new Map(views.map((view) => [view.messageId, view]));
}

/**
 * Returns which messages were deleted or hidden here, or have expired: no event reports that. Some may exist
 * only in the feed.
 */
export async function findDeletedMessages(messageIds: string[]): Promise<ReadonlySet<string>> {
  if (messageIds.length === 0) return new Set();
  const db = await getLocalDb();
  const ids = JSON.stringify(messageIds);
  const deleted = await db.getAll<{ messageId: string }>(
    `SELECT messageId FROM local_message_views WHERE decodeStatus = 'tombstoned' AND messageId IN ${JSON_LIST}
      UNION SELECT messageId FROM local_messages WHERE hiddenLocally = 1 AND messageId IN ${JSON_LIST}`,
    [ids, ids],
  );
  return new Set(deleted.map(({ messageId }) => messageId));
}

/**
 * Searches all texts on the device. CROSS makes the join start with them, so that no other messages are
 * looked up.
 */
export async function listMessagesWithFile(attachmentId: string): Promise<MessageLocation[]> {
  const db = await getLocalDb();
  return db.getAll<MessageLocation>(
    `SELECT messageId, message.conversationId
      FROM local_message_views CROSS JOIN local_messages AS message USING (messageId)
      WHERE instr(renderText, ?) > 0 AND hiddenLocally = 0`,
    [attachmentId],
  );
}

export const deleteViewsStep = (messageIds: string[]): SqlStep => [
  `DELETE FROM local_message_views WHERE messageId IN ${JSON_LIST}`,
  [JSON.stringify(messageIds)],
];

/** From all chats, newest first. */
export async function listDecodedMessageTexts(): Promise<DecodedMessageText[]> {
  const db = await getLocalDb();
  return db.getAll<DecodedMessageText>(
    `SELECT messageId, message.conversationId, renderText, sequence, createdAt, senderId
      FROM local_message_views JOIN local_messages AS message USING (messageId)
      WHERE decodeStatus = 'decoded' AND renderText <> '' AND deletedAt IS NULL AND hiddenLocally = 0
      ORDER BY createdAt DESC`,
  );
}
