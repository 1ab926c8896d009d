/** Messages as received. */
import type { MessageEnvelope } from '@/model/types/messages';
import type { SqlStep, SqlValue } from '@/platform/sql';
import { writeBatch, writeTransaction } from '../db-queues';
import { fill, listFieldsByRule } from '../field-types';
import { EMPTY_MESSAGE, MESSAGE_FIELDS } from '../fields';
import { getLocalDb } from '../local-db';
import { createRowWriter, JSON_LIST } from '../rows';
import type { LocalMessageRecord, MessageLocation } from '../types';
import { notifyLocalMessagesChanged } from './changes';
import { deleteViewsStep } from './views';

// `fields.ts` explains the rules.
const COLUMNS = listFieldsByRule(MESSAGE_FIELDS, 'first', 'latest', 'known');
const LATEST_COLUMNS = listFieldsByRule(MESSAGE_FIELDS, 'latest');
const KNOWN_COLUMNS = listFieldsByRule(MESSAGE_FIELDS, 'known');

const jsonOrNull = (value: unknown) =>
  value && (typeof value !== 'object' || Object.keys(value).length > 0) ? JSON.stringify(value) : null;

export function messageRecordFromEnvelope(envelope: MessageEnvelope): LocalMessageRecord {
  const source = {
    ...envelope,
    messageId: envelope.id,
    messageHeader: jsonOrNull(envelope.messageHeader),
    attachmentCipherRefs: jsonOrNull(envelope.attachmentCipherRefs),
    systemNoticePayload: jsonOrNull(envelope.systemNoticePayload),
  };
  return fill(EMPTY_MESSAGE, source, COLUMNS);
}

/** Returns whether writing the message again would change nothing. */
export const isAsStored = (record: LocalMessageRecord, stored: LocalMessageRecord | undefined): boolean =>
  stored !== undefined &&
  LATEST_COLUMNS.every((name) => record[name] === stored[name]) &&
  KNOWN_COLUMNS.every((name) => record[name] === null || record[name] === stored[name]);

/**
 * A message that is hidden on this device stays hidden. If the same message arrives under two ids, the first
 * is kept.
 */
export const createMessageSteps = createRowWriter('local_messages', MESSAGE_FIELDS, 'ON CONFLICT DO NOTHING');

/**
 * Stores all of them or none. The texts of `editedIds` are deleted in the same transaction: if the app closed
 * in between, the old ones would stay.
 */
export async function upsertMessages(records: LocalMessageRecord[], editedIds: string[] = []): Promise<void> {
  if (records.length === 0) return;
  const steps = createMessageSteps(records);
  if (editedIds.length > 0) steps.push(deleteViewsStep(editedIds));
  await writeBatch(steps);
  notifyLocalMessagesChanged({ conversationIds: records.map(({ conversationId }) => conversationId) });
}

async function queryMessage(condition: string, values: string[]): Promise<LocalMessageRecord | null> {
  const db = await getLocalDb();
  return db.getFirst<LocalMessageRecord>(`SELECT * FROM local_messages WHERE ${condition}`, values);
}

/** Includes hidden and deleted messages. */
export const getMessageById = (messageId: string) => queryMessage('messageId = ?', [messageId]);

export const getMessageByClientId = (conversationId: string, senderId: string, clientMessageId: string) =>
  queryMessage('conversationId = ? AND senderId = ? AND clientMessageId = ?', [
    conversationId,
    senderId,
    clientMessageId,
  ]);

export const getMessageByDiscussionConversationId = (discussionConversationId: string) =>
  queryMessage('discussionConversationId = ?', [discussionConversationId]);

/** Returns the comment chats of the messages in these chats. */
export async function listCommentChats(conversationIds: string[]): Promise<string[]> {
  const db = await getLocalDb();
  const posts = await db.getAll<{ comments: string }>(
    `SELECT discussionConversationId AS comments FROM local_messages
      WHERE discussionConversationId IS NOT NULL AND conversationId IN ${JSON_LIST}`,
    [JSON.stringify(conversationIds)],
  );
  return posts.map(({ comments }) => comments);
}

export const getLatestNonDeletedMessage = (conversationId: string) =>
  queryMessage(
    `conversationId = ? AND hiddenLocally = 0 AND deletedAt IS NULL
      ORDER BY CAST(sequence AS INTEGER) DESC LIMIT 1`,
    [conversationId],
  );

type Changes = Partial<Record<keyof LocalMessageRecord, string | number | null>>;

