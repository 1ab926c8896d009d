/** Messages that the server has not accepted yet. They are sent even while the decoy chats are displayed. */
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { pendingRowKey } from '@/model/row-keys';
import type { SqlStep } from '@/platform/sql';
import { selectConversation, toConversation } from '../conversations';
import { writeBatch } from '../db-queues';
import type { RecordOf } from '../field-types';
import { OUTGOING_FIELDS } from '../fields';
import { getAccountDb, getLocalDb } from '../local-db';
import { createRowWriter, JSON_LIST, parseList } from '../rows';
import type { LocalConversationRecord, PendingOutgoingMessage, PendingSendStatus } from '../types';
import { withUnsentBackup } from '../unsent-backup';
import { notifyLocalMessagesChanged } from './changes';

const createOutgoingSteps = createRowWriter('pending_outgoing_messages', OUTGOING_FIELDS);

export type StoredOutgoing = RecordOf<typeof OUTGOING_FIELDS>;

const listOrNull = (values: unknown[]) => (values.length > 0 ? JSON.stringify(values) : null);

const toRow = (message: PendingOutgoingMessage) => ({
  ...message,
  attachmentTransferId: listOrNull(message.attachmentTransferIds),
  attachmentsJson: listOrNull(message.attachments),
});

const notifyRowChanged = (localPendingId: string) =>
  notifyLocalMessagesChanged({ rowKeys: [pendingRowKey(localPendingId)] });

function notifyAdded({ conversationId, localPendingId }: PendingOutgoingMessage): void {
  notifyLocalMessagesChanged({ conversationIds: [conversationId] });
  notifyRowChanged(localPendingId);
}

/**
 * Messages are displayed and sent in the order of their times, so none may be older than those written before
 * it, even if the clock was set back.
 */
const KEEP_ORDER = `UPDATE pending_outgoing_messages AS message SET createdAt =
  (SELECT MAX(createdAt) FROM pending_outgoing_messages AS earlier
    WHERE earlier.conversationId = message.conversationId AND earlier.rowid <= message.rowid)
  WHERE localPendingId = ?`;

/** Stores a message. If it is already stored, only its sending status is updated. */
export async function upsertPendingOutgoing(message: PendingOutgoingMessage): Promise<void> {
  const row = toRow(message);
  await withUnsentBackup(row, async () => {
    const db = await getAccountDb();
    const steps: SqlStep[] = [...createOutgoingSteps([row]), [KEEP_ORDER, [row.localPendingId]]];
    // In one transaction: the sender reads the outbox right afterwards.
    await db.batch(steps, { transaction: true });
    await db.save(); // a message shown as stored must survive if the page closes suddenly
  });
  notifyAdded(message);
}

/** Stores a message in a decoy chat, where it stays pending forever. */
export async function storeDecoyOutgoing(message: PendingOutgoingMessage): Promise<void> {
  await writeBatch(createOutgoingSteps([toRow(message)]));
  notifyAdded(message);
}

async function readOutgoing(
  clause: string,
  values: string[],
  dbPromise = getAccountDb(),
): Promise<PendingOutgoingMessage[]> {
  const db = await dbPromise;
  const rows = await db.getAll<StoredOutgoing>(`SELECT * FROM pending_outgoing_messages ${clause}`, values);
  return rows.map(toPendingOutgoing);
}

/** Oldest first, whatever their status. */
export const listPendingOutgoing = (conversationId: string) =>
  readOutgoing('WHERE conversationId = ? ORDER BY createdAt, rowid', [conversationId]);

/** Reads the displayed chats by default; the sender passes the account's database. */
export const listAllUnsentPendingOutgoing = (dbPromise = getLocalDb()) =>
  readOutgoing("WHERE sendStatus <> 'sent' ORDER BY createdAt, rowid", [], dbPromise);

export async function getPendingOutgoingByClientMessageId(
  clientMessageId: string,
): Promise<PendingOutgoingMessage | null> {
  return (await readOutgoing('WHERE clientMessageId = ?', [clientMessageId]))[0] ?? null;
}

/** The next message to send in a chat, with everything needed to send it. */
export interface OutboxItem {
  message: PendingOutgoingMessage;
  chat: LocalConversationRecord | null;
  /** Author of the message it replies to. */
  replyToSenderId: string | null;
}

/**
 * Returns the oldest message that needs no upload. Skips `attemptedIds`, and messages that have failed unless
 * they are in `retriedIds`.
 */
