import { resolveDirectConversationId } from '@/features/navigation/direct-chats';
import { openChatScreen } from '@/features/navigation/open-chat';
import { openForward } from '@/features/navigation/open-forward';
import { isImageAttachment } from '@/model/contents/attachments';
import { encodeFeedReplyMessage, type FeedQuote } from '@/model/contents/feed-quote';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import type { ConversationContext } from '@/model/types/timeline';
import { getMessageViews } from '@/storage/messages';
import { appAlert } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import { type FeedReplyRoute, feedSnippet, getForwardedText } from './item-rules';

export { type FeedReplyRoute, feedHasComments, feedReplyRoute, feedSnippet } from './item-rules';

const getDiscussionId = async ({ discussionConversationId, conversationId, messageId }: FeedItem) =>
  discussionConversationId ??
  (await useMessageStore.getState().openMessageDiscussion(conversationId, messageId));

/** Never rejects: failures are shown in an alert. */
export async function openFeedComments(item: FeedItem): Promise<void> {
  try {
    await openChatScreen(item.discussionConversationId ?? (() => getDiscussionId(item)), { from: 'feed' });
  } catch {
    appAlert('Не удалось открыть комментарии', 'Проверьте соединение и попробуйте снова.');
  }
}

/** Opens the entry in its chat. Does nothing for a user's posts, because the chat behind them is internal. */
export function openFeedSource(item: FeedItem, source: FeedSource | undefined) {
  if (!source?.isMember || source.feedOwnerId) return;
  void openChatScreen(item.conversationId, { messageId: item.messageId, from: 'feed' });
}

export function forwardFeedItem(item: FeedItem) {
  const { messageId, senderId, attachments } = item;
  const forward = (decryptedText?: string | null) =>
    openForward([
      {
        text: getForwardedText(item, decryptedText),
        ...(senderId && { senderId }),
        ...(attachments.length > 0 && { attachments }),
      },
    ]);
  getMessageViews([messageId]).then(
    (views) => forward(views.get(messageId)?.renderText),
    () => forward(), // the text of the entry is enough
  );
}

function createQuote(item: FeedItem, authorId: string): FeedQuote {
  const image = item.attachments.find(isImageAttachment);
  const { conversationId, messageId } = item;
  return { conversationId, messageId, authorId, snippet: feedSnippet(item), ...(image && { image }) };
}

/**
 * Returns the id of the chat that the reply was added to. While offline, the reply waits there to be sent.
 */
export async function sendFeedReply(
  item: FeedItem,
  source: FeedSource,
  route: FeedReplyRoute,
  text: string,
): Promise<string> {
  const send = async (
    chat: Pick<ConversationContext, 'conversationId' | 'conversationType' | 'peerUserId'>,
    content: string,
    replyToMessageId: string | null = null,
    threadId: string | null = null,
  ) => {
    const context = { ...chat, groupStateVersion: null };
    const options = { resolvesOnceStored: true, ...(threadId && { threadId }) };
    await useMessageStore.getState().sendMessage(context, content, replyToMessageId, null, [], options);
    return chat.conversationId;
  };
  if (route === 'conversation') {
    const isDirect = source.type === 'DIRECT';
    const conversationType = isDirect ? 'direct' : 'group';
    const peerUserId = isDirect ? source.botUserId : null;
    return send(
      { conversationId: source.id, conversationType, peerUserId },
      text,
      item.messageId,
      item.threadId,
    );
  }
  if (route === 'comments') {
    return send(
      { conversationId: await getDiscussionId(item), conversationType: 'group', peerUserId: null },
      text,
    );
  }
  const { senderId } = item;
  if (!senderId) throw new Error('У поста нет автора');
  return send(
    {
      conversationId: await resolveDirectConversationId(senderId),
      conversationType: 'direct',
      peerUserId: senderId,
    },
    encodeFeedReplyMessage(text, createQuote(item, senderId)),
  );
}