export function updateStep(messageId: string, changes: Changes): SqlStep {
  const assignments = Object.keys(changes).map((column) => `${column} = ?`);
  return [
    `UPDATE local_messages SET ${assignments.join(', ')} WHERE messageId = ?`,
    [...Object.values(changes), messageId],
  ];
}

async function update(messageId: string, changes: Changes): Promise<void> {
  const db = await getLocalDb();
  await db.run(...updateStep(messageId, changes));
}

async function updateAndNotify(messageId: string, changes: Changes): Promise<void> {
  await update(messageId, changes);
  notifyLocalMessagesChanged({ messageIds: [messageId] });
}

export const updateMessageEdited = (messageId: string, ciphertext: string | null, editedAt: string) =>
  updateAndNotify(messageId, { ciphertext, editedAt });

export const updateMessageDeleted = (messageId: string, deletedAt: string) =>
  updateAndNotify(messageId, { ciphertext: null, deletedAt });

/** Notifies no listener: nothing that is displayed depends on it. */
export const updateMessageDeliveryState = (messageId: string, deliveryState: string) =>
  update(messageId, { deliveryState });

export const updateMessageDiscussion = (
  messageId: string,
  discussionConversationId: string | null,
  discussionCommentCount: number,
) => updateAndNotify(messageId, { discussionConversationId, discussionCommentCount });

export const clearMessageDiscussion = (messageId: string) =>
  updateAndNotify(messageId, {
    discussionConversationId: null,
    discussionCommentCount: null,
    discussionUnreadCount: null,
  });

export const updateDiscussionUnreadCount = (messageId: string, discussionUnreadCount: number) =>
  updateAndNotify(messageId, { discussionUnreadCount });

/** Returns the new count. */
export async function incrementDiscussionCommentCount(messageId: string, added = 1): Promise<number> {
  const db = await getLocalDb();
  await db.run(
    'UPDATE local_messages SET discussionCommentCount = COALESCE(discussionCommentCount, 0) + ? WHERE messageId = ?',
    [added, messageId],
  );
  const message = await getMessageById(messageId);
  notifyLocalMessagesChanged({ messageIds: [messageId] });
  return message?.discussionCommentCount ?? added;
}

/** Replaces expired messages with tombstones and returns which they were. */
export async function expireLocalMessages(now: string): Promise<MessageLocation[]> {
  const condition = 'expiresAt IS NOT NULL AND expiresAt <= ? AND deletedAt IS NULL';
  let expired: MessageLocation[] = [];
  // Reads first, because usually none have expired, and any write makes other tabs read their open chats
  // again, even one that changes nothing.
  await writeTransaction(async (transaction) => {
    expired = await transaction.getAll(
      `SELECT messageId, conversationId FROM local_messages WHERE ${condition}`,
      [now],
    );
    if (expired.length === 0) return;
    await transaction.run(
      `REPLACE INTO local_message_views (messageId, conversationId, decodeStatus, decodedAt)
        SELECT messageId, conversationId, 'tombstoned', ? FROM local_messages WHERE ${condition}`,
      [now, now],
    );
    await transaction.run(
      `UPDATE local_messages SET ciphertext = NULL, attachmentCipherRefs = NULL, deletedAt = ?
        WHERE ${condition}`,
      [now, now],
    );
    // The list shows the newest remaining message, even if the server has announced a newer one that is not on
    // the device yet.
    await transaction.run(
      `UPDATE local_conversations AS chat SET lastPreviewText = NULL, lastPreviewKind = NULL
        WHERE conversationId IN ${JSON_LIST}
          AND (SELECT deletedAt FROM local_messages
            WHERE conversationId = chat.conversationId AND hiddenLocally = 0
              AND (deletedAt IS NULL OR deletedAt = ?)
            ORDER BY CAST(sequence AS INTEGER) DESC LIMIT 1) = ?`,
      [JSON.stringify(expired.map(({ conversationId }) => conversationId)), now, now],
    );
  });
  if (expired.length > 0) {
    // The chats too: at startup, it is not known yet which messages their cached first paints show.
    notifyLocalMessagesChanged({ conversationIds: expired.map(({ conversationId }) => conversationId) });
    notifyLocalMessagesChanged({ messageIds: expired.map(({ messageId }) => messageId) });
  }
  return expired;
}

/**
 * Returns the chats that still show an expired message in the list. CROSS makes the join start with the chats,
 * of which there are far fewer.
 */
