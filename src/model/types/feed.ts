import type { MessageAttachment } from '../contents/attachments';
import type { BotMarkup } from '../contents/bot-markup';
import type { Poll } from '../contents/poll';
import type { MemberRole } from './chats';
import type { MessageEnvelope, MessageReaction, SystemNoticePayload } from './messages';
import type { UserSummary } from './people';
import type { MessageDecodeStatus } from './timeline';

/** Users' posts, group messages added to the feed, channel posts, bot messages, notices. */
export type FeedSourceKind = 'contacts' | 'group' | 'channel' | 'bot' | 'system';

/** The chat that an entry of the feed comes from. */
export interface FeedSource {
  id: string;
  type: 'DIRECT' | 'GROUP' | 'SYSTEM';
  title: string | null;
  titleCiphertext: string | null;
  metadataVersion: number | null;
  avatarRef: string | null;
  spaceId: string;
  isOpen: boolean;
  isChannel: boolean;
  channelUsername: string | null;
  /** Posts can have comments. */
  discussionsEnabled: boolean;
  /** Owner of the posts; only for the chat that contains a user's posts. */
  feedOwnerId: string | null;
  /** Only for a chat with a bot. */
  botUserId: string | null;
  isMember: boolean;
  myRole: MemberRole | null;
}

export interface FeedItem {
  messageId: string;
  conversationId: string;
  /** The topic or bot thread of the message. Lists stored on a device may lack it. */
  threadId?: string | null;
  /** A decimal string that orders all lists, whatever the source. */
  sequence: string;
  senderId: string | null;
  createdAt: string;
  editedAt: string | null;
  kind: FeedSourceKind;
  text: string | null;
  attachments: MessageAttachment[];
  poll: Poll | null;
  botMarkup: BotMarkup | null;
  systemNoticePayload: SystemNoticePayload | null;
  decodeStatus: MessageDecodeStatus;
  /** Includes the votes of a poll. */
  reactions: MessageReaction[];
  discussionConversationId: string | null;
  discussionCommentCount: number | null;
  /** Audience of a post: the author's contacts, and the members of these spaces. */
  feedToContacts: boolean;
  feedSpaceIds: string[];
}

export interface FeedPage {
  /** Newest first. */
  messages: MessageEnvelope[];
  conversations: FeedSource[];
  /** Authors and bots. */
  users: UserSummary[];
  nextCursor: string | null;
  hasMore: boolean;
}

export interface FeedPreferences {
  /** Kinds the user does not want to see. A newer version may know more of them. */
  hiddenKinds: string[];
  mutedConversationIds: string[];
}

export interface MutedFeedSources {
  conversations: FeedSource[];
  users: UserSummary[];
}
