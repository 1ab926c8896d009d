/** Messages in the form in which they are sent. */

export type CryptoFormat = 'DIRECT_RATCHET_V1' | 'GROUP_SENDERKEY_V1' | 'KEY_V2' | 'STUB_V1';
export type ContentKind = 'STANDARD' | 'SYSTEM_NOTICE';

/** A user has one reaction to a message, and one to each of its files or poll keys. */
export interface MessageReaction {
  userId: string;
  emoji: string;
  /** A file's id or a poll key ("poll:0", "poll:closed"). */
  attachmentId?: string | null;
}

/** The content of a message written by the server. Which fields are present depends on the type. */
export interface SystemNoticePayload {
  type: string;
  message?: string | null;
  actorUserId?: string | null;
  /** 0 or absent if turned off. */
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

/** A message as the server sends it, in pages, changes, the delta, events and pushes. */
export interface MessageEnvelope {
  id: string;
  conversationId: string;
  /** Sequences are decimal strings, compared as big integers. */
  sequence: string;
  /** Sequence of the previous message in the chat, including deleted ones; null for the first. */
  prevSequence?: string | null;
  /** Null for notices. */
  senderId: string | null;
  senderDeviceId: string | null;
  /** Chosen by the sending device, which recognizes its own message by it. */
  clientMessageId: string;
  contentKind: ContentKind;
  cryptoFormat: CryptoFormat;
  keyVersion: number | null;
  messageHeader: object | null;
  /** Null for deleted messages and notices. */
  ciphertext: string | null;
  attachmentCipherRefs: unknown;
  systemNoticePayload: SystemNoticePayload | null;
  deliveryState: string;
  replyToMessageId: string | null;
  forwardedFromSenderId: string | null;
  /** The topic or bot thread. */
  threadId?: string | null;
  viaBotUserId?: string | null;
  /** "secretary": an assistant replied on the sender's behalf; "inline": a bot's inline result. */
  viaBotKind?: string | null;
  groupStateVersionSnapshot: number | null;
  createdAt: string;
  editedAt: string | null;
  deletedAt: string | null;
  expiresAt?: string | null;
  /** The comments on the message; null if there are none. */
  discussionConversationId: string | null;
  discussionCommentCount: number | null;
  discussionUnreadCount: number | null;
  reactions?: MessageReaction[];
  /** Only for channel posts. */
  viewCount?: number;
  /** When the message was added to the feed; null if it is not there. */
  feedAt?: string | null;
  /** Audience of a feed post: the author's contacts, unless false, and the members of these spaces. */
  feedToContacts?: boolean;
  feedSpaceIds?: string[];
}

export interface MessagePage {
  /** Newest first. */
  messages: MessageEnvelope[];
  /** Whether the server has older messages; unknown if absent. */
  hasMore?: boolean;
  /** The `beforeSequence` of the next older page. */
  nextCursor: string | null;
}

export interface MessageChangesPage {
  /** Oldest change first. */
  messages: MessageEnvelope[];
  /** Opaque; where the next request continues. */
  revision: string;
  hasMore: boolean;
  /** The requested revision is too old: the page does not continue from it. */
  reset: boolean;
}

/** How far a member has read. */
export interface ReadCursor {
  lastReadSeq: string;
  readAt: string;
}

/** A member's read cursor as the server lists it; null if they have read nothing. */
export interface MemberReadCursor {
  userId: string;
  lastReadSeq: string | null;
  readAt: string;
}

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
