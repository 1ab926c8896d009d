/** A user has one reaction to a message as a whole, and one to each of its attachments. */
import type { SqlStep } from '@/platform/sql';
import { writeBatch } from '../db-queues';
import { getLocalDb } from '../local-db';
import { JSON_LIST } from '../rows';
import type { MessageReaction } from '../types';
import { notifyLocalMessagesChanged } from './changes';

type StoredReaction = MessageReaction & { messageId: string };

export async function getReactionsForMessages(messageIds: string[]): Promise<Map<string, MessageReaction[]>> {
  const reactions = new Map<string, MessageReaction[]>();
  if (messageIds.length === 0) return reactions;
  const db = await getLocalDb();
  const ids = JSON.stringify(messageIds);
  const [messageRows, attachmentRows] = await db.batch<[StoredReaction, StoredReaction]>([
    [`SELECT messageId, userId, emoji FROM local_message_reactions WHERE messageId IN ${JSON_LIST}`, [ids]],
    [
      `SELECT messageId, userId, emoji, attachmentId FROM local_attachment_reactions
        WHERE messageId IN ${JSON_LIST}`,
      [ids],
    ],
  ]);
  for (const { messageId, ...reaction } of [...messageRows.rows, ...attachmentRows.rows]) {
    const messageReactions = reactions.get(messageId);
    if (messageReactions) messageReactions.push(reaction);
    else reactions.set(messageId, [reaction]);
  }
  return reactions;
}

const insertStep = (messageId: string, { userId, emoji, attachmentId }: MessageReaction): SqlStep =>
  attachmentId
    ? [
        `INSERT OR REPLACE INTO local_attachment_reactions (messageId, userId, emoji, attachmentId)
          VALUES (?, ?, ?, ?)`,
        [messageId, userId, emoji, attachmentId],
      ]
    : [
        'INSERT INTO local_message_reactions (messageId, userId, emoji) VALUES (?, ?, ?)',
        [messageId, userId, emoji],
      ];

const deleteStep = (messageId: string, userId: string, attachmentId?: string | null): SqlStep =>
  attachmentId
    ? [
        'DELETE FROM local_attachment_reactions WHERE messageId = ? AND userId = ? AND attachmentId = ?',
        [messageId, userId, attachmentId],
      ]
    : ['DELETE FROM local_message_reactions WHERE messageId = ? AND userId = ?', [messageId, userId]];

async function writeAndNotify(messageId: string, steps: SqlStep[]): Promise<void> {
  await writeBatch(steps);
  notifyLocalMessagesChanged({ messageIds: [messageId] });
}

export const replaceReactionsForMessage = (messageId: string, reactions: MessageReaction[]) =>
  writeAndNotify(messageId, [
    ['DELETE FROM local_message_reactions WHERE messageId = ?', [messageId]],
    ['DELETE FROM local_attachment_reactions WHERE messageId = ?', [messageId]],
    ...reactions.map((reaction) => insertStep(messageId, reaction)),
  ]);

export const setLocalReaction = (
  messageId: string,
  userId: string,
  emoji: string,
  attachmentId?: string | null,
) =>
  writeAndNotify(messageId, [
    deleteStep(messageId, userId, attachmentId),
    insertStep(messageId, { userId, emoji, attachmentId }),
  ]);

export const removeLocalReaction = (messageId: string, userId: string, attachmentId?: string | null) =>
  writeAndNotify(messageId, [deleteStep(messageId, userId, attachmentId)]);
