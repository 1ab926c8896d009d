/**
 * The records that the server, the device's database, the message store and the screens share.
 * Only types and plain constants: everything may import this file, it imports nothing.
 */

/** Chats, records and preferences without a space belong to this one; requests leave its id out. */
export const LEGACY_SPACE_ID = '00000000-0000-4000-8000-000000000001';

/** Quiet hours of a chat or a space; four nulls switch them off. */
export interface NotificationSchedule {
  /** Weekday bits: Monday 1 … Sunday 64. */
  dndDays: number | null;
  /** Minutes after midnight. An end before the start lies on the next day; equal ones mean whole days. */
  dndFromMinutes: number | null;
  dndToMinutes: number | null;
  dndTimezone: string | null;
}

// People

export type ReadinessReason = 'READY' | 'NO_DEVICE' | 'NO_PREKEYS';

/** What is needed to name a person and draw the avatar. */
export interface PersonRecord {
  id: string;
  displayName?: string | null;
  username?: string | null;
  email?: string | null;
  avatar?: string | null;
  avatarUrl?: string | null;
}

/** A person as lists, searches, chat participants and members carry him. */
export interface UserSummary {
  id: string;
  displayName: string | null;
  /** Without the leading "@". */
  username: string | null;
  /** Empty for other people. */
  email: string;
  /** The small picture as a data text. */
  avatar: string | null;
  avatarUrl?: string | null;
  isOnline: boolean;
  lastSeenAt: string | null;
  /** "recently", or another text for long ago, when the exact time is hidden. */
  lastSeenApprox?: string | null;
  /** The person has a device that can receive encrypted messages. */
  messagingReady?: boolean;
  readinessReason?: ReadinessReason;
  isBot?: boolean;
  /** Bots in search results only. */
  bio?: string | null;
}

/** Each of the three is null when its owner hides it. */
export interface PublicProfile extends UserSummary {
  phone?: string | null;
  /** YYYY-MM-DD */
  birthday?: string | null;
  bio?: string | null;
}

export interface Contact extends UserSummary {
  phone?: string | null;
  phoneVerified?: boolean;
  /** Alias, note and photo are sealed on the device; versions count from 0. */
  aliasCiphertext?: string | null;
  aliasVersion?: number;
  noteCiphertext?: string | null;
  noteVersion?: number;
  photoCiphertext?: string | null;
  photoVersion?: number;
  /** Opened values; they exist on the device only. */
  displayAlias?: string | null;
  displayNote?: string | null;
  customPhotoUri?: string | null;
}

export interface PhoneMatch {
  /** The digits as they were sent. */
  phoneNormalized: string;
  profile: UserSummary;
}

export interface PhoneBookEntry {
  phone: string;
  nameCiphertext: string;
}

export type PrivacyAudience = 'EVERYONE' | 'CONTACTS' | 'NOBODY';

export type PrivacyField =
  | 'lastSeen'
  | 'profilePhoto'
  | 'phone'
  | 'birthday'
  | 'messages'
  | 'calls'
  | 'groupInvites'
  | 'spaceInvites'
  | 'foundByEmail'
  | 'foundByUsername'
  | 'foundByPhone';

export type PrivacySettings = Record<PrivacyField, PrivacyAudience>;

// Chats and spaces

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

export interface Space extends Partial<NotificationSchedule> {
  id: string;
  nameCiphertext: string | null;
  /** Null or empty: none. */
  descriptionCiphertext: string | null;
  nameCryptoFormat: string | null;
  avatarRef: string | null;
  /** The global space. */
  isLegacy: boolean;
  myRole: MemberRole;
  memberCount: number;
  /** Groups and channels. */
  groupCount: number;
  createdAt: string;
  /** The caller's own name in this space. */
  displayName?: string | null;
  muted: boolean;
  mutedUntil: string | null;
}

export type SpacePrefs = { muted: boolean; mutedUntil?: string } | NotificationSchedule;

export type SpaceBotRight = 'manage_members' | 'manage_groups' | 'message_members';

export interface SpaceMember {
  userId: string;
  role: MemberRole;
  /** Up to 16 characters. */
  tag: string | null;
  user: UserSummary;
  botRights?: SpaceBotRight[];
  botRequestedRights?: SpaceBotRight[];
}

/** A group or channel as the choice of a space's default groups lists it. */
export interface AutoJoinGroup {
  id: string;
  titleCiphertext: string | null;
  avatarRef?: string | null;
  isOpen?: boolean;
  eligibleForAutoJoin?: boolean;
  /** New members of the space join it by themselves. */
  autoJoinOnSpaceMembership: boolean;
}

// Messages as they travel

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
}

