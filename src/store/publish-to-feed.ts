import { ensureMyFeedConversation } from '@/api/feed-api';
import { forThisAccount, ownUserId } from '@/core/this-account';
import type { MessageAttachment } from '@/model/contents/attachments';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import type { ConversationContext } from '@/model/types/timeline';
import { appAlert, isAsking } from './alert-store';
import { useFeedStore } from './feed-store';
import { useMessageStore } from './message-store';
import { textForChat } from './send-to-chats';

/** Lets the feed know the chat of the user's own posts: by it they are recognised when the server sends them back. */
function announceMyFeedConversation(conversationId: string, ownerId: string | null) {
  useFeedStore.getState().addSource({
    id: conversationId,
    type: 'GROUP',
    title: null,
    titleCiphertext: null,
    metadataVersion: null,
    avatarRef: null,
    spaceId: LEGACY_SPACE_ID,
    isOpen: false,
    isChannel: false,
    channelUsername: null,
    discussionsEnabled: false,
    feedOwnerId: ownerId,
    botUserId: null,
    isMember: true,
    myRole: 'OWNER',
  });
}

/** Where the user's posts go. The server is asked only if the feed has none of them yet: the next ones can wait for it. */
export async function openMyFeed(): Promise<ConversationContext> {
  const ownId = ownUserId();
  const sources = Object.values(useFeedStore.getState().conversations);
  let conversationId = sources.find(({ feedOwnerId }) => ownId !== null && feedOwnerId === ownId)?.id;
  if (!conversationId) {
    conversationId = await forThisAccount(ensureMyFeedConversation());
    announceMyFeedConversation(conversationId, ownId);
  }
  return { conversationId, conversationType: 'group', groupStateVersion: null, peerUserId: null };
}

/** A post for the user's contacts, with copies of files of a message that exists. */
export async function publishToGlobalFeed(
  text: string,
  attachments: MessageAttachment[] = [],
): Promise<void> {
  const feed = await openMyFeed();
  const content = await textForChat(feed.conversationId, {
    text,
    ...(attachments.length > 0 && { attachments }),
  });
  await useMessageStore.getState().sendMessage(feed, content, null, null, [], {
    feedAudience: { toContacts: true, spaceIds: [] },
    isKeptEnough: true,
  });
}

export type FeedShare = 'published' | 'cancelled' | 'failed';

/** A mini app that asks by its session asks one question at a time. */
export async function confirmAndShareToFeed(
  text: string,
  attachments: MessageAttachment[] = [],
  asker?: string,
): Promise<FeedShare> {
  if (asker && isAsking(asker)) return 'cancelled';
  return new Promise((answer) => {
    const publish = () =>
      publishToGlobalFeed(text, attachments).then(
        () => answer('published'),
        () => answer('failed'),
      );
    const cancel = () => answer('cancelled');
    appAlert(
      'Опубликовать в ленте «Глобал»?',
      text,
      [
        { text: 'Отмена', style: 'cancel', onPress: cancel },
        { text: 'Опубликовать', onPress: () => void publish() },
      ],
      { asker, isOfPage: asker !== undefined, onDismiss: cancel },
    );
  });
}
