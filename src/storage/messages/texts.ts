import { getLocalDb } from '../local-db';
import { LISTED } from '../rows';
import type { DecodedMessageText, MessageView } from '../types';
import { beside, VISIBLE } from './places';

/** The message texts of one chat, with only the columns needed to search a long history. */

export interface MessageText extends Omit<DecodedMessageText, 'conversationId' | 'renderText'> {
  renderText: string | null;
  /** Null if not decrypted yet. */
  decodeStatus: MessageView['decodeStatus'] | null;
}

const TEXTS = `SELECT message.messageId, sequence, createdAt, senderId, renderText, decodeStatus
  FROM local_messages AS message LEFT JOIN local_message_views AS view ON view.messageId = message.messageId`;
const SHOWN = `AND deletedAt IS NULL ${VISIBLE}`;

/** Newest first, below `beforeSequence` if it is given. */
export async function listMessageTexts(
  conversationId: string,
  beforeSequence: string | null,
  limit: number,
): Promise<MessageText[]> {
  const db = await getLocalDb();
  return db.getAll<MessageText>(
    `${TEXTS} WHERE message.conversationId = ? ${SHOWN} ${beforeSequence ? beside('<') : ''}
      ORDER BY CAST(sequence AS INTEGER) DESC LIMIT ?`,
    [conversationId, ...(beforeSequence ? [beforeSequence] : []), limit],
  );
}

export async function readMessageTexts(messageIds: string[]): Promise<MessageText[]> {
  const db = await getLocalDb();
  return db.getAll<MessageText>(`${TEXTS} WHERE message.messageId IN ${LISTED} ${SHOWN}`, [
    JSON.stringify(messageIds),
  ]);
}