export async function listChatsShowingExpired(): Promise<string[]> {
  const db = await getLocalDb();
  const chats = await db.getAll<{ conversationId: string }>(
    `SELECT chat.conversationId FROM local_conversations AS chat
      CROSS JOIN local_messages AS message
        ON message.conversationId = chat.conversationId AND message.sequence = chat.lastMessageSequence
      WHERE message.expiresAt IS NOT NULL AND message.deletedAt IS NOT NULL`,
  );
  return chats.map(({ conversationId }) => conversationId);
}

/** On this device only, and permanently. */
export async function hideMessagesLocally(messageIds: string[]): Promise<void> {
  if (messageIds.length === 0) return;
  const db = await getLocalDb();
  await db.run(`UPDATE local_messages SET hiddenLocally = 1 WHERE messageId IN ${JSON_LIST}`, [
    JSON.stringify(messageIds),
  ]);
  notifyLocalMessagesChanged({ messageIds });
}

/** Hides the notices of one call, or of all calls, and returns which they were. */
export async function hideCallNoticesLocally(callId?: string): Promise<MessageLocation[]> {
  const db = await getLocalDb();
  const callCondition = callId ? 'AND instr(systemNoticePayload, ?) > 0' : '';
  const notices = await db.getAll<MessageLocation>(
    `SELECT messageId, conversationId FROM local_messages
      WHERE hiddenLocally = 0 AND instr(systemNoticePayload, '"type":"CALL"') > 0 ${callCondition}`,
    callId ? [`"callId":${JSON.stringify(callId)}`] : [],
  );
  await hideMessagesLocally(notices.map(({ messageId }) => messageId));
  return notices;
}

/** Deletes the messages with all that belongs to them. */
const createDeletionSteps = (condition: string, values: SqlValue[]): SqlStep[] =>
  [
    ...['local_message_views', 'local_message_reactions', 'local_attachment_reactions'].map(
      (table) => `${table} WHERE messageId IN (SELECT messageId FROM local_messages WHERE ${condition})`,
    ),
    `local_messages WHERE ${condition}`,
  ].map((rows) => [`DELETE FROM ${rows}`, values]);

/**
 * Removes messages that expired too early because the device's clock was fast, except those with a pending
 * deletion. Their chats, which it returns, then fetch them again. An open chat shows them as deleted until
 * they are back.
 */
export async function deletePrematurelyExpired(now: string): Promise<string[]> {
  const prematureCondition = `expiresAt > ? AND deletedAt >= expiresAt AND hiddenLocally = 0
    AND messageId NOT IN (SELECT targetId FROM pending_operations WHERE kind = 'message_delete')`;
  const db = await getLocalDb();
  const premature = await db.getAll<MessageLocation>(
    `SELECT messageId, conversationId FROM local_messages WHERE ${prematureCondition}`,
    [now],
  );
  if (premature.length === 0) return [];
  await writeBatch(createDeletionSteps(prematureCondition, [now]));
  return [...new Set(premature.map(({ conversationId }) => conversationId))];
}

/** Deletes all messages before a position in a chat. Returns whether there were any. */
export async function deleteMessagesBefore(conversationId: string, sequence: string): Promise<boolean> {
  const condition = 'conversationId = ? AND CAST(sequence AS INTEGER) < CAST(? AS INTEGER)';
  const values = [conversationId, sequence];
  const db = await getLocalDb();
  const deleted = await db.getAll<{ messageId: string }>(
    `SELECT messageId FROM local_messages WHERE ${condition}`,
    values,
  );
  if (deleted.length === 0) return false;
  await writeBatch(createDeletionSteps(condition, values));
  notifyLocalMessagesChanged({ messageIds: deleted.map(({ messageId }) => messageId) });
  return true;
}

/** Deletes everything received in a chat, but not what is waiting to be sent there. */
export async function deleteMessagesForConversation(conversationId: string): Promise<void> {
  await writeBatch([
    ...createDeletionSteps('conversationId = ?', [conversationId]),
    ['DELETE FROM conversation_sync_state WHERE conversationId = ?', [conversationId]],
    // The position of the last message stays: hiding the chat records it, and the next start checks it if the
    // app closes now.
    [
      `UPDATE local_conversations SET pinnedMessagesJson = NULL, lastMessageSenderId = NULL, lastPreviewText = NULL,
        lastPreviewStatus = NULL, lastPreviewKind = NULL, lastPreviewCallerId = NULL, lastPreviewCallOutcome = NULL
        WHERE conversationId = ?`,
      [conversationId],
    ],
  ]);
  notifyLocalMessagesChanged({ conversationIds: [conversationId], areCleared: true });
}