export async function readNextOutboxItem(
  conversationId: string,
  { attemptedIds, retriedIds }: { attemptedIds: string[]; retriedIds: string[] },
): Promise<OutboxItem | null> {
  const fromNextMessage = `FROM pending_outgoing_messages WHERE conversationId = ? AND attachmentTransferId IS NULL
    AND localPendingId NOT IN ${JSON_LIST} AND (sendStatus = 'pending' OR localPendingId IN ${JSON_LIST})
    ORDER BY createdAt, rowid LIMIT 1`;
  const values = [conversationId, JSON.stringify(attemptedIds), JSON.stringify(retriedIds)];
  const db = await getAccountDb();
  const [messages, chats, repliedMessages] = await db.batch<
    [StoredOutgoing, Record<string, unknown>, { senderId: string | null }]
  >([
    [`SELECT * ${fromNextMessage}`, values],
    selectConversation(conversationId),
    [
      `SELECT senderId FROM local_messages WHERE messageId = (SELECT replyToMessageId ${fromNextMessage})`,
      values,
    ],
  ]);
  const [message] = messages.rows;
  const [chat] = chats.rows;
  return message
    ? {
        message: toPendingOutgoing(message),
        chat: chat ? toConversation(chat) : null,
        replyToSenderId: repliedMessages.rows[0]?.senderId ?? null,
      }
    : null;
}

export function toPendingOutgoing(row: StoredOutgoing): PendingOutgoingMessage {
  const {
    attachmentTransferId,
    attachmentsJson,
    attachmentLocalUri: _uri,
    attachmentName: _name,
    attachmentMime: _mime,
    attachmentKind: _kind,
    attachmentWidth: _width,
    attachmentHeight: _height,
    ...message
  } = row;
  return {
    ...message,
    attachmentTransferIds: attachmentTransferId
      ? (parseList<string>(attachmentTransferId) ?? [attachmentTransferId])
      : [],
    attachments: attachmentsJson
      ? (parseList<OutgoingAttachment>(attachmentsJson) ?? [])
      : readLegacyAttachment(row),
  };
}

function readLegacyAttachment(row: StoredOutgoing): OutgoingAttachment[] {
  const { attachmentLocalUri, attachmentName, attachmentMime, attachmentKind } = row;
  if (!attachmentLocalUri || !attachmentName || !attachmentMime || !attachmentKind) return [];
  return [
    {
      localUri: attachmentLocalUri,
      name: attachmentName,
      mime: attachmentMime,
      kind: attachmentKind,
      width: row.attachmentWidth,
      height: row.attachmentHeight,
    },
  ];
}

export async function updatePendingOutgoingStatus(
  localPendingId: string,
  sendStatus: PendingSendStatus,
  lastErrorMessage: string | null,
  retryCount: number,
): Promise<void> {
  const db = await getAccountDb();
  await db.run(
    `UPDATE pending_outgoing_messages SET sendStatus = ?, lastErrorMessage = ?, retryCount = ?
      WHERE localPendingId = ?`,
    [sendStatus, lastErrorMessage, retryCount, localPendingId],
  );
  notifyRowChanged(localPendingId);
}

/** Assigns a thread that was created while the message was waiting. */
export async function storePendingThread(localPendingId: string, threadId: string): Promise<void> {
  const db = await getAccountDb();
  await db.run('UPDATE pending_outgoing_messages SET threadId = ? WHERE localPendingId = ?', [
    threadId,
    localPendingId,
  ]);
  notifyRowChanged(localPendingId);
}

/** Stores the final text of a message with files; from now on it is sent like any other. */
export async function storeFinishedContent(localPendingId: string, contentText: string): Promise<void> {
  const db = await getAccountDb();
  await db.run(
    `UPDATE pending_outgoing_messages
      SET contentText = ?, attachmentTransferId = NULL, sendStatus = 'pending', lastErrorMessage = NULL
      WHERE localPendingId = ?`,
    [contentText, localPendingId],
  );
  notifyRowChanged(localPendingId);
}

/** Clears the uploads of a message once they have finished; their results are stored with it. */
export async function clearPendingAttachmentTransferId(localPendingId: string): Promise<void> {
  const db = await getAccountDb();
  await db.run('UPDATE pending_outgoing_messages SET attachmentTransferId = NULL WHERE localPendingId = ?', [
    localPendingId,
  ]);
}

export async function deletePendingOutgoing(
  localPendingId: string,
  dbPromise = getAccountDb(),
): Promise<void> {
  const db = await dbPromise;
  await db.run('DELETE FROM pending_outgoing_messages WHERE localPendingId = ?', [localPendingId]);
  notifyRowChanged(localPendingId);
}
