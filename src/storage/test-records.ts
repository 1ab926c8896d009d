import { setActiveAccountScope } from '@/core/account-scope';
import type { LocalConversationRecord, LocalMessageRecord, PendingOutgoingMessage } from './types';

/** Records for tests: whole ones, of which a test names only what matters to it. */

let accounts = 0;

/** Signs in somebody with a database of their own, and answers who it is. */
export function signInSomebodyNew(): string {
  accounts += 1;
  const scope = `person-${accounts}`;
  setActiveAccountScope(scope);
  return scope;
}

const TIME = '2026-03-01T10:00:00.000Z';

export function chat(fields: Partial<LocalConversationRecord> = {}): LocalConversationRecord {
  return {
    conversationId: 'chat',
    type: 'direct',
    title: null,
    titleCiphertext: null,
    metadataCryptoFormat: null,
    metadataVersion: null,
    titleUpdatedAt: null,
    decryptedTitle: null,
    decryptedTitleVersion: null,
    spaceId: null,
    unreadCount: 0,
    hasUnreadMention: false,
    hasUnreadReaction: false,
    muted: false,
    mutedUntil: null,
    autoDeleteSeconds: null,
    dndDays: null,
    dndFromMinutes: null,
    dndToMinutes: null,
    dndTimezone: null,
    pinned: false,
    archived: false,
    secret: false,
    participantId: null,
    participantDisplayName: null,
    participantUsername: null,
    participantEmail: null,
    participantAvatar: null,
    participantAvatarUrl: null,
    participantIsOnline: null,
    participantLastSeenAt: null,
    participantIsBot: false,
    isChannel: false,
    isSaved: false,
    avatarRef: null,
    createdBy: '',
    createdAt: TIME,
    updatedAt: TIME,
    groupStateVersion: null,
    memberCount: null,
    myRole: null,
    lastMessageAt: null,
    lastMessageSequence: null,
    lastMessageSenderId: null,
    lastPreviewText: null,
    lastPreviewStatus: null,
    lastPreviewKind: null,
    lastPreviewCallerId: null,
    lastPreviewCallOutcome: null,
    lastSyncAt: null,
    pinnedMessagesJson: null,
    descriptionText: null,
    discussionsEnabled: null,
    topicsMode: null,
    ...fields,
  };
}

export function message(sequence: number, fields: Partial<LocalMessageRecord> = {}): LocalMessageRecord {
  return {
    messageId: `message-${sequence}`,
    conversationId: 'chat',
    sequence: String(sequence),
    senderId: 'anna',
    senderDeviceId: null,
    clientMessageId: `client-${sequence}`,
    contentKind: 'STANDARD',
    cryptoFormat: 'KEY_V2',
    keyVersion: 1,
    messageHeader: null,
    ciphertext: `sealed ${sequence}`,
    attachmentCipherRefs: null,
    systemNoticePayload: null,
    deliveryState: 'SENT',
    replyToMessageId: null,
    forwardedFromSenderId: null,
    groupStateVersionSnapshot: null,
    createdAt: TIME,
    editedAt: null,
    deletedAt: null,
    discussionConversationId: null,
    discussionCommentCount: null,
    discussionUnreadCount: null,
    ...fields,
  };
}

export function unsent(id: string, fields: Partial<PendingOutgoingMessage> = {}): PendingOutgoingMessage {
  return {
    localPendingId: `local-${id}`,
    conversationId: 'chat',
    clientMessageId: id,
    draftText: 'Привет',
    replyToMessageId: null,
    threadId: null,
    sendStatus: 'pending',
    retryCount: 0,
    createdAt: TIME,
    lastErrorMessage: null,
    attachmentTransferIds: [],
    attachments: [],
    conversationType: 'direct',
    groupStateVersion: null,
    peerUserId: 'anna',
    ...fields,
  };
}
