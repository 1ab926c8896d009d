import type {
  ConversationMember,
  ConversationType,
  MemberRole,
  NotificationSchedule,
} from '@/model/types/chats';
import type { OutgoingAttachment } from '@/model/types/contents';
import type { ContentKind, CryptoFormat, MessageReaction } from '@/model/types/messages';
import type { ReadinessReason } from '@/model/types/people';
import type { MessageDecodeStatus } from '@/model/types/timeline';

/** The records of the account's database, as the repositories return them. Only types. */

export type { ConversationMember, MessageDecodeStatus, MessageReaction };

export interface LocalConversationRecord extends NotificationSchedule {
  conversationId: string;
  type: ConversationType;
  title: string | null;
  titleCiphertext: string | null;
  metadataCryptoFormat: string | null;
  metadataVersion: number | null;
  titleUpdatedAt: string | null;
  /** The opened title and the metadata version it belongs to. */
  decryptedTitle: string | null;
  decryptedTitleVersion: number | null;
  /** Null is the global space. */
  spaceId: string | null;
  unreadCount: number;
  hasUnreadMention: boolean;
  hasUnreadReaction: boolean;
  muted: boolean;
  mutedUntil: string | null;
  autoDeleteSeconds: number | null;
  pinned: boolean;
  archived: boolean;
  /** In the hidden folder. */
  secret: boolean;
  participantId: string | null;
  participantDisplayName: string | null;
  participantUsername: string | null;
  participantEmail: string | null;
  participantAvatar: string | null;
  participantAvatarUrl: string | null;
  /** Null: the server did not say. */
  participantIsOnline: boolean | null;
  participantLastSeenAt: string | null;
  participantIsBot: boolean;
  isChannel: boolean;
  isSaved: boolean;
  avatarRef: string | null;
  createdBy: string;
  createdAt: string;
  updatedAt: string;
  groupStateVersion: number | null;
  memberCount: number | null;
  myRole: MemberRole | null;
  lastMessageAt: string | null;
  lastMessageSequence: string | null;
  lastMessageSenderId: string | null;
  lastPreviewText: string | null;
  /** The decode status of that message's view. */
  lastPreviewStatus: string | null;
  /** "call" for a call notice. */
  lastPreviewKind: string | null;
  lastPreviewCallerId: string | null;
  lastPreviewCallOutcome: string | null;
  lastSyncAt: string | null;
  pinnedMessagesJson: string | null;
  descriptionText: string | null;
  /** 0 or 1; null until the server has told. */
  discussionsEnabled: number | null;
  /** "tabs" or "list", empty for topics switched off; null until the server has told. */
  topicsMode: string | null;
}

/** The newest message of a chat, as its line in the chat list shows it. */
export interface ConversationTouch {
  conversationId: string;
  sequence: string;
  createdAt: string;
  senderId: string | null;
  previewText: string | null;
  previewStatus: string | null;
  previewKind?: string | null;
  previewCallerId?: string | null;
  previewCallOutcome?: string | null;
}

export type ConversationPreview = Pick<
  LocalConversationRecord,
  | 'conversationId'
  | 'lastMessageAt'
  | 'lastMessageSequence'
  | 'lastMessageSenderId'
  | 'lastPreviewText'
  | 'lastPreviewStatus'
> &
  Partial<
    Pick<LocalConversationRecord, 'lastPreviewKind' | 'lastPreviewCallerId' | 'lastPreviewCallOutcome'>
  >;

/** A member's names, for lists that only name people. */
export interface MemberProfile {
  displayName: string | null;
  username: string | null;
  email: string;
}

/** A message as it was received: its body is still encrypted. */
export interface LocalMessageRecord {
  messageId: string;
  conversationId: string;
  /** Decimal text; compare as an integer. */
  sequence: string;
  senderId: string | null;
  senderDeviceId: string | null;
  clientMessageId: string;
  contentKind: ContentKind;
  cryptoFormat: CryptoFormat;
  keyVersion: number | null;
  /** JSON */
  messageHeader: string | null;
  /** Null once deleted or expired. */
  ciphertext: string | null;
  /** JSON */
  attachmentCipherRefs: string | null;
  /** Compact JSON */
  systemNoticePayload: string | null;
  deliveryState: string;
  replyToMessageId: string | null;
  forwardedFromSenderId: string | null;
  groupStateVersionSnapshot: number | null;
  createdAt: string;
  editedAt: string | null;
  deletedAt: string | null;
  expiresAt?: string | null;
  discussionConversationId: string | null;
  discussionCommentCount: number | null;
  discussionUnreadCount: number | null;
  threadId?: string | null;
  viaBotUserId?: string | null;
  viaBotKind?: string | null;
  /** The sequence of the chat's message before this one. */
  prevSequence?: string | null;
  /** 1: hidden on this device. Never written by an upsert. */
  hiddenLocally?: number;
}

