/** Chats in the form that lists and screens receive. */

import type { ConversationDetail, ConversationMember } from '../../src/model/types/chats';
import type { UserSummary } from '../../src/model/types/people';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { getRequestedBotRights } from '../core/accounts.ts';
import { findActiveKey } from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { type ChatAccess, isOwnerOrAdmin } from './chat-access.ts';
import { type Chat, findMember, getHidingDeviceId, getPartnerId, isGroup, type Member } from './chats.ts';
import { listPins } from './messages-store.ts';
import { summarizePeople } from './people-summaries.ts';

export type ListKind = 'main' | 'archived' | 'secret' | 'notices';

const LIST_RULES: Record<ListKind, string> = {
  main: "m.archived = 0 AND m.secret = 0 AND m.hidden = 0 AND c.kind IN ('direct', 'group', 'channel', 'saved')",
  archived: "m.archived = 1 AND m.secret = 0 AND m.hidden = 0 AND c.kind NOT IN ('thread', 'feed')",
  secret: "m.secret = 1 AND m.hidden = 0 AND c.kind NOT IN ('thread', 'feed')",
  notices: "m.secret = 0 AND m.hidden = 0 AND c.kind = 'notices'",
};

export function listChats(core: Core, userId: string, deviceId: string | null, kind: ListKind) {
  const members = core.db.all<Member>(
    `SELECT m.* FROM conversation_members m JOIN conversations c ON c.id = m.conversationId
      WHERE m.userId = ? AND m.leftAt IS NULL AND ${LIST_RULES[kind]}
        AND c.spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?)`,
    userId,
    getHidingDeviceId(core, deviceId),
  );
  return describeChats(core, userId, getChatAccesses(core, members));
}

/** Chat types in responses. All other kinds are reported as groups. */
const API_TYPES: Partial<Record<Chat['kind'], ConversationDetail['type']>> = {
  direct: 'direct',
  notices: 'system',
};

function getChatAccesses(core: Core, members: Member[]): ChatAccess[] {
  const chats = core.db.all<Chat>(
    'SELECT * FROM conversations WHERE id IN (SELECT value FROM json_each(?))',
    JSON.stringify(members.map(({ conversationId }) => conversationId)),
  );
  const byId = new Map(chats.map((chat) => [chat.id, chat]));
  return members.map((member) => {
    const { userId, role, visibleAfter } = member;
    const chat = byId.get(member.conversationId)!;
    return { chat, userId, role, member, isBanned: member.isBanned === 1, visibleAfter };
  });
}

function describeChats(core: Core, userId: string, accesses: ChatAccess[]): ConversationDetail[] {
  const partnerIds = accesses.map(({ chat }) => (chat.kind === 'direct' ? getPartnerId(chat, userId) : null));
  const people = summarizePeople(
    core,
    userId,
    partnerIds.filter((id) => id !== null),
  );
  return accesses.map((chatAccess, index) => {
    const { chat, member, role } = chatAccess;
    const partnerId = partnerIds[index];
    return {
      id: chat.id,
      type: API_TYPES[chat.kind] ?? 'group',
      spaceId: chat.spaceId === LEGACY_SPACE_ID ? null : chat.spaceId,
      createdBy: chat.createdBy,
      createdAt: chat.createdAt,
      updatedAt: chat.updatedAt,
      autoDeleteSeconds: chat.autoDeleteSeconds,
      e2eKeyVersion: findActiveKey(core, chat.id)?.keyVersion ?? null,
      isMember: role !== null,
      myRole: role,
      isBanned: chatAccess.isBanned,
      ...describePreferences(member),
      hasUnreadReaction: hasUnseenReaction(core, userId, chat.id),
      pinnedMessages: listPins(core, chat.id, chatAccess.visibleAfter).map((pin) => ({
        ...pin,
        previewText: null,
      })),
      ...(partnerId ? { participant: people.get(partnerId) ?? null } : {}),
      ...(chat.kind === 'direct' || chat.kind === 'notices' ? {} : describeGroup(core, chatAccess)),
    };
  });
}

/** Includes the members, which the chat screen needs. */
export function describeChat(core: Core, chatAccess: ChatAccess): ConversationDetail {
  const [detail] = describeChats(core, chatAccess.userId, [chatAccess]);
  return isGroup(chatAccess.chat) ? { ...detail!, members: listMembers(core, chatAccess) } : detail!;
}

