import { writeTransaction } from '../db-queues';
import { getLocalDb } from '../local-db';
import { LISTED } from '../rows';
import type { MessageReaction } from '../types';
import { notifyLocalMessagesChanged } from './changes';

/** One reaction a person for a whole message, and one for each of its attachments. */

type StoredReaction = MessageReaction & { messageId: string };

export async function getReactionsForMessages(messageIds: string[]): Promise<Map<string, MessageReaction[]>> {
  const reactions = new Map<string, MessageReaction[]>();
  if (messageIds.length === 0) return reactions;
  const db = await getLocalDb();
  const ids = JSON.stringify(messageIds);
  const found = [
    ...(await db.getAll<StoredReaction>(
      `SELECT messageId, userId, emoji FROM local_message_reactions WHERE messageId IN ${LISTED}`,
      [ids],
    )),
    ...(await db.getAll<StoredReaction>(
      `SELECT messageId, userId, emoji, attachmentId FROM local_attachment_reactions
        WHERE messageId IN ${LISTED}`,
      [ids],
    )),
  ];
  for (const { messageId, ...reaction } of found) {
    const others = reactions.get(messageId);
    if (others) others.push(reaction);
    else reactions.set(messageId, [reaction]);
  }
  return reactions;
}

const tableOf = (attachmentId: string | null | undefined) =>
  attachmentId ? 'local_attachment_reactions' : 'local_message_reactions';

export async function replaceReactionsForMessage(
  messageId: string,
  reactions: MessageReaction[],
): Promise<void> {
  await writeTransaction(async (raw) => {
    await raw.run('DELETE FROM local_message_reactions WHERE messageId = ?', [messageId]);
    await raw.run('DELETE FROM local_attachment_reactions WHERE messageId = ?', [messageId]);
    for (const { userId, emoji, attachmentId } of reactions) {
      if (attachmentId) {
        await raw.run(
          `INSERT OR REPLACE INTO local_attachment_reactions (messageId, userId, attachmentId, emoji)
            VALUES (?, ?, ?, ?)`,
          [messageId, userId, attachmentId, emoji],
        );
      } else {
        await raw.run('INSERT INTO local_message_reactions (messageId, userId, emoji) VALUES (?, ?, ?)', [
          messageId,
          userId,
          emoji,
        ]);
      }
    }
  });
  notifyLocalMessagesChanged({ messageIds: [messageId] });
}

export async function setLocalReaction(
  messageId: string,
  userId: string,
  emoji: string,
  attachmentId?: string | null,
): Promise<void> {
  const db = await getLocalDb();
  const [column, value] = attachmentId ? [', attachmentId', [attachmentId]] : ['', []];
  await db.run(
    `INSERT OR REPLACE INTO ${tableOf(attachmentId)} (messageId, userId, emoji${column})
      VALUES (?, ?, ?${attachmentId ? ', ?' : ''})`,
    [messageId, userId, emoji, ...value],
  );
  notifyLocalMessagesChanged({ messageIds: [messageId] });
}

export async function removeLocalReaction(
  messageId: string,
  userId: string,
  attachmentId?: string | null,
): Promise<void> {
  const db = await getLocalDb();
  await db.run(
    `DELETE FROM ${tableOf(attachmentId)} WHERE messageId = ? AND userId = ?
      ${attachmentId ? 'AND attachmentId = ?' : ''}`,
    attachmentId ? [messageId, userId, attachmentId] : [messageId, userId],
  );
  notifyLocalMessagesChanged({ messageIds: [messageId] });
}
