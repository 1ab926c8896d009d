/**
 * Chats and their members: lookups, and the inbox revisions that tell devices what changed. Permissions are
 * in chat-access.ts.
 *
 *   bumpInboxRevision(core, chat);   // its list entry changed for all members
 */

import { randomUUID } from 'node:crypto';
import type { MemberRole, NotificationSchedule, TopicsLayout } from '../../src/model/types/chats';
import { getRequestedBotRights } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import type { ChatInfo } from '../core/directory.ts';
import { perServer } from '../core/memory.ts';

export interface Chat {
  id: string;
  kind: ChatInfo['kind'];
  spaceId: string;
  soleKey: string | null;
  createdBy: string | null;
  partnerId: string | null;
  createdAt: string;
  updatedAt: string;
  deletedAt: string | null;
  title: string | null;
  titleCiphertext: string | null;
  descriptionCiphertext: string | null;
  metadataCryptoFormat: 'KEY_V2' | 'STUB_V1' | null;
  metadataVersion: number;
  titleUpdatedAt: string | null;
  groupStateVersion: number;
  memberCount: number;
  channelUsername: string | null;
  isOpen: 0 | 1;
  joinRequestsEnabled: 0 | 1;
  historyVisibleToNewMembers: 0 | 1 | null;
  discussionsEnabled: 0 | 1;
  topicsEnabled: 0 | 1;
  topicsLayout: TopicsLayout;
  isAutoJoined: 0 | 1;
  autoDeleteSeconds: number | null;
  parentConversationId: string | null;
  parentMessageId: string | null;
  commentCount: number;
  lastSequence: number | null;
  changeNumber: number;
  purgeUpTo: number | null;
  avatarRef: string | null;
}

export interface Member extends NotificationSchedule {
  conversationId: string;
  userId: string;
  role: MemberRole;
  joinedAt: string;
  leftAt: string | null;
  membershipVersion: number;
  tag: string | null;
  botAdminRights: string | null;
  isBanned: 0 | 1;
  visibleAfter: number;
  countedAfter: number;
  lastReadSequence: number | null;
  readAt: string | null;
  unreadCount: number;
  inboxRevision: number;
  archived: 0 | 1;
  secret: 0 | 1;
  pinned: 0 | 1;
  hidden: 0 | 1;
  muted: 0 | 1;
  mutedUntil: string | null;
}

export function findChat(core: Core, conversationId: string) {
  return core.db.one<Chat>('SELECT * FROM conversations WHERE id = ? AND deletedAt IS NULL', conversationId);
}

export function findMember(core: Core, conversationId: string, userId: string) {
  return core.db.one<Member>(
    'SELECT * FROM conversation_members WHERE conversationId = ? AND userId = ?',
    conversationId,
    userId,
  );
}

export function isGroup(chat: Pick<Chat, 'kind'>) {
  return chat.kind === 'group' || chat.kind === 'channel';
}

/** Returns the other user of a direct chat. */
export function getPartnerId(chat: Pick<Chat, 'createdBy' | 'partnerId'>, userId: string) {
  return chat.createdBy === userId ? chat.partnerId : chat.createdBy;
}

export function listMemberIds(core: Core, conversationId: string) {
  return core.db
    .all<{ userId: string }>(
      'SELECT userId FROM conversation_members WHERE conversationId = ? AND leftAt IS NULL',
      conversationId,
    )
    .map(({ userId }) => userId);
}

/**
 * Excludes channels, whose readers do not know each other, and with `deviceId` the spaces hidden on that device.
 */
export function listChatPartnerIds(core: Core, userId: string, deviceId: string | null = null) {
  return core.db
    .all<{ userId: string }>(
      `SELECT DISTINCT other.userId FROM conversation_members own
         JOIN conversations chat ON chat.id = own.conversationId AND chat.kind IN ('direct', 'group')
         JOIN conversation_members other ON other.conversationId = chat.id AND other.leftAt IS NULL
        WHERE own.userId = ? AND own.leftAt IS NULL AND other.userId <> ?
          AND chat.spaceId NOT IN (SELECT spaceId FROM hidden_spaces WHERE deviceId = ?)`,
      userId,
      userId,
      getHidingDeviceId(core, deviceId),
    )
    .map((other) => other.userId);
}

/** Returns the user's contacts and everyone they share a chat with. */
export function findAcquaintanceIds(core: Core, userId: string, deviceId?: string | null) {
  const contacts = core.db.all<{ userId: string }>('SELECT userId FROM contacts WHERE ownerId = ?', userId);
  return new Set([
    ...contacts.map((contact) => contact.userId),
    ...listChatPartnerIds(core, userId, deviceId),
  ]);
}

/** Returns members with a connected device. Events for others would go nowhere. */
export function listConnectedMembers(core: Core, conversationId: string) {
  const connected = new Set([...core.events.connections].map(({ userId }) => userId));
  return core.db.all<Member>(
    `SELECT * FROM conversation_members
      WHERE conversationId = ? AND leftAt IS NULL AND userId IN (SELECT value FROM json_each(?))`,
    conversationId,
    JSON.stringify([...connected]),
  );
}

// Inbox revisions

