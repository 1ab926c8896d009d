/** Messages as they travel. */

export type CryptoFormat = 'DIRECT_RATCHET_V1' | 'GROUP_SENDERKEY_V1' | 'KEY_V2' | 'STUB_V1';
export type ContentKind = 'STANDARD' | 'SYSTEM_NOTICE';

/** One for a message and person, and one for each of its files or poll keys and person. */
export interface MessageReaction {
  userId: string;
  emoji: string;
  /** A file's id or a poll key ("poll:0", "poll:closed"). */
  attachmentId?: string | null;
}

/** What a message written by the server says; which fields are there depends on the type. */
export interface SystemNoticePayload {
  type: string;
  message?: string | null;
  actorUserId?: string | null;
  /** 0 or absent: switched off. */
  autoDeleteSeconds?: number | null;
  callId?: string;
  callerUserId?: string;
  callOutcome?: string;
  callMedia?: string;
  callDurationSeconds?: number | null;
  requestId?: string;
  inviterUsername?: string | null;
  botUsername?: string | null;
  authorDisplayName?: string | null;
  authorAvatarUrl?: string | null;
}

/** A message as the server sends it: pages, changes, delta, events and pushes. */
export interface MessageEnvelope {
  id: string;
  conversationId: string;
  /** Sequences are decimal texts and compared as big integers. */
  sequence: string;
  /** Of the chat's message before, deleted ones included; null for the first. */
  prevSequence?: string | null;
  /** Null for notices. */
  senderId: string | null;
  senderDeviceId: string | null;
  /** Chosen by the sending device, which finds its own message again by it. */
  clientMessageId: string;
  contentKind: ContentKind;
  cryptoFormat: CryptoFormat;
  keyVersion: number | null;
  messageHeader: object | null;
  /** Null once deleted, and for notices. */
  ciphertext: string | null;
  attachmentCipherRefs: unknown;
  systemNoticePayload: SystemNoticePayload | null;
  deliveryState: string;
  replyToMessageId: string | null;
  forwardedFromSenderId: string | null;
  /** The topic or bot thread. */
  threadId?: string | null;
  viaBotUserId?: string | null;
  /** "secretary": an assistant answered in the sender's name; "inline": a bot's inline result. */
  viaBotKind?: string | null;
  groupStateVersionSnapshot: number | null;
  createdAt: string;
  editedAt: string | null;
  deletedAt: string | null;
  expiresAt?: string | null;
  /** The comments under the message; null without any. */
  discussionConversationId: string | null;
  discussionCommentCount: number | null;
  discussionUnreadCount: number | null;
  reactions?: MessageReaction[];
  /** Channel posts. */
  viewCount?: number;
  /** When the message was put into the feed; null when it is not there. */
  feedAt?: string | null;
  /** Who sees a post of the feed: its author's contacts, unless this is false, and the members of these spaces. */
  feedToContacts?: boolean;
  feedSpaceIds?: string[];
}

export interface MessagePage {
  /** Newest first. */
  messages: MessageEnvelope[];
  /** Older messages exist on the server. Nothing is known of them when it does not say so. */
  hasMore?: boolean;
  /** The `beforeSequence` of the next older page. */
  nextCursor: string | null;
}

export interface MessageChangesPage {
  /** Oldest change first. */
  messages: MessageEnvelope[];
  /** Opaque; where the next request goes on. */
  revision: string;
  hasMore: boolean;
  /** The asked revision is too old: the page does not continue from it. */
  reset: boolean;
}

/** How far a member has read. */
export interface ReadCursor {
  lastReadSeq: string;
  readAt: string;
}

/** A member's read cursor as the server lists it; null when he has read nothing. */
export interface MemberReadCursor {
  userId: string;
  lastReadSeq: string | null;
  readAt: string;
}

/** Who sees a post of the feed. */
export interface FeedAudience {
  toContacts: boolean;
  spaceIds: string[];
}

/** The body of a new message. */
export interface MessageSendBody {
  clientMessageId: string;
  ciphertext: string;
  senderDeviceId: string;
  cryptoFormat: CryptoFormat;
  keyVersion?: number | null;
  messageHeader?: object | null;
  threadId?: string | null;
  replyToMessageId?: string | null;
  forwardedFromSenderId?: string | null;
  viaBotUserId?: string | null;
  toFeed?: boolean;
  feedToContacts?: boolean;
  feedSpaceIds?: string[];
}
