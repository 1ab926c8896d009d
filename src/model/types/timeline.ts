/** What the chat screen displays. */
import type { OutgoingAttachment } from '../contents/attachments';
import type { ContentFields } from '../message-content';
import type { ConversationType } from './chats';
import type { FeedAudience, MessageReaction, SystemNoticePayload } from './messages';

/** Identifies the chat for an action of the message store. */
export interface ConversationContext {
  conversationId: string;
  conversationType: ConversationType;
  groupStateVersion: number | null;
  /** The other user of a direct chat. */
  peerUserId: string | null;
  /** A bot never comes online. */
  peerIsBot?: boolean;
}

export interface SendOptions {
  /** The topic or bot thread. */
  threadId?: string | null;
  /** The bot whose inline result is being sent. */
  viaBotUserId?: string | null;
  toFeed?: boolean;
  feedAudience?: FeedAudience;
}

export type MessageDecodeStatus =
  | 'pending'
  | 'decoded'
  /** Readable like "decoded", but never the result of decrypting a message now. */
  | 'legacy_stub'
  | 'failed'
  /** The chat's key has not reached this device yet. */
  | 'missing_session'
  /** Deleted. */
  | 'tombstoned';

/** A row of a chat: a stored message, or one still waiting in the outbox. */
export interface MessageRow extends ContentFields {
  /** See `row-keys.ts`. */
  key: string;
  messageId: string | null;
  clientMessageId: string | null;
  sequence: string | null;
  senderId: string | null;
  /** The channel's name, for a post displayed above its comments. */
  authorName?: string | null;
  isOwn: boolean;
  createdAt: string;
  editedAt: string | null;
  isDeleted: boolean;
  decodeStatus: MessageDecodeStatus;
  replyToMessageId: string | null;
  forwardedFromSenderId: string | null;
  threadId?: string | null;
  viaBotUserId?: string | null;
  viaBotKind?: string | null;
  /** Files of an unsent message, and the ids of their uploads. */
  pendingAttachments: OutgoingAttachment[];
  attachmentTransferIds: string[];
  systemNoticeType: string | null;
  systemNoticePayload: SystemNoticePayload | null;
  /** "writing": not stored on this device yet; "pending": stored, and on its way to the server. */
  sendStatus: 'writing' | 'pending' | 'failed' | 'delivered';
  retryCount: number;
  errorMessage: string | null;
  reactions: MessageReaction[];
  discussionConversationId: string | null;
  discussionCommentCount: number | null;
  discussionUnreadCount: number | null;
}

/** The part of a chat's history that is loaded for the screen. */
export interface ConversationTimeline {
  /** Newest first. */
  rows: MessageRow[];
  /** Identifies this opening of the chat. The next opening may start at another position. */
  opening: number;
  /** The user has read the chat up to here, but not on this screen: mostly on another device. */
  readElsewhere: string | null;
  /** Nothing has been rendered yet. */
  isLoadingInitial: boolean;
  isLoadingOlder: boolean;
  hasMoreOlder: boolean;
  isLoadingNewer: boolean;
  /** The rows end before the chat's newest message. */
  hasMoreNewer: boolean;
  /** Messages that arrived while the newest rows were not loaded. */
  pendingNewerCount: number;
  /** The first unread message when the chat was opened. */
  unreadAnchorSequence: string | null;
  /** The anchor is still being located: the screen waits before it scrolls. */
  unreadAnchorPending: boolean;
  /** The anchor only determines where the chat opens: messages before it may be unread, too. */
  isAnchorEstimated: boolean;
  /** Number of unread messages when the chat was opened. */
  unreadCount: number;
}

/** Parameters of the route /chats/[chatId]. */
export type ChatRouteParams = {
  chatId: string;
  /** The message to jump to and highlight. */
  messageId?: string;
  /** Opened from a notification: going back leads to the chat list. */
  fromPush?: '1';
  /** On a phone the first unread message takes precedence over `messageId`. */
  atUnread?: '1';
  search?: '1';
  from?: 'feed';
  /** A timestamp. A new one makes the screen jump to the same message or start the search again. */
  jumpAt?: string;
};