/** The opened text of one message. */
export interface MessageView {
  messageId: string;
  conversationId: string;
  renderText: string | null;
  decodeStatus: MessageDecodeStatus;
  decodedAt: string | null;
}

/** A message whose text can be searched. */
export interface DecodedMessageText {
  messageId: string;
  conversationId: string;
  renderText: string;
  sequence: string;
  createdAt: string;
  senderId: string | null;
}

export interface MessageLocation {
  messageId: string;
  conversationId: string;
}

/** How much of a chat's history is on the device. */
export interface ConversationSyncState {
  conversationId: string;
  newestSequence: string | null;
  oldestSequence: string | null;
  nextHistoryCursor: string | null;
  hasMoreHistory: boolean;
  lastSyncedAt: string | null;
  /** Where the feed of changes to older messages goes on. Written by `setChangeRevision` only. */
  changeRevision?: string | null;
}

export type PendingSendStatus = 'pending' | 'failed' | 'sent';

/** A message that the server has not accepted yet. */
export interface PendingOutgoingMessage {
  localPendingId: string;
  conversationId: string;
  clientMessageId: string;
  /** Markup, possibly with a content tag. */
  draftText: string;
  replyToMessageId: string | null;
  threadId: string | null;
  sendStatus: PendingSendStatus;
  retryCount: number;
  createdAt: string;
  /** Shown to the user. */
  lastErrorMessage: string | null;
  /** In the order of the attachments. */
  attachmentTransferIds: string[];
  attachments: OutgoingAttachment[];
  conversationType: ConversationType | null;
  groupStateVersion: number | null;
  peerUserId: string | null;
  /** JSON of what else the send needs: audience, inline bot, forwarded author. */
  optionsJson?: string | null;
  /** The finished text, once all uploads are done. */
  contentText?: string | null;
}

/** Exactly one of the three lists is there; a list may repeat an id. */
export type LocalMessagesChange =
  | { conversationIds: string[]; messageIds?: undefined; rowKeys?: undefined }
  | { messageIds: string[]; conversationIds?: undefined; rowKeys?: undefined }
  /** Those of unsent messages. */
  | { rowKeys: string[]; conversationIds?: undefined; messageIds?: undefined };

export type PendingOperationKind =
  'reaction_set' | 'reaction_clear' | 'message_edit' | 'message_delete' | 'conversation_prefs';

/** A change that waits for the server. */
export interface PendingOperation {
  operationId: string;
  /** A newer operation with the same key replaces this one. */
  dedupeKey: string;
  kind: PendingOperationKind;
  conversationId: string;
  /** The message, when the change is about one. */
  targetId: string | null;
  payload: Record<string, unknown> | null;
  createdAt: string;
  attemptCount: number;
  lastErrorMessage: string | null;
}

export type NewPendingOperation = Omit<
  PendingOperation,
  'createdAt' | 'attemptCount' | 'lastErrorMessage'
> & {
  /** Now, when absent. */
  createdAt?: string;
  /** Fields of the replaced operation that the new payload lacks stay in it. */
  mergePayload?: boolean;
};

export interface LocalContactRecord {
  id: string;
  displayName: string | null;
  username: string | null;
  email: string;
  avatar: string | null;
  avatarUrl: string | null;
  isOnline: boolean;
  lastSeenAt: string | null;
  messagingReady: boolean;
  readinessReason: ReadinessReason;
  aliasCiphertext: string | null;
  aliasVersion: number;
  noteCiphertext: string | null;
  noteVersion: number;
  photoCiphertext: string | null;
  photoVersion: number;
  /** From an earlier layout; only read. */
  customPhotoUri: string | null;
}

/** Opened texts beside the version they were opened from; a null text is an answer too. */
export interface ContactAliasCache {
  contactUserId: string;
  decryptedAlias: string | null;
  decryptedAliasVersion: number;
}

export interface ContactNoteCache {
  contactUserId: string;
  decryptedNote: string | null;
  decryptedNoteVersion: number;
}

export interface ContactPhotoCache {
  contactUserId: string;
  decryptedPhoto: string | null;
  decryptedPhotoVersion: number;
}

export interface LocalSpaceRecord extends NotificationSchedule {
  id: string;
  nameCiphertext: string | null;
  descriptionCiphertext: string | null;
  nameCryptoFormat: string | null;
  avatarRef: string | null;
  isLegacy: boolean;
  myRole: MemberRole;
  memberCount: number;
  groupCount: number;
  createdAt: string;
  /** Place in the server's list, from 0. */
  sortOrder: number;
  decryptedName: string | null;
  muted: boolean;
  mutedUntil: string | null;
}
