import { pendingRowKey } from '@/model/row-keys';
import type { MessageReaction } from '@/model/types/messages';
import { writeTransaction } from '@/storage/db-queues';
import { getLocalDb } from '@/storage/local-db';
import { insertRows, takeIncoming } from '@/storage/rows';
import type { LocalMessageRecord, MessageView } from '@/storage/types';
import { getMessageViews, getReactionsForMessages, notifyLocalMessagesChanged } from '.';

/** Ids in one query; more would pass the database's limit of bound values. */
const VIEW_READ_CHUNK = 500;

/** A message as it lies in the database, the ones hidden on this device included: they are links of the chain. */
export type StoredMessage = LocalMessageRecord & { hiddenLocally: number };

function chunksOf<T>(values: T[], size = VIEW_READ_CHUNK): T[][] {
  return Array.from({ length: Math.ceil(values.length / size) }, (_, index) =>
    values.slice(index * size, (index + 1) * size),
  );
}

const placeholders = (values: unknown[]) => values.map(() => '?').join(',');

/** Newest first, below `beforeSequence` when it is given. */
export async function readChainDesc(
  conversationId: string,
  beforeSequence: string | null,
  limit: number,
): Promise<StoredMessage[]> {
  const db = await getLocalDb();
  return db.getAll<StoredMessage>(
    `SELECT * FROM local_messages
      WHERE conversationId = ?${beforeSequence === null ? '' : ' AND CAST(sequence AS INTEGER) < CAST(? AS INTEGER)'}
      ORDER BY CAST(sequence AS INTEGER) DESC LIMIT ?`,
    beforeSequence === null ? [conversationId, limit] : [conversationId, beforeSequence, limit],
  );
}

/** Oldest first, from `fromSequence` on. */
export async function readChainAsc(
  conversationId: string,
  fromSequence: string,
  limit: number,
): Promise<StoredMessage[]> {
  const db = await getLocalDb();
  return db.getAll<StoredMessage>(
    `SELECT * FROM local_messages
      WHERE conversationId = ? AND CAST(sequence AS INTEGER) >= CAST(? AS INTEGER)
      ORDER BY CAST(sequence AS INTEGER) LIMIT ?`,
    [conversationId, fromSequence, limit],
  );
}

export async function countStoredNewer(conversationId: string, sequence: string): Promise<number> {
  const db = await getLocalDb();
  const row = await db.getFirst<{ count: number }>(
    `SELECT COUNT(*) AS count FROM local_messages WHERE conversationId = ? AND hiddenLocally = 0
      AND CAST(sequence AS INTEGER) > CAST(? AS INTEGER)`,
    [conversationId, sequence],
  );
  return row?.count ?? 0;
}

export type StoredLink = Pick<
  StoredMessage,
  'sequence' | 'prevSequence' | 'senderId' | 'deletedAt' | 'hiddenLocally'
>;

/** The newest messages without their texts; a limit of -1 reads all. */
export async function readChainLinks(conversationId: string, limit: number): Promise<StoredLink[]> {
  const db = await getLocalDb();
  return db.getAll<StoredLink>(
    `SELECT sequence, prevSequence, senderId, deletedAt, hiddenLocally FROM local_messages
      WHERE conversationId = ? ORDER BY CAST(sequence AS INTEGER) DESC LIMIT ?`,
    [conversationId, limit],
  );
}

export async function readStoredMessages(messageIds: string[]): Promise<Map<string, StoredMessage>> {
  const found = new Map<string, StoredMessage>();
  if (messageIds.length === 0) return found;
  const db = await getLocalDb();
  for (const ids of chunksOf(messageIds)) {
    const records = await db.getAll<StoredMessage>(
      `SELECT * FROM local_messages WHERE messageId IN (${placeholders(ids)})`,
      ids,
    );
    for (const record of records) found.set(record.messageId, record);
  }
  return found;
}

/** Which of the messages this user sent have reached the chat already. */
export async function readDeliveredClientIds(
  conversationId: string,
  senderId: string,
  clientMessageIds: string[],
): Promise<Set<string>> {
  const found = new Set<string>();
  if (clientMessageIds.length === 0) return found;
  const db = await getLocalDb();
  for (const ids of chunksOf(clientMessageIds)) {
    const records = await db.getAll<{ clientMessageId: string }>(
      `SELECT clientMessageId FROM local_messages
        WHERE conversationId = ? AND senderId = ? AND clientMessageId IN (${placeholders(ids)})`,
      [conversationId, senderId, ...ids],
    );
    for (const record of records) found.add(record.clientMessageId);
  }
  return found;
}

export async function readViews(messageIds: string[]): Promise<Map<string, MessageView>> {
  const found = new Map<string, MessageView>();
  for (const ids of chunksOf(messageIds)) {
    for (const [id, view] of await getMessageViews(ids)) found.set(id, view);
  }
  return found;
}

export async function readReactions(messageIds: string[]): Promise<Map<string, MessageReaction[]>> {
  const found = new Map<string, MessageReaction[]>();
  for (const ids of chunksOf(messageIds)) {
    for (const [id, reactions] of await getReactionsForMessages(ids)) found.set(id, reactions);
  }
  return found;
}

const VIEW_COLUMNS = ['messageId', 'conversationId', 'renderText', 'decodeStatus', 'decodedAt'] as const;
const RENEW_VIEW = `ON CONFLICT(messageId) DO UPDATE SET ${takeIncoming(['renderText', 'decodeStatus', 'decodedAt'])}`;

/** One transaction and one notice for the texts of a whole page. */
export async function writeViews(views: MessageView[]): Promise<void> {
  if (views.length === 0) return;
  const rows = views.map((view) => VIEW_COLUMNS.map((column) => view[column]));
  await writeTransaction((raw) => insertRows(raw, 'local_message_views', VIEW_COLUMNS, rows, RENEW_VIEW));
  notifyLocalMessagesChanged({ messageIds: views.map((view) => view.messageId) });
}

/** The finished text of a message with files; from now on it is sent like any other. */
export async function storeFinishedContent(localPendingId: string, contentText: string): Promise<void> {
  const db = await getLocalDb();
  await db.run(
    `UPDATE pending_outgoing_messages
      SET contentText = ?, attachmentTransferId = NULL, sendStatus = 'pending', lastErrorMessage = NULL
      WHERE localPendingId = ?`,
    [contentText, localPendingId],
  );
  notifyLocalMessagesChanged({ rowKeys: [pendingRowKey(localPendingId)] });
}
