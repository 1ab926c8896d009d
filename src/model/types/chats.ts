/** Chats, and each user's settings for them. */
import type { UserSummary } from './people';

/** Quiet hours of a chat or space; four nulls turn them off. */
export interface NotificationSchedule {
  /** Weekday bits: Monday 1 … Sunday 64. */
  dndDays: number | null;
  /** Minutes after midnight. An end before the start is on the next day; equal values mean whole days. */
  dndFromMinutes: number | null;
  dndToMinutes: number | null;
  dndTimezone: string | null;
}

export type ConversationType = 'direct' | 'group' | 'system';
export type MemberRole = 'OWNER' | 'ADMIN' | 'MEMBER';
export type TopicsLayout = 'tabs' | 'list';

export interface PinnedMessage {
  messageId: string;
  pinnedAt: string;
  pinnedBy: string;
  previewText: string | null;
}

export interface ConversationMember {
  userId: string;
  role: MemberRole;
  joinedAt: string;
  membershipVersion?: number;
  /** Up to 16 characters. */
  tag?: string | null;
  user: UserSummary;
  /** Rights granted to a bot that is an administrator. */
  botAdminRights?: string[];
  botRequestedAdminRights?: { group: string[]; channel: string[] };
}

/** A chat as the server returns it. Which fields are present depends on its kind. */
export interface ConversationDetail extends Partial<NotificationSchedule> {
  id: string;
  /** Channels and saved messages are "group", notices chats are "system". */
  type: ConversationType;
  spaceId?: string | null;
  createdBy?: string | null;
  createdAt?: string;
  updatedAt?: string;

  unreadCount?: number;
  /** A reaction to one of the caller's messages has not been seen yet. */
  hasUnreadReaction?: boolean;
  archived?: boolean;
  /** In the hidden folder. */
  secret?: boolean;
  pinned?: boolean;
  muted?: boolean;
  /** Null for a permanent mute. */
  mutedUntil?: string | null;
  autoDeleteSeconds?: number | null;
  isMember?: boolean;
  /** The caller may not write here. */
  isBanned?: boolean;

  /** The other user of a direct chat. */
  participant?: UserSummary | null;

  /** Plain text, only in chats created before titles were encrypted. */
  title?: string | null;
  titleCiphertext?: string | null;
  descriptionCiphertext?: string | null;
  metadataCryptoFormat?: 'KEY_V2' | 'STUB_V1' | null;
  /** Incremented by every change of title, description or settings. */
  metadataVersion?: number;
  titleUpdatedAt?: string | null;
  avatarRef?: string | null;
  groupStateVersion?: number | null;
  /** Null while the group has no chat key. */
  e2eKeyVersion?: number | null;
  memberCount?: number;
  myRole?: MemberRole | null;
  isChannel?: boolean;
  isSaved?: boolean;
  channelUsername?: string | null;
  /** Anyone in the space may join without an invitation. */
  isOpen?: boolean;
  joinRequestsEnabled?: boolean;
  pendingJoinRequestCount?: number;
  historyVisibleToNewMembers?: boolean;
  discussionsEnabled?: boolean;
  /** Absent if the server does not support topics. */
  topicsEnabled?: boolean;
  topicsLayout?: TopicsLayout | null;
  /** The comments on a post. */
  isDiscussionThread?: boolean;
  discussionParentConversationId?: string | null;
  discussionParentMessageId?: string | null;

  members?: ConversationMember[];
  pinnedMessages?: PinnedMessage[];
}

/** A chat the caller is not a member of, as shown by pickers and links. */
export type ConversationCard = Partial<ConversationDetail> & Pick<ConversationDetail, 'id'>;

export interface JoinRequest {
  userId: string;
  user: UserSummary;
}

/** The caller's own settings for a chat. Absent fields stay unchanged. */
export interface ConversationPrefs extends Partial<NotificationSchedule> {
  archived?: boolean;
  muted?: boolean;
  /** Omitted for a permanent mute. */
  mutedUntil?: string;
  pinned?: boolean;
  /** Hidden from the lists until someone writes in the chat again. */
  hidden?: boolean;
  secret?: boolean;
}
