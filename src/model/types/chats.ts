/** Chats and each person's own settings of them. */
import type { UserSummary } from './people';

/** Quiet hours of a chat or a space; four nulls switch them off. */
export interface NotificationSchedule {
  /** Weekday bits: Monday 1 … Sunday 64. */
  dndDays: number | null;
  /** Minutes after midnight. An end before the start lies on the next day; equal ones mean whole days. */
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
  /** Rights that a bot asks for. */
  botRequestedAdminRights?: { group: string[]; channel: string[] };
}

/** A chat as the server returns it; which fields are there depends on its kind. */
export interface ConversationDetail extends Partial<NotificationSchedule> {
  id: string;
  /** Channels and saved messages are groups, notices chats are "system". */
  type: ConversationType;
  spaceId?: string | null;
  createdBy?: string | null;
  createdAt?: string;
  updatedAt?: string;

  unreadCount?: number;
  /** A reaction to one of the caller's messages was not seen yet. */
  hasUnreadReaction?: boolean;
  archived?: boolean;
  /** In the hidden folder. */
  secret?: boolean;
  pinned?: boolean;
  muted?: boolean;
  /** Null: muted without an end. */
  mutedUntil?: string | null;
  autoDeleteSeconds?: number | null;
  isMember?: boolean;
  /** The caller may not write here. */
  isBanned?: boolean;

  /** The other person of a direct chat. */
  participant?: UserSummary | null;

  /** Only chats made before titles were encrypted have a plain one. */
  title?: string | null;
  titleCiphertext?: string | null;
  descriptionCiphertext?: string | null;
  metadataCryptoFormat?: 'KEY_V2' | 'STUB_V1' | null;
  /** Raised by every change of title, description or settings. */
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
  /** Anybody in the space may join without an invitation. */
  isOpen?: boolean;
  joinRequestsEnabled?: boolean;
  pendingJoinRequestCount?: number;
  historyVisibleToNewMembers?: boolean;
  discussionsEnabled?: boolean;
  /** Absent when the server offers no topics. */
  topicsEnabled?: boolean;
  topicsLayout?: TopicsLayout | null;
  /** The comments under one post. */
  isDiscussionThread?: boolean;
  discussionParentConversationId?: string | null;
  discussionParentMessageId?: string | null;

  members?: ConversationMember[];
  pinnedMessages?: PinnedMessage[];
}

/** A chat the caller does not belong to, as pickers and links show it. */
export type ConversationCard = Partial<ConversationDetail> & Pick<ConversationDetail, 'id'>;

export interface JoinRequest {
  userId: string;
  user: UserSummary;
}

/** The caller's own settings of one chat; what is absent stays as it is. */
export interface ConversationPrefs extends Partial<NotificationSchedule> {
  archived?: boolean;
  muted?: boolean;
  /** Left out when the mute has no end. */
  mutedUntil?: string;
  pinned?: boolean;
  /** Off the lists until somebody writes in the chat again. */
  hidden?: boolean;
  secret?: boolean;
}
