import { ensureMyFeedConversation } from '@/api/feed-api';
import { AccountChangedError, ownUserId, rejectIfAccountChanged } from '@/core/current-account';
import type { MessageAttachment } from '@/model/contents/attachments';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import type { ConversationContext } from '@/model/types/timeline';
import { appAlert, isAlertOpen } from './alert-store';
import { useFeedStore } from './feed-store';
import { useMessageStore } from './message-store';
import { prepareTextForChat } from './send-to-chats';

/**
 * Registers the chat of the user's own posts with the feed, which otherwise would not recognise the posts
 * that the server returns from it.
 */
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

/**
 * Returns the chat for the user's posts. Queries the server only if the feed does not know it yet, so later
 * posts can be queued offline.
 */
export async function openMyFeed(): Promise<ConversationContext> {
  const ownId = ownUserId();
  const sources = Object.values(useFeedStore.getState().conversations);
  let conversationId = sources.find(({ feedOwnerId }) => ownId !== null && feedOwnerId === ownId)?.id;
  if (!conversationId) {
    conversationId = await rejectIfAccountChanged(ensureMyFeedConversation());
    announceMyFeedConversation(conversationId, ownId);
  }
  return { conversationId, conversationType: 'group', groupStateVersion: null, peerUserId: null };
}

/** Publishes a post for the user's contacts, with copies of files from an existing message. */
export async function publishToGlobalFeed(
  text: string,
  attachments: MessageAttachment[] = [],
): Promise<void> {
  const feed = await openMyFeed();
  const content = await prepareTextForChat(feed.conversationId, {
    text,
    ...(attachments.length > 0 && { attachments }),
  });
  await useMessageStore.getState().sendMessage(feed, content, null, null, [], {
    feedAudience: { toContacts: true, spaceIds: [] },
    resolvesOnceStored: true,
  });
}

export type FeedShare = 'published' | 'cancelled' | 'failed';

/**
 * Asks the user before publishing. A mini app that passes its session as `alertKey` can ask only one question
 * at a time.
 */
export async function confirmAndShareToFeed(
  text: string,
  attachments: MessageAttachment[] = [],
  alertKey?: string,
): Promise<FeedShare> {
  if (alertKey && isAlertOpen(alertKey)) return 'cancelled';
  return new Promise((resolve) => {
    const publish = () =>
      publishToGlobalFeed(text, attachments).then(
        () => resolve('published'),
        (error) => resolve(error instanceof AccountChangedError ? 'cancelled' : 'failed'),
      );
    const cancel = () => resolve('cancelled');
    appAlert(
      'Опубликовать в ленте «Глобал»?',
      text,
      [
        { text: 'Отмена', style: 'cancel', onPress: cancel },
        { text: 'Опубликовать', onPress: () => void publish() },
      ],
      { alertKey, isFromMiniApp: alertKey !== undefined, onDismiss: cancel },
    );
  });
}