/** Marks the chat's list entry as changed, for one user or all members. Threads and feeds have none. */
export function bumpInboxRevision(core: Core, chat: Pick<Chat, 'id' | 'kind'>, userId?: string) {
  if (chat.kind === 'thread' || chat.kind === 'feed') return;
  const [memberFilter, values] = userId ? ['userId = ?', [chat.id, userId]] : ['leftAt IS NULL', [chat.id]];
  core.db.run(
    `INSERT INTO inboxes (userId, revision)
       SELECT userId, 1 FROM conversation_members WHERE conversationId = ? AND ${memberFilter}
       ON CONFLICT (userId) DO UPDATE SET revision = revision + 1`,
    ...values,
  );
  core.db.run(
    `UPDATE conversation_members
        SET inboxRevision = (SELECT revision FROM inboxes WHERE userId = conversation_members.userId)
      WHERE conversationId = ? AND ${memberFilter}`,
    ...values,
  );
  const notifiedIds = userId ? [userId] : listConnectedMembers(core, chat.id).map((member) => member.userId);
  for (const id of notifiedIds) core.events.sendInboxChanged(id);
}

export function getInboxRevision(core: Core, userId: string) {
  return (
    core.db.one<{ revision: number }>('SELECT revision FROM inboxes WHERE userId = ?', userId)?.revision ?? 0
  );
}

// Spaces hidden on a device

/** Devices on which the code word was entered. The app hides the spaces again when it restarts. */
export const revealedDevices = perServer(() => new Set<string>());

/** Returns the device whose hidden spaces must be excluded, or '' if it shows all spaces. */
export function getHidingDeviceId(core: Core, deviceId: string | null) {
  return deviceId && !revealedDevices(core).has(deviceId) ? deviceId : '';
}

// Chats that exist once: a pair's direct chat per space, and a user's saved messages, notices and posts

type UniqueChatKind = 'direct' | 'saved' | 'notices' | 'feed';

function createSoleKey(kind: UniqueChatKind, spaceId: string, userIds: string[]) {
  return [kind, spaceId, ...userIds.toSorted()].join(':');
}

/** Creates the chat on first use. The other user of a new direct chat sees it with the first message. */
export function getOrCreateChat(
  core: Core,
  kind: UniqueChatKind,
  spaceId: string,
  userId: string,
  partnerId?: string,
) {
  const soleKey = createSoleKey(kind, spaceId, partnerId ? [userId, partnerId] : [userId]);
  const existing = core.db.one<Chat>('SELECT * FROM conversations WHERE soleKey = ?', soleKey);
  if (existing) return existing;
  return core.db.transaction(() => {
    const chat = createChat(core, {
      kind,
      spaceId,
      soleKey,
      createdBy: userId,
      partnerId: partnerId ?? null,
      discussionsEnabled: kind === 'feed' ? 1 : 0,
    });
    const role = kind === 'saved' || kind === 'feed' ? 'OWNER' : 'MEMBER';
    insertMember(core, chat, userId, role);
    if (partnerId) {
      insertMember(core, chat, partnerId, role);
      core.db.run(
        'UPDATE conversation_members SET hidden = 1 WHERE conversationId = ? AND userId = ?',
        chat.id,
        partnerId,
      );
    }
    bumpInboxRevision(core, chat, userId);
    return findChat(core, chat.id)!;
  });
}

export function createChat(core: Core, fields: Pick<Chat, 'kind' | 'spaceId' | 'createdBy'> & Partial<Chat>) {
  const now = core.clock.iso();
  const values = { id: randomUUID(), createdAt: now, updatedAt: now, ...fields };
  const names = Object.keys(values) as (keyof typeof values)[];
  core.db.run(
    `INSERT INTO conversations (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
    ...names.map((name) => values[name]),
  );
  return findChat(core, values.id)!;
}

/**
 * Adds a user to a chat. One who had left it sees as much of the history as any new member. Permissions,
 * limits, notices and revisions are up to the caller. Earlier messages never count as unread.
 */
export function insertMember(
  core: Core,
  chat: Chat,
  userId: string,
  role: MemberRole,
  { seesHistory = true }: { seesHistory?: boolean } = {},
) {
  const lastSequence = chat.lastSequence ?? 0;
  core.db.run(
    `INSERT INTO conversation_members
         (conversationId, userId, role, botAdminRights, joinedAt, visibleAfter, countedAfter)
       VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (conversationId, userId) DO UPDATE SET role = excluded.role, joinedAt = excluded.joinedAt,
         leftAt = NULL, membershipVersion = membershipVersion + 1, tag = NULL,
         botAdminRights = excluded.botAdminRights,
         visibleAfter = excluded.visibleAfter, countedAfter = excluded.countedAfter,
         unreadCount = 0, hidden = 0, archived = 0`,
    chat.id,
    userId,
    role,
    role === 'ADMIN' ? getInitialBotRights(core, chat, userId) : null,
    core.clock.iso(),
    seesHistory ? 0 : lastSequence,
    lastSequence,
  );
  updateMemberCount(core, chat.id);
}

/** A bot starts with the rights it requests; without a list it would have them all. */
function getInitialBotRights(core: Core, { kind }: Chat, userId: string) {
  const rights = getRequestedBotRights(core, userId);
  return rights && (kind === 'group' || kind === 'channel') ? JSON.stringify(rights[kind]) : null;
}

export function updateMemberCount(core: Core, conversationId: string) {
  core.db.run(
    `UPDATE conversations SET groupStateVersion = groupStateVersion + 1, updatedAt = ?, memberCount =
       (SELECT count(*) FROM conversation_members WHERE conversationId = conversations.id AND leftAt IS NULL)
      WHERE id = ?`,
    core.clock.iso(),
    conversationId,
  );
}
