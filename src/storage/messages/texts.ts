/** The texts of messages, with only the columns needed to search a long history. */
import { getLocalDb } from '../local-db';
import { JSON_LIST } from '../rows';
import type { DecodedMessageText, MessageView } from '../types';
import { NOT_HIDDEN, sequenceCondition } from './position-sql';

export interface MessageText extends Omit<DecodedMessageText, 'conversationId' | 'renderText'> {
  renderText: string | null;
  /** Null if not decrypted yet. */
  decodeStatus: MessageView['decodeStatus'] | null;
}

const TEXTS = `SELECT message.messageId, sequence, createdAt, senderId, renderText, decodeStatus
  FROM local_messages AS message LEFT JOIN local_message_views AS view ON view.messageId = message.messageId`;
const IS_VISIBLE = `AND deletedAt IS NULL ${NOT_HIDDEN}`;

/** Newest first, below `beforeSequence` if it is given. */
export async function listMessageTexts(
  conversationId: string,
  beforeSequence: string | null,
  limit: number,
): Promise<MessageText[]> {
  const db = await getLocalDb();
  return db.getAll<MessageText>(
    `${TEXTS} WHERE message.conversationId = ? ${IS_VISIBLE} ${beforeSequence ? sequenceCondition('<') : ''}
      ORDER BY CAST(sequence AS INTEGER) DESC LIMIT ?`,
    [conversationId, ...(beforeSequence ? [beforeSequence] : []), limit],
  );
}

export async function readMessageTexts(messageIds: string[]): Promise<MessageText[]> {
  const db = await getLocalDb();
  return db.getAll<MessageText>(`${TEXTS} WHERE message.messageId IN ${JSON_LIST} ${IS_VISIBLE}`, [
    JSON.stringify(messageIds),
  ]);
}

async function findAttachmentIds(query: string, conversationIds: string[]): Promise<string[]> {
  const db = await getLocalDb();
  const messages = await db.getAll<{ renderText: string }>(query, [JSON.stringify(conversationIds)]);
  return messages.flatMap(({ renderText }) =>
    [...renderText.matchAll(/"attachmentId":\s*"([^"]+)"/g)].map(([, id]) => id!),
  );
}

/** Lists the files in these chats. Only the messages name them: downloads are stored without their chat. */
export const listAttachmentIds = (conversationIds: string[]) =>
  findAttachmentIds(
    `${TEXTS} WHERE message.conversationId IN ${JSON_LIST} AND instr(renderText, '"attachmentId"') > 0`,
    conversationIds,
  );

/** Lists the documents in all other chats, except those of deleted messages. */
export const listDocumentIdsOutside = (conversationIds: string[]) =>
  findAttachmentIds(
    `SELECT renderText FROM local_message_views CROSS JOIN local_messages AS message USING (messageId)
      WHERE instr(renderText, '"kind":"file"') > 0 AND message.conversationId NOT IN ${JSON_LIST} ${NOT_HIDDEN}`,
    conversationIds,
  );
