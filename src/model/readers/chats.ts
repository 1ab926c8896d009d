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
import { readPerson } from './people';
import {
  ifTold,
  ifToldOrNull,
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  listOr,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';

const text = orNull(isFilled);

export const readRole = or<MemberRole>('MEMBER', isText);

export const readPin: ReadRecord<PinnedMessage> = recordReader(
  { messageId: text },
  { pinnedAt: or('', isTime), pinnedBy: or('', isText), previewText: orNull(isText) },
);

const readWishedRights: ReadRecord<NonNullable<ConversationMember['botRequestedAdminRights']>> = recordReader(
  {},
  { group: listOr([], text), channel: listOr([], text) },
);

export const readMember: ReadRecord<ConversationMember> = recordReader(
  { userId: text, user: readPerson },
  {
    role: readRole,
    joinedAt: or('', isTime),
    membershipVersion: ifTold(isInteger),
    tag: ifToldOrNull(isText),
    botAdminRights: listOr(undefined, text),
    botRequestedAdminRights: (rights) => readWishedRights(rights) ?? undefined,
  },
);

export const readJoinRequest: ReadRecord<JoinRequest> = recordReader({ userId: text, user: readPerson }, {});

const CHAT = {
  spaceId: ifToldOrNull(isText),
  createdBy: ifToldOrNull(isText),
  createdAt: ifTold(isTime),
  updatedAt: ifTold(isTime),

  unreadCount: ifTold(isInteger),
  hasUnreadReaction: ifTold(isFlag),
  archived: ifTold(isFlag),
  secret: ifTold(isFlag),
  pinned: ifTold(isFlag),
  muted: ifTold(isFlag),
  mutedUntil: ifToldOrNull(isTime),
  dndDays: ifToldOrNull(isInteger),
  dndFromMinutes: ifToldOrNull(isInteger),
  dndToMinutes: ifToldOrNull(isInteger),
  dndTimezone: ifToldOrNull(isText),
  autoDeleteSeconds: ifToldOrNull(isInteger),
  isMember: ifTold(isFlag),
  isBanned: ifTold(isFlag),

  participant: (person: unknown) => (person === undefined ? undefined : readPerson(person)),

  title: ifToldOrNull(isText),
  titleCiphertext: ifToldOrNull(isText),
  descriptionCiphertext: ifToldOrNull(isText),
  metadataCryptoFormat: ifToldOrNull(isText<'KEY_V2' | 'STUB_V1'>),
  metadataVersion: ifTold(isInteger),
  titleUpdatedAt: ifToldOrNull(isTime),
  avatarRef: ifToldOrNull(isText),
  groupStateVersion: ifToldOrNull(isInteger),
  e2eKeyVersion: ifToldOrNull(isInteger),
  memberCount: ifTold(isInteger),
  myRole: ifToldOrNull(isText<MemberRole>),
  isChannel: ifTold(isFlag),
  isSaved: ifTold(isFlag),
  channelUsername: ifToldOrNull(isText),
  isOpen: ifTold(isFlag),
  joinRequestsEnabled: ifTold(isFlag),
  pendingJoinRequestCount: ifTold(isInteger),
  historyVisibleToNewMembers: ifTold(isFlag),
  discussionsEnabled: ifTold(isFlag),
  topicsEnabled: ifTold(isFlag),
  topicsLayout: ifToldOrNull(isText<TopicsLayout>),
  isDiscussionThread: ifTold(isFlag),
  discussionParentConversationId: ifToldOrNull(isText),
  discussionParentMessageId: ifToldOrNull(isText),

  members: listOr(undefined, readMember),
  pinnedMessages: listOr(undefined, readPin),
};

export const readChat: ReadRecord<ConversationDetail> = recordReader(
  { id: text, type: orNull(isText<ConversationType>) },
  CHAT,
);

export const readChatCard: ReadRecord<ConversationCard> = recordReader(
  { id: text },
  { ...CHAT, type: ifTold(isText<ConversationType>) },
);
