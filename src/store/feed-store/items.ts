import { perAccountAndMode } from '@/core/account-store';
import { ownUserId, rejectIfAccountChanged } from '@/core/current-account';
import { ALL_FEED_KEY, cryptoTypeOf, sourceKindOf } from '@/model/feed';
import { parseAttachmentMessage } from '@/model/message-content';
import { spaceIdOf } from '@/model/spaces';
import type { ConversationType } from '@/model/types/chats';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import type { MessageEnvelope } from '@/model/types/messages';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import type { MessageDecodeStatus } from '@/model/types/timeline';
import { findDeletedMessages } from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import type { LocalConversationRecord } from '@/storage/types';
import { decodeFeedEnvelope } from '@/store/message-store';
import { withUnsentReactions } from '@/store/message-store/arriving/stored-messages';

/** The latest envelope of each message by ID, decrypted again after an edit or when a key arrives late. */
export const feedEnvelopes = perAccountAndMode(() => new Map<string, MessageEnvelope>());

/**
 * Applies the user's changes that the server does not have yet to entries from the server or from an earlier
 * run.
 */
export async function withLocalChanges(items: FeedItem[]): Promise<FeedItem[]> {
  const [deletedIds, pendingOperations] = await rejectIfAccountChanged(
    Promise.all([findDeletedMessages(items.map(({ messageId }) => messageId)), listPendingOperations()]),
  );
  return items
    .filter(({ messageId }) => !deletedIds.has(messageId))
    .map((item) => ({
      ...item,
      reactions: withUnsentReactions(item.messageId, item.reactions, ownUserId(), pendingOperations),
    }));
}

/** Never rejects: an entry that cannot be decrypted has no text, and its status says why. */
export async function toFeedItem(envelope: MessageEnvelope, source: FeedSource): Promise<FeedItem> {
  feedEnvelopes().set(envelope.id, envelope);
  const isNotice = envelope.contentKind === 'SYSTEM_NOTICE';
  return {
    messageId: envelope.id,
    conversationId: envelope.conversationId,
    threadId: envelope.threadId ?? null,
    sequence: envelope.sequence,
    senderId: envelope.senderId,
    createdAt: envelope.createdAt,
    editedAt: envelope.editedAt,
    kind: sourceKindOf(source),
    ...(isNotice ? parseFeedContents(null, 'decoded') : await decryptContents(envelope, source)),
    systemNoticePayload: isNotice ? envelope.systemNoticePayload : null,
    reactions: envelope.reactions ?? [],
    discussionConversationId: envelope.discussionConversationId,
    discussionCommentCount: envelope.discussionCommentCount,
    feedToContacts: envelope.feedToContacts !== false,
    feedSpaceIds: envelope.feedSpaceIds ?? [],
  };
}

export async function decryptContents(envelope: MessageEnvelope, source: FeedSource) {
  const { renderText, decodeStatus } = await decodeFeedEnvelope(envelope, cryptoTypeOf(source)).catch(() => ({
    renderText: null,
    decodeStatus: 'failed' as const,
  }));
  return parseFeedContents(renderText, decodeStatus);
}

function parseFeedContents(content: string | null, decodeStatus: MessageDecodeStatus) {
  const { caption: text, attachments, poll = null, bot: botMarkup = null } = parseAttachmentMessage(content);
  return { text, attachments, poll, botMarkup, decodeStatus };
}

/** Treats chats of an unknown type as groups. */
function toSourceType(type: ConversationType): FeedSource['type'] {
  if (type === 'direct') return 'DIRECT';
  return type === 'system' ? 'SYSTEM' : 'GROUP';
}

/** Converts a chat of the chat list to a source. */
export function viewFromLocal(chat: LocalConversationRecord): FeedSource {
  const { type, title, titleCiphertext, metadataVersion, avatarRef, myRole } = chat;
  return {
    id: chat.conversationId,
    type: toSourceType(type),
    title,
    titleCiphertext,
    metadataVersion,
    avatarRef,
    spaceId: spaceIdOf(chat),
    isOpen: false,
    isChannel: Boolean(chat.isChannel),
    channelUsername: null,
    discussionsEnabled: Boolean(chat.discussionsEnabled),
    feedOwnerId: null,
    botUserId: type === 'direct' && chat.participantIsBot ? chat.participantId : null,
    isMember: true,
    myRole,
  };
}

export function belongsInFeed(
  message: Pick<MessageEnvelope, 'deletedAt' | 'senderId' | 'contentKind' | 'feedAt'>,
  source: FeedSource,
): boolean {
  if (message.deletedAt) return false;
  if (source.feedOwnerId || source.type === 'SYSTEM') return true;
  if (source.type === 'DIRECT') return source.botUserId !== null && message.senderId === source.botUserId;
  return source.isChannel ? message.contentKind !== 'SYSTEM_NOTICE' : Boolean(message.feedAt);
}

/** Returns the keys of the lists that contain an entry. */
export function listKeysOf({ feedToContacts, feedSpaceIds }: FeedItem, source: FeedSource): string[] {
  if (!source.feedOwnerId) return [ALL_FEED_KEY, source.spaceId];
  return [ALL_FEED_KEY, ...(feedToContacts ? [LEGACY_SPACE_ID] : []), ...feedSpaceIds];
}
