import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { writeBatch } from './db-queues';
import { getLocalDb } from './local-db';
import { listAttachmentIds, notifyLocalMessagesChanged } from './messages';
import { JSON_LIST } from './rows';

/** The prefix of `local_feed_cache` keys for the data of a space, such as its members. */
export const SPACE_DATA_PREFIX = 'spaceData:';

export interface RemovedChats {
  conversationIds: string[];
  /** Files that were downloaded from them. */
  attachmentIds: string[];
}

/**
 * Finds chats in every list, including the hidden folder, whose space is not in `spaceIds`, and their
 * comments.
 */
export async function findChatsOutsideSpaces(spaceIds: string[]): Promise<RemovedChats> {
  const db = await getLocalDb();
  const chats = await db.getAll<{ conversationId: string }>(
    `WITH removed AS (
       SELECT conversationId FROM local_conversations WHERE coalesce(spaceId, ?) NOT IN ${JSON_LIST}
     )
     SELECT conversationId FROM removed
     UNION SELECT discussionConversationId FROM local_messages
      WHERE discussionConversationId IS NOT NULL AND conversationId IN removed`,
    [LEGACY_SPACE_ID, JSON.stringify(spaceIds)],
  );
  const conversationIds = chats.map(({ conversationId }) => conversationId);
  return { conversationIds, attachmentIds: await listAttachmentIds(conversationIds) };
}

/**
 * Deletes the chats with everything in them, and the member tags of spaces that are not in `spaceIds`. Read
 * marks, queued changes and planned deletions stay: the server still has to receive them.
 */
export async function deleteRemovedChats(conversationIds: string[], spaceIds: string[]): Promise<void> {
  const chats = JSON.stringify(conversationIds);
  const inMessages = `messageId IN (SELECT messageId FROM local_messages WHERE conversationId IN ${JSON_LIST})`;
  const inChats = `conversationId IN ${JSON_LIST}`;
  await writeBatch([
    ...[
      `local_message_views WHERE ${inMessages}`,
      `local_message_reactions WHERE ${inMessages}`,
      `local_attachment_reactions WHERE ${inMessages}`,
      `local_messages WHERE ${inChats}`,
      `conversation_sync_state WHERE ${inChats}`,
      `pending_outgoing_messages WHERE ${inChats}`,
      `message_plans WHERE kind = 'message_files' AND ${inChats}`,
      `local_attachment_transfers WHERE ${inChats}`,
      `local_conversation_members WHERE ${inChats}`,
      `local_calls WHERE ${inChats}`,
      `local_conversations WHERE ${inChats}`,
    ].map((rows): [string, string[]] => [`DELETE FROM ${rows}`, [chats]]),
    [`DELETE FROM local_space_member_tags WHERE spaceId NOT IN ${JSON_LIST}`, [JSON.stringify(spaceIds)]],
    // Data of the remaining spaces is loaded again.
    ['DELETE FROM local_feed_cache WHERE key GLOB ?', [`${SPACE_DATA_PREFIX}*`]],
  ]);
  notifyLocalMessagesChanged({ conversationIds });
}
