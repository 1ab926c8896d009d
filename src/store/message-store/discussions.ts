import { createMessageDiscussion, disableMessageDiscussion, markConversationRead } from '@/api/messages-api';
import { createDevLogger } from '@/core/dev-logger';
import { forThisAccount, isDecoyMode } from '@/core/this-account';
import {
  clearMessageDiscussion,
  getMessageByDiscussionConversationId,
  getMessageById,
  incrementDiscussionCommentCount,
  listMessagesDesc,
  updateDiscussionUnreadCount,
  updateMessageDiscussion,
} from '@/storage/messages';
import type { DiscussionActions, InternalActions, Slice } from './types';

const log = createDevLogger('message-store');

/** Until the first event of the server counts the comments, this device counts them itself. */
let serverCountsComments = false;

type DiscussionSlice = DiscussionActions &
  Pick<InternalActions, 'applyDiscussionChanged' | 'bumpParentDiscussionCommentCount'>;

export const createDiscussionSlice: Slice<DiscussionSlice> = (_set, get) => ({
  async openMessageDiscussion(conversationId, messageId) {
    const { conversationId: discussionConversationId } = await forThisAccount(
      createMessageDiscussion(conversationId, messageId),
    );
    const discussionCommentCount = (await getMessageById(messageId))?.discussionCommentCount ?? 0;
    await updateMessageDiscussion(messageId, discussionConversationId, discussionCommentCount);
    await updateDiscussionUnreadCount(messageId, 0);
    get().updateRow(conversationId, messageId, {
      discussionConversationId,
      discussionCommentCount,
      discussionUnreadCount: 0,
    });
    return discussionConversationId;
  },

  async disableMessageDiscussion(conversationId, messageId) {
    await forThisAccount(disableMessageDiscussion(conversationId, messageId));
    await clearMessageDiscussion(messageId);
    get().updateRow(conversationId, messageId, {
      discussionConversationId: null,
      discussionCommentCount: null,
      discussionUnreadCount: null,
    });
  },

  async markDiscussionRead(conversationId, messageId) {
    const discussion = (await getMessageById(messageId))?.discussionConversationId;
    if (!discussion) return;
    await updateDiscussionUnreadCount(messageId, 0);
    get().updateRow(conversationId, messageId, { discussionUnreadCount: 0 });
    const [newest] = await listMessagesDesc(discussion, { limit: 1 });
    if (!newest) return;
    markConversationRead(discussion, { sequence: newest.sequence }).catch((error) =>
      log('discussion read mark not sent', { error }),
    );
  },

  async applyDiscussionChanged({ conversationId, messageId, discussionConversationId, commentCount }) {
    if (isDecoyMode()) return;
    serverCountsComments = true;
    await updateMessageDiscussion(messageId, discussionConversationId, commentCount);
    get().updateRow(conversationId, messageId, {
      discussionConversationId,
      discussionCommentCount: commentCount,
    });
  },

  async bumpParentDiscussionCommentCount(conversationId, added) {
    if (serverCountsComments || added === 0) return;
    const parent = await getMessageByDiscussionConversationId(conversationId);
    if (!parent) return;
    const discussionCommentCount = await incrementDiscussionCommentCount(parent.messageId, added);
    get().updateRow(parent.conversationId, parent.messageId, { discussionCommentCount });
  },
});
