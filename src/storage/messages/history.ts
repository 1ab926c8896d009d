/**
 * Reads the messages of a chat in order. Sequences are decimal strings, so they are compared as integers,
 * with the same expression as in the index. Each message refers to the one before it: functions with "chain"
 * in their name include messages hidden on this device, or some would seem to be missing.
 */
import { getLocalDb } from '../local-db';
import { JSON_LIST } from '../rows';
import type { LocalMessageRecord } from '../types';
import { NOT_HIDDEN, selectNewerCount, sequenceCondition } from './position-sql';

/** A message as stored in the database. */
export type StoredMessage = LocalMessageRecord;

async function queryMessages(
  conversationId: string,
  conditions: string,
  sequences: string[],
  order: 'ASC' | 'DESC',
  limit: number,
): Promise<StoredMessage[]> {
  const db = await getLocalDb();
  return db.getAll<StoredMessage>(
    `SELECT * FROM local_messages WHERE conversationId = ? ${conditions}
      ORDER BY CAST(sequence AS INTEGER) ${order} LIMIT ?`,
    [conversationId, ...sequences, limit],
  );
}

/** Newest first, below `beforeSequence` if it is given. */
export const readChainDesc = (conversationId: string, beforeSequence: string | null, limit: number) =>
  beforeSequence === null
    ? queryMessages(conversationId, '', [], 'DESC', limit)
    : queryMessages(conversationId, sequenceCondition('<'), [beforeSequence], 'DESC', limit);

/** Oldest first, starting at `fromSequence`. */
export const readChainAsc = (conversationId: string, fromSequence: string, limit: number) =>
  queryMessages(conversationId, sequenceCondition('>='), [fromSequence], 'ASC', limit);

/** Newest first, deleted ones included. A negative limit reads everything. */
export const listMessagesDesc = (
  conversationId: string,
  { beforeSequence, limit }: { beforeSequence?: string; limit: number },
) =>
  beforeSequence
    ? queryMessages(
        conversationId,
        `${NOT_HIDDEN} ${sequenceCondition('<')}`,
        [beforeSequence],
        'DESC',
        limit,
      )
    : queryMessages(conversationId, NOT_HIDDEN, [], 'DESC', limit);

/** Oldest first, from the given position on. */
export const listMessagesFromSequenceAsc = (
  conversationId: string,
  fromSequence: string,
  { limit, inclusive }: { limit: number; inclusive: boolean },
) =>
  queryMessages(
    conversationId,
    `${NOT_HIDDEN} ${sequenceCondition(inclusive ? '>=' : '>')}`,
    [fromSequence],
    'ASC',
    limit,
  );

export async function countNewerMessages(conversationId: string, sequence: string): Promise<number> {
  const db = await getLocalDb();
  return (await db.getFirst<{ count: number }>(...selectNewerCount(conversationId, sequence)))?.count ?? 0;
}

export type StoredLink = Pick<
  StoredMessage,
  'messageId' | 'sequence' | 'prevSequence' | 'senderId' | 'deletedAt' | 'hiddenLocally'
>;

/** Returns the newest messages without their texts; a limit of -1 reads all. */
export async function readChainLinks(conversationId: string, limit: number): Promise<StoredLink[]> {
  const db = await getLocalDb();
  return db.getAll<StoredLink>(
    `SELECT messageId, sequence, prevSequence, senderId, deletedAt, hiddenLocally FROM local_messages
      WHERE conversationId = ? ORDER BY CAST(sequence AS INTEGER) DESC LIMIT ?`,
    [conversationId, limit],
  );
}

export async function readStoredMessages(messageIds: string[]): Promise<Map<string, StoredMessage>> {
  if (messageIds.length === 0) return new Map();
  const db = await getLocalDb();
  const records = await db.getAll<StoredMessage>(
    `SELECT * FROM local_messages WHERE messageId IN ${JSON_LIST}`,
    [JSON.stringify(messageIds)],
  );
  return new Map(records.map((record) => [record.messageId, record]));
}
