import type {
  ConversationCard,
  ConversationDetail,
  ConversationMember,
  ConversationType,
  JoinRequest,
  MemberRole,
  PinnedMessage,
  TopicsLayout,
} from '../types/chats';
import {
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  listOr,
  optional,
  optionalOrNull,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';
import { parsePerson } from './people';

const text = orNull(isFilled);

export const parseRole = or<MemberRole>('MEMBER', isText);

export const parsePin: RecordParser<PinnedMessage> = recordParser(
  { messageId: text },
  { pinnedAt: or('', isTime), pinnedBy: or('', isText), previewText: orNull(isText) },
);

const parseRequestedRights: RecordParser<NonNullable<ConversationMember['botRequestedAdminRights']>> =
  recordParser({}, { group: listOr([], text), channel: listOr([], text) });

export const parseMember: RecordParser<ConversationMember> = recordParser(
  { userId: text, user: parsePerson },
  {
    role: parseRole,
    joinedAt: or('', isTime),
    membershipVersion: optional(isInteger),
    tag: optionalOrNull(isText),
    botAdminRights: listOr(undefined, text),
    botRequestedAdminRights: (rights) => parseRequestedRights(rights) ?? undefined,
  },
);

export const parseJoinRequest: RecordParser<JoinRequest> = recordParser(
  { userId: text, user: parsePerson },
  {},
);

const CHAT = {
  spaceId: optionalOrNull(isText),
  createdBy: optionalOrNull(isText),
  createdAt: optional(isTime),
  updatedAt: optional(isTime),

  unreadCount: optional(isInteger),
  hasUnreadReaction: optional(isFlag),
  archived: optional(isFlag),
  secret: optional(isFlag),
  pinned: optional(isFlag),
  muted: optional(isFlag),
  mutedUntil: optionalOrNull(isTime),
  dndDays: optionalOrNull(isInteger),
  dndFromMinutes: optionalOrNull(isInteger),
  dndToMinutes: optionalOrNull(isInteger),
  dndTimezone: optionalOrNull(isText),
  autoDeleteSeconds: optionalOrNull(isInteger),
  isMember: optional(isFlag),
  isBanned: optional(isFlag),

  participant: (person: unknown) => (person === undefined ? undefined : parsePerson(person)),

  title: optionalOrNull(isText),
  titleCiphertext: optionalOrNull(isText),
  descriptionCiphertext: optionalOrNull(isText),
  metadataCryptoFormat: optionalOrNull(isText<'KEY_V2' | 'STUB_V1'>),
  metadataVersion: optional(isInteger),
  titleUpdatedAt: optionalOrNull(isTime),
  avatarRef: optionalOrNull(isText),
  groupStateVersion: optionalOrNull(isInteger),
  e2eKeyVersion: optionalOrNull(isInteger),
  memberCount: optional(isInteger),
  myRole: optionalOrNull(isText<MemberRole>),
  isChannel: optional(isFlag),
  isSaved: optional(isFlag),
  channelUsername: optionalOrNull(isText),
  isOpen: optional(isFlag),
  joinRequestsEnabled: optional(isFlag),
  pendingJoinRequestCount: optional(isInteger),
  historyVisibleToNewMembers: optional(isFlag),
  discussionsEnabled: optional(isFlag),
  topicsEnabled: optional(isFlag),
  topicsLayout: optionalOrNull(isText<TopicsLayout>),
  isDiscussionThread: optional(isFlag),
  discussionParentConversationId: optionalOrNull(isText),
  discussionParentMessageId: optionalOrNull(isText),

  members: listOr(undefined, parseMember),
  pinnedMessages: listOr(undefined, parsePin),
};

export const parseChat: RecordParser<ConversationDetail> = recordParser(
  { id: text, type: orNull(isText<ConversationType>) },
  CHAT,
);

export const parseChatCard: RecordParser<ConversationCard> = recordParser(
  { id: text },
  { ...CHAT, type: optional(isText<ConversationType>) },
);