export function describePreferences(member: Member | undefined) {
  return {
    unreadCount: member?.unreadCount ?? 0,
    archived: member?.archived === 1,
    secret: member?.secret === 1,
    pinned: member?.pinned === 1,
    muted: member?.muted === 1,
    mutedUntil: member?.mutedUntil ?? null,
    dndDays: member?.dndDays ?? null,
    dndFromMinutes: member?.dndFromMinutes ?? null,
    dndToMinutes: member?.dndToMinutes ?? null,
    dndTimezone: member?.dndTimezone ?? null,
  };
}

function describeGroup(core: Core, chatAccess: ChatAccess) {
  const { chat } = chatAccess;
  return {
    title: chat.title,
    titleCiphertext: chat.titleCiphertext,
    descriptionCiphertext: chat.descriptionCiphertext,
    metadataCryptoFormat: chat.metadataCryptoFormat,
    metadataVersion: chat.metadataVersion,
    titleUpdatedAt: chat.titleUpdatedAt,
    avatarRef: chat.avatarRef,
    groupStateVersion: chat.groupStateVersion,
    memberCount: chat.memberCount,
    isChannel: chat.kind === 'channel',
    isSaved: chat.kind === 'saved',
    channelUsername: chat.channelUsername,
    isOpen: chat.isOpen === 1,
    joinRequestsEnabled: chat.joinRequestsEnabled === 1,
    historyVisibleToNewMembers: isHistoryVisible(chat),
    discussionsEnabled: chat.discussionsEnabled === 1,
    ...(chat.kind === 'group'
      ? { topicsEnabled: chat.topicsEnabled === 1, topicsLayout: chat.topicsLayout }
      : {}),
    ...(isGroup(chat) && isOwnerOrAdmin(chatAccess)
      ? { pendingJoinRequestCount: countJoinRequests(core, chat.id) }
      : {}),
    isDiscussionThread: chat.kind === 'thread',
    discussionParentConversationId: chat.parentConversationId,
    discussionParentMessageId: chat.parentMessageId,
  };
}

/** Returns whether new members can read earlier messages. */
export function isHistoryVisible(chat: Chat) {
  if (chat.historyVisibleToNewMembers !== null) return chat.historyVisibleToNewMembers === 1;
  return chat.kind === 'channel' || chat.isOpen === 1;
}

export function countJoinRequests(core: Core, conversationId: string) {
  return core.db.one<{ count: number }>(
    'SELECT count(*) AS count FROM join_requests WHERE conversationId = ?',
    conversationId,
  )!.count;
}

export function hasUnseenReaction(core: Core, userId: string, conversationId: string) {
  return !!core.db.one(
    'SELECT 1 FROM message_reactions WHERE unseenBy = ? AND conversationId = ? LIMIT 1',
    userId,
    conversationId,
  );
}

/** Readers of a channel see only its owner, its administrators and themselves. */
export function listMembers(core: Core, chatAccess: ChatAccess): ConversationMember[] {
  const isRestricted = chatAccess.chat.kind === 'channel' && chatAccess.role === 'MEMBER';
  const members = core.db.all<Member>(
    `SELECT * FROM conversation_members WHERE conversationId = ? AND leftAt IS NULL
        AND (NOT ? OR role <> 'MEMBER' OR userId = ?) ORDER BY role = 'OWNER' DESC, joinedAt, userId`,
    chatAccess.chat.id,
    isRestricted,
    chatAccess.userId,
  );
  return describeMembers(core, chatAccess.userId, members);
}

export function describeMember(core: Core, viewerId: string, conversationId: string, userId: string) {
  const [member] = describeMembers(core, viewerId, [findMember(core, conversationId, userId)!]);
  return member!;
}

function describeMembers(core: Core, viewerId: string, members: Member[]): ConversationMember[] {
  const people = summarizePeople(
    core,
    viewerId,
    members.map(({ userId }) => userId),
  );
  return members.map((member) => ({
    userId: member.userId,
    role: member.role,
    joinedAt: member.joinedAt,
    membershipVersion: member.membershipVersion,
    tag: member.tag,
    user: people.get(member.userId)!,
    ...(member.botAdminRights ? { botAdminRights: JSON.parse(member.botAdminRights) } : {}),
    ...describeRequestedRights(core, people.get(member.userId)!),
  }));
}

function describeRequestedRights(core: Core, { id, isBot }: UserSummary) {
  const rights = isBot ? getRequestedBotRights(core, id) : null;
  return rights ? { botRequestedAdminRights: { group: rights.group, channel: rights.channel } } : {};
}
