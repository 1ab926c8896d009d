/** What the chat screen shows. */
import type { OutgoingAttachment } from '../contents/attachments';
import type { ContentFields } from '../message-content';
import type { ConversationType } from './chats';
import type { FeedAudience, MessageReaction, SystemNoticePayload } from './messages';

/** Names the chat that an action of the message store works on. */
export interface ConversationContext {
  conversationId: string;
  conversationType: ConversationType;
  groupStateVersion: number | null;
  /** The other person of a direct chat. */
  peerUserId: string | null;
  /** Then he never comes online. */
  peerIsBot?: boolean;
}

export interface SendOptions {
  /** The topic or bot thread. */
  threadId?: string | null;
  /** The bot whose inline result is sent. */
  viaBotUserId?: string | null;
  toFeed?: boolean;
  feedAudience?: FeedAudience;
}

export type MessageDecodeStatus =
  | 'pending'
  | 'decoded'
  | 'legacy_stub'
  | 'failed'
  /** The chat's key has not reached this device yet. */
  | 'missing_session'
  /** Deleted. */
  | 'tombstoned';

/** One row of a chat: a stored message, or one that still waits in the outbox. */
export interface MessageRow extends ContentFields {
  /** See `row-keys.ts`. */
  key: string;
  messageId: string | null;
  clientMessageId: string | null;
  sequence: string | null;
  senderId: string | null;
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
  /** Files of an unsent message, with the ids of their uploads. */
  pendingAttachments: OutgoingAttachment[];
  attachmentTransferIds: string[];
  systemNoticeType: string | null;
  systemNoticePayload: SystemNoticePayload | null;
  /** "writing": not kept on this device yet, "pending": kept, and on its way to the server. */
  sendStatus: 'writing' | 'pending' | 'failed' | 'delivered';
  retryCount: number;
  errorMessage: string | null;
  reactions: MessageReaction[];
  discussionConversationId: string | null;
  discussionCommentCount: number | null;
  discussionUnreadCount: number | null;
}

/** The part of a chat's history that is held for the screen. */
export interface ConversationTimeline {
  /** Newest first. */
  rows: MessageRow[];
  /** Which opening of the chat this is: another one begins at another place. */
  opening: number;
  /** Up to here the user has read the chat, but not in its view: mostly on another device. */
  readElsewhere: string | null;
  /** Nothing was painted yet. */
  isLoadingInitial: boolean;
  isLoadingOlder: boolean;
  hasMoreOlder: boolean;
  isLoadingNewer: boolean;
  /** The rows end before the chat's newest message. */
  hasMoreNewer: boolean;
  /** Messages that arrived while the rows ended earlier. */
  pendingNewerCount: number;
  /** The first unread message when the chat was opened. */
  unreadAnchorSequence: string | null;
  /** An anchor is wanted but not placed yet: the screen waits before it scrolls. */
  unreadAnchorPending: boolean;
  /** Unread messages may be missing before the anchor: it is where the reader begins, and not how far he has read. */
  isPlaceGuessed: boolean;
  /** How many messages were unread when the chat was opened. */
  unreadCount: number;
}

/** Parameters of the route /chats/[chatId]. */
export type ChatRouteParams = {
  chatId: string;
  /** The message to jump to and highlight. */
  messageId?: string;
  /** Opened from a notification: the way back leads to the list of chats. */
  fromPush?: '1';
  /** On a phone the first unread message wins over `messageId`. */
  atUnread?: '1';
  search?: '1';
  from?: 'feed';
  /** A time; with a new one the screen jumps to the same message again. */
  jumpAt?: string;
};
