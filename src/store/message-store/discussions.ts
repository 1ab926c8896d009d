import {
  createMessageDiscussion,
  disableMessageDiscussion as disableOnServer,
  getMessages,
} from '@/api/messages-api';
import type { DiscussionChangedEvent } from '@/model/server-events';
import {
  clearMessageDiscussion,
  getLatestNonDeletedMessage,
  getMessageByDiscussionConversationId,
  getMessageById,
  incrementDiscussionCommentCount,
  updateDiscussionUnreadCount,
  updateMessageDiscussion,
} from '@/storage/messages';
import { markConversationReadLocalFirst } from './reading/read';

/** The device counts comments itself until the first event with the server's count. */
let serverCountsComments = false;

/** Returns the id of the comments chat. */
export async function openMessageDiscussion(conversationId: string, messageId: string): Promise<string> {
  const { conversationId: discussionConversationId } = await createMessageDiscussion(
    conversationId,
    messageId,
  );
  const discussionCommentCount = (await getMessageById(messageId))?.discussionCommentCount ?? 0;
  await updateMessageDiscussion(messageId, discussionConversationId, discussionCommentCount);
  return discussionConversationId;
}

export async function disableMessageDiscussion(conversationId: string, messageId: string): Promise<void> {
  await disableOnServer(conversationId, messageId);
  await clearMessageDiscussion(messageId);
}

/**
 * Marks all comments as read, including those that only the server has: a device receives comments
 * automatically only if its user takes part. Offline, marks those that are stored here.
 */
export async function markDiscussionRead(_conversationId: string, messageId: string): Promise<void> {
  const discussion = (await getMessageById(messageId))?.discussionConversationId;
  if (!discussion) return;
  await updateDiscussionUnreadCount(messageId, 0);
  const newest = await getMessages(discussion, { limit: 1 }).then(
    ({ messages }) => messages[0],
    () => getLatestNonDeletedMessage(discussion),
  );
  if (newest) markConversationReadLocalFirst(discussion, newest.sequence);
}

export async function applyDiscussionChanged(event: DiscussionChangedEvent): Promise<void> {
  const { messageId, discussionConversationId, commentCount } = event;
  serverCountsComments = true;
  if (discussionConversationId) {
    await updateMessageDiscussion(messageId, discussionConversationId, commentCount);
  } else {
    await clearMessageDiscussion(messageId); // there is nothing left to read
  }
}

/** Adds new messages of a comments chat to the count on the message they belong to. */
export async function bumpParentDiscussionCommentCount(conversationId: string, added: number): Promise<void> {
  if (serverCountsComments || added === 0) return;
  const parent = await getMessageByDiscussionConversationId(conversationId);
  if (!parent) return;
  await incrementDiscussionCommentCount(parent.messageId, added);
}
