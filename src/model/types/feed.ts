import type { MessageAttachment } from '../contents/attachments';
import type { BotMarkup } from '../contents/bot-markup';
import type { Poll } from '../contents/poll';
import type { MemberRole } from './chats';
import type { MessageEnvelope, MessageReaction, SystemNoticePayload } from './messages';
import type { UserSummary } from './people';
import type { MessageDecodeStatus } from './timeline';

/** People's posts, group messages that were put into the feed, channel posts, bots' messages, notices. */
const FEED_SOURCE_KINDS = ['contacts', 'group', 'channel', 'bot', 'system'] as const;
export type FeedSourceKind = (typeof FEED_SOURCE_KINDS)[number];

/** The chat from which an entry of the feed comes. */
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
  /** Only of the chat in which somebody's posts lie: whose they are. */
  feedOwnerId: string | null;
  /** Only of a chat with a bot. */
  botUserId: string | null;
  isMember: boolean;
  myRole: MemberRole | null;
}

export interface FeedItem {
  messageId: string;
  conversationId: string;
  /** The topic, or the thread of a bot, in which the message stands. Lists that lie on a device may not tell it. */
  threadId?: string | null;
  /** A decimal text: it orders all lists, whatever the source. */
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
  /** Votes of a poll, too. */
  reactions: MessageReaction[];
  discussionConversationId: string | null;
  discussionCommentCount: number | null;
  /** Who sees a post: the author's contacts, and the members of these spaces. */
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
  /** What the user does not want to see; a newer version may know more kinds. */
  hiddenKinds: string[];
  mutedConversationIds: string[];
}

export interface MutedFeedSources {
  conversations: FeedSource[];
  users: UserSummary[];
}
