import type { SqlStep } from '@/platform/sql';
import { writeBatch } from '../db-queues';
import { getLocalDb } from '../local-db';
import { insertSteps, LISTED, takeIncoming } from '../rows';
import type { DecodedMessageText, MessageView } from '../types';
import { notifyLocalMessagesChanged } from './changes';

/** The opened text of each message, apart from the message: who replaces a body takes care of its text, too. */

const COLUMNS = ['messageId', 'conversationId', 'renderText', 'decodeStatus', 'decodedAt'] as const;
const RENEW = `ON CONFLICT(messageId) DO UPDATE SET ${takeIncoming(['renderText', 'decodeStatus', 'decodedAt'])}`;

export function viewSteps(views: MessageView[]): SqlStep[] {
  const rows = views.map((view) => COLUMNS.map((column) => view[column]));
  return insertSteps('local_message_views', COLUMNS, rows, RENEW);
}

/** For who writes a page in pieces, and tells of it when it is whole. */
export async function writeViewsUntold(views: MessageView[]): Promise<void> {
  if (views.length > 0) await writeBatch(viewSteps(views));
}

/** One transaction and one notice for the texts of a whole page. */
export async function writeViews(views: MessageView[]): Promise<void> {
  if (views.length === 0) return;
  await writeViewsUntold(views);
  notifyLocalMessagesChanged({ messageIds: views.map(({ messageId }) => messageId) });
}

export const upsertMessageView = (view: MessageView) => writeViews([view]);

/** Messages that were never opened are not in the map. */
export async function getMessageViews(messageIds: string[]): Promise<Map<string, MessageView>> {
  if (messageIds.length === 0) return new Map();
  const db = await getLocalDb();
  const views = await db.getAll<MessageView>(
    `SELECT * FROM local_message_views WHERE messageId IN ${LISTED}`,
    [JSON.stringify(messageIds)],
  );
  return new Map(views.map((view) => [view.messageId, view]));
}

export async function deleteMessageViews(messageIds: string[]): Promise<void> {
  if (messageIds.length === 0) return;
  const db = await getLocalDb();
  await db.run(`DELETE FROM local_message_views WHERE messageId IN ${LISTED}`, [JSON.stringify(messageIds)]);
  notifyLocalMessagesChanged({ messageIds });
}

/** Of all chats, the newest first. */
export async function listDecodedMessageTexts(): Promise<DecodedMessageText[]> {
  const db = await getLocalDb();
  return db.getAll<DecodedMessageText>(
    `SELECT messageId, message.conversationId, renderText, sequence, createdAt, senderId
      FROM local_message_views JOIN local_messages AS message USING (messageId)
      WHERE decodeStatus = 'decoded' AND renderText <> '' AND deletedAt IS NULL AND hiddenLocally = 0
      ORDER BY createdAt DESC`,
  );
}