export interface MessagePage {
  /** Newest first. */
  messages: MessageEnvelope[];
  /** Older messages exist on the server. */
  hasMore: boolean;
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

// What a message says once it is opened

export type AttachmentKind = 'image' | 'video' | 'video_note' | 'audio' | 'file';

/** One uploaded file, as the text of its message describes it. */
export interface MessageAttachment {
  attachmentId: string;
  /** The file's own key: 32 bytes in base64. */
  keyB64: string;
  name: string;
  mime: string;
  /** Bytes as stored, encrypted. */
  size: number;
  /** Bytes of the file itself. */
  plainSize: number;
  /** Without it the MIME type decides. */
  kind?: AttachmentKind;
  width?: number;
  height?: number;
  durationSeconds?: number;
  /** Bar heights from 0 to 1; an audio file with them is a voice message. */
  waveform?: number[];
  /** A JPEG 16 pixels wide in base64, shown blurred while the file loads. */
  thumb?: string;
  /** A still frame of a video: a JPEG in base64. */
  poster?: string;
  /** A short video without sound, shown like a GIF. */
  gif?: boolean;
  audioTitle?: string;
  audioArtist?: string;
  /** A small JPEG in base64. */
  audioCover?: string;
}

/** A file before its upload. */
export interface OutgoingAttachment {
  localUri: string;
  name: string;
  mime: string;
  kind: AttachmentKind;
  width: number | null;
  height: number | null;
  /** Compress the video first. */
  compress?: boolean;
  thumb?: string;
  poster?: string;
  waveform?: number[];
  durationSeconds?: number;
  gif?: boolean;
  audioTitle?: string;
  audioArtist?: string;
  audioCover?: string;
}

export interface PollOption {
  text: string;
  image?: MessageAttachment;
  /** The option has an image that is still to be uploaded. */
  hasImage?: boolean;
}

export interface Poll {
  question: string;
  description: string | null;
  options: PollOption[];
  multiple: boolean;
  showVoters: boolean;
}

/** The feed post that a reply quotes. */
export interface FeedQuote {
  conversationId: string;
  messageId: string;
  authorId: string;
  /** One line of the post, at most 140 characters and "…". */
  snippet: string;
  image?: MessageAttachment;
}

export interface ContactCard {
  name: string;
  firstName?: string | null;
  lastName?: string | null;
  phones: string[];
  emails: string[];
  organization?: string | null;
  /** Of an account of this service. */
  userId?: string | null;
  username?: string | null;
}

export interface GifLink {
  id: string;
  url: string;
  width: number;
  height: number;
  title?: string | null;
}

export interface StickerLink {
  id: string;
  url: string;
  width: number;
  height: number;
  emojis?: string | null;
  packId?: string | null;
  mime?: string | null;
}

export interface SharedLocation {
  latitude: number;
  longitude: number;
  address?: string | null;
}

/** A button under a bot's message. */
export type InlineButton =
  | { kind: 'feed_share'; text: string; shareText: string; includeMedia: boolean }
  | { kind: 'chat_share'; text: string; shareText: string }
  | { kind: 'web_app'; text: string; webApp: string }
  | { kind: 'url'; text: string; url: string }
  | { kind: 'callback'; text: string; data: string };

/** A button of the keyboard that a bot puts in place of the typed answer. */
export interface ReplyButton {
  text: string;
  webApp: string | null;
  /** Asks for the user's own contact card, or for one he picks. */
  requestContact?: 'own' | 'shared' | null;
}

export interface ReplyKeyboard {
  rows: ReplyButton[][];
  resize: boolean;
  /** Hides after one use. */
  oneTime: boolean;
  placeholder: string | null;
}

export interface BotMarkup {
  inline: InlineButton[][] | null;
  reply: ReplyKeyboard | null;
  /** Takes away a reply keyboard shown earlier. */
  removeReply: boolean;
}

/** An opened message text; at most one of the optional contents is there. */
export interface ParsedMessageContent {
  /** Markup. */
  caption: string | null;
  attachments: MessageAttachment[];
  contact?: ContactCard;
  location?: SharedLocation;
  gifLink?: GifLink;
  sticker?: StickerLink;
  feedQuote?: FeedQuote;
  poll?: Poll;
  bot?: BotMarkup;
}

// What the chat screen shows

/** Names the chat that an action of the message store works on. */
export interface ConversationContext {
  conversationId: string;
  conversationType: ConversationType;
  groupStateVersion: number | null;
  /** The other person of a direct chat. */
  peerUserId: string | null;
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
export interface MessageRow {
  /** The message id, or "pending:" and the local id of an unsent message. */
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
  /** Markup. */
  renderText: string | null;
  attachments: MessageAttachment[];
  botMarkup?: BotMarkup | null;
  poll?: Poll | null;
  feedQuote?: FeedQuote | null;
  contact?: ContactCard | null;
  gifLink?: GifLink | null;
  sticker?: StickerLink | null;
  location?: SharedLocation | null;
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
  sendStatus: 'pending' | 'failed' | 'delivered';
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
}

/** Parameters of the route /chats/[chatId]. */
export type ChatRouteParams = {
  chatId: string;
  /** The message to jump to and highlight. */
  messageId?: string;
  /** Opened from a notification: the unread position wins over `messageId`. */
  fromPush?: '1';
  /** Decimal digits. */
  initialUnreadCount?: string;
  search?: '1';
  from?: 'feed';
  /** A time; with a new one the screen jumps to the same message again. */
  jumpAt?: string;
};
