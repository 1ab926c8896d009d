/**
 * Joining and leaving chats and spaces, with everything that follows: notices, keys, counts, default groups.
 * In one file because new chat members join the space, and new space members its default groups.
 */

import type { MemberRole } from '../../src/model/types/chats';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { type Account, findAccount } from '../core/accounts.ts';
import { assertCanReceiveChatKey, grantChatKeys, rotateChatKey } from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { fail, HttpError } from '../core/errors.ts';
import { type ChatAccess, findChatAccess } from './chat-access.ts';
import {
  bumpInboxRevision,
  type Chat,
  findChat,
  findMember,
  insertMember,
  isGroup,
  listMemberIds,
  updateMemberCount,
} from './chats.ts';
import { isHistoryVisible } from './chats-details.ts';
import { notify, postNotice } from './messages-store.ts';
import { deleteScheduled, getFirstScheduledKeyVersion } from './scheduled-store.ts';

const MAX_SPACES = 3;

// Spaces

export function getSpaceRole(core: Core, spaceId: string, userId: string) {
  return core.db.one<{ role: MemberRole }>(
    'SELECT role FROM space_members WHERE spaceId = ? AND userId = ?',
    spaceId,
    userId,
  )?.role;
}

export function assertSpaceMember(core: Core, spaceId: string, userId: string) {
  if (!getSpaceRole(core, spaceId, userId)) throw fail(403, 'not a member of this space');
}

/** No one manages the global space. */
export function canManageSpace(core: Core, spaceId: string, userId: string) {
  if (spaceId === LEGACY_SPACE_ID) return false;
  const role = getSpaceRole(core, spaceId, userId);
  return role === 'OWNER' || role === 'ADMIN';
}

export function canJoinMoreSpaces(core: Core, userId: string) {
  const row = core.db.one<{ count: number }>(
    'SELECT count(*) AS count FROM space_members WHERE userId = ? AND spaceId <> ?',
    userId,
    LEGACY_SPACE_ID,
  );
  return row!.count < MAX_SPACES;
}

export function joinSpace(
  core: Core,
  spaceId: string,
  account: Pick<Account, 'id' | 'isBot' | 'displayName'>,
  { role = 'MEMBER', limitError = 'SPACE_LIMIT_REACHED' }: { role?: MemberRole; limitError?: string } = {},
) {
  if (getSpaceRole(core, spaceId, account.id)) return;
  if (spaceId !== LEGACY_SPACE_ID && !account.isBot && !canJoinMoreSpaces(core, account.id))
    throw fail(403, limitError);
  core.db.run(
    `INSERT INTO space_members (spaceId, userId, role, joinedAt, position)
       VALUES (?, ?, ?, ?, (SELECT coalesce(max(position), 0) + 1 FROM space_members WHERE userId = ?))`,
    spaceId,
    account.id,
    role,
    core.clock.iso(),
    account.id,
  );
  core.db.run(
    "UPDATE space_join_requests SET status = 'ACCEPTED' WHERE spaceId = ? AND inviteeId = ? AND status = 'PENDING'",
    spaceId,
    account.id,
  );
  setLeftAtInPersonalChats(core, spaceId, account.id, null);
  core.events.sendToAccount(account.id, 'space.added', {});
  notifyBotAccess(core, spaceId, account.id);
  if (account.isBot) return; // it would read and manage groups that no one added it to
  const defaultGroups = core.db.all<Chat>(
    'SELECT * FROM conversations WHERE spaceId = ? AND isAutoJoined = 1 AND deletedAt IS NULL',
    spaceId,
  );
  for (const chat of defaultGroups) {
    try {
      addToChat(core, chat, account);
    } catch (error) {
      // A chat with keys cannot accept a user without a device; the others can.
      if (!(error instanceof HttpError)) throw error;
    }
  }
}

/** Notifies users who gained access to a bot: a private one becomes available with the first shared space. */
function notifyBotAccess(core: Core, spaceId: string, newcomerId: string) {
  const newlyAvailable = core.db.all<{ userId: string; username: string; displayName: string }>(
    `SELECT person.id AS userId, bot.username, bot.displayName
      FROM space_members personHere JOIN accounts person ON person.id = personHere.userId AND NOT person.isBot
      JOIN space_members botHere USING (spaceId) JOIN accounts bot ON bot.id = botHere.userId AND bot.isBot
      WHERE personHere.spaceId = ? AND ? IN (person.id, bot.id) AND NOT EXISTS
        (SELECT 1 FROM space_members personElsewhere JOIN space_members botElsewhere USING (spaceId)
          WHERE personElsewhere.userId = person.id AND botElsewhere.userId = bot.id
            AND personElsewhere.spaceId <> personHere.spaceId)`,
    spaceId,
    newcomerId,
  );
  for (const { userId, username, displayName } of newlyAvailable) {
    notify(core, userId, LEGACY_SPACE_ID, {
      type: 'BOT_ACCESS_GRANTED',
      botUsername: username,
      message: `Вам открыли доступ к боту «${displayName}»`,
    });
  }
}

/** Also leaves the groups and channels of the space. Other members take over those the user owned. */
export function leaveSpace(core: Core, spaceId: string, userId: string) {
  const chats = core.db.all<Chat>(
    `SELECT c.* FROM conversations c JOIN conversation_members m ON m.conversationId = c.id
      WHERE c.spaceId = ? AND c.kind IN ('group', 'channel') AND m.userId = ? AND m.leftAt IS NULL`,
    spaceId,
    userId,
  );
  for (const chat of chats) leaveChat(core, chat, userId, { mustLeave: true });
  setLeftAtInPersonalChats(core, spaceId, userId, core.clock.iso());
  core.db.run('DELETE FROM space_members WHERE spaceId = ? AND userId = ?', spaceId, userId);
}

/**
 * Hides the user's direct chats, saved messages and notices of a space when they leave it, and shows them
 * again when they rejoin, with null as `leftAt`.
 */
function setLeftAtInPersonalChats(core: Core, spaceId: string, userId: string, leftAt: string | null) {
  const chats = core.db.all<Chat>(
    `SELECT c.* FROM conversations c JOIN conversation_members m ON m.conversationId = c.id
      WHERE c.spaceId = ? AND c.kind IN ('direct', 'saved', 'notices') AND c.deletedAt IS NULL AND m.userId = ?`,
    spaceId,
    userId,
  );
  for (const chat of chats) {
    core.db.run(
      'UPDATE conversation_members SET leftAt = ? WHERE conversationId = ? AND userId = ?',
      leftAt,
      chat.id,
      userId,
    );
    bumpInboxRevision(core, chat, userId);
  }
}

export function deleteSpace(core: Core, spaceId: string) {
  const chats = core.db.all<Chat>(
    "SELECT * FROM conversations WHERE spaceId = ? AND deletedAt IS NULL AND kind <> 'thread'",
    spaceId,
  );
  for (const chat of chats) deleteChat(core, chat);
  core.db.run('DELETE FROM spaces WHERE id = ?', spaceId);
}

// Chats

/** Managers of a space can view its groups without being members. */
export function requireViewAccess(core: Core, conversationId: string, userId: string): ChatAccess {
  const chatAccess = findChatAccess(core, conversationId, userId);
  if (chatAccess) return chatAccess;
  const chat = findChat(core, conversationId);
  if (!chat || !isGroup(chat) || !canManageSpace(core, chat.spaceId, userId)) throw fail(404, 'no such chat');
  return {
    chat,
    userId,
    role: null,
    member: undefined,
    isBanned: false,
    visibleAfter: chat.lastSequence ?? 0,
  };
}

export function isMember(core: Core, conversationId: string, userId: string) {
  return findMember(core, conversationId, userId)?.leftAt === null;
}

export function addToChat(
  core: Core,
  chat: Chat,
  account: Pick<Account, 'id' | 'isBot' | 'displayName'>,
  { spaceLimitError }: { spaceLimitError?: string } = {},
) {
  core.db.transaction(() => {
    assertCanReceiveChatKey(core, chat.id, account);
    joinSpace(core, chat.spaceId, account, { limitError: spaceLimitError });
    if (isMember(core, chat.id, account.id)) return;
    const seesHistory = isHistoryVisible(chat);
    insertMember(core, findChat(core, chat.id)!, account.id, account.isBot ? 'ADMIN' : 'MEMBER', {
      seesHistory,
    });
    core.db.run('DELETE FROM join_requests WHERE conversationId = ? AND userId = ?', chat.id, account.id);
    grantChatKeys(core, chat.id, account.id, {
      seesHistory,
      firstKeyVersion: getFirstScheduledKeyVersion(core, chat.id),
    });
    notifyMembers(core, chat, 'ADDED_TO_GROUP', `${account.displayName} теперь в группе`);
  });
}

/**
 * An owner needs a successor: the longest-standing administrator. With `mustLeave` any member will do, and a
 * chat without remaining members is deleted.
 */
export function leaveChat(core: Core, chat: Chat, userId: string, { mustLeave = false } = {}) {
  core.db.transaction(() => {
    if (findMember(core, chat.id, userId)?.role === 'OWNER') {
      const successorId = findSuccessor(core, chat.id, userId, mustLeave);
      if (!successorId && !mustLeave)
        throw fail(400, 'the owner must appoint an administrator before leaving');
      if (!successorId) return deleteChat(core, chat);
      setRole(core, chat.id, successorId, 'OWNER');
    }
    core.db.run(
      `UPDATE conversation_members SET leftAt = ?, membershipVersion = membershipVersion + 1, unreadCount = 0
        WHERE conversationId = ? AND userId = ?`,
      core.clock.iso(),
      chat.id,
      userId,
    );
    deleteScheduled(core, chat.id, userId);
    // Also stops live events of the comments.
    core.db.run(
      `DELETE FROM conversation_members WHERE userId = ? AND conversationId IN
         (SELECT id FROM conversations WHERE parentConversationId = ?)`,
      userId,
      chat.id,
    );
    updateMemberCount(core, chat.id);
    rotateChatKey(core, chat.id);
    bumpInboxRevision(core, chat, userId);
    const name = findAccount(core, userId)?.displayName ?? 'Участник';
    notifyMembers(core, chat, 'REMOVED_FROM_GROUP', `${name} больше не в группе`);
  });
}

function findSuccessor(core: Core, conversationId: string, ownerId: string, allowAnyMember: boolean) {
  return core.db.one<{ userId: string }>(
    `SELECT userId FROM conversation_members JOIN accounts ON accounts.id = userId
      WHERE conversationId = ? AND leftAt IS NULL AND userId <> ? AND isBot = 0 AND (role = 'ADMIN' OR ?)
      ORDER BY role = 'ADMIN' DESC, joinedAt, userId LIMIT 1`,
    conversationId,
    ownerId,
    allowAnyMember,
  )?.userId;
}

export function setRole(core: Core, conversationId: string, userId: string, role: MemberRole) {
  core.db.run(
    `UPDATE conversation_members SET role = ?, botAdminRights = NULL, membershipVersion = membershipVersion + 1
      WHERE conversationId = ? AND userId = ?`,
    role,
    conversationId,
    userId,
  );
}

/**
 * Posts a notice in a group, but not in a channel, because members of a channel must not learn who else reads
 * it. In both, every member's inbox revision increases.
 */
export function notifyMembers(core: Core, chat: Chat, type: string, message: string) {
  if (chat.kind === 'group') postNotice(core, chat, { type, message });
  else bumpInboxRevision(core, chat);
}

/** Deletes the chat for everyone, with its history, comments, links and public name. */
export function deleteChat(core: Core, chat: Chat) {
  const memberIds = listMemberIds(core, chat.id);
  core.db.transaction(() => {
    const now = core.clock.iso();
    bumpInboxRevision(core, chat);
    core.db.run(
      'UPDATE conversation_members SET leftAt = ?, unreadCount = 0 WHERE conversationId = ? AND leftAt IS NULL',
      now,
      chat.id,
    );
    core.db.run(
      `UPDATE conversations SET deletedAt = ?, purgeUpTo = lastSequence, channelUsername = NULL, soleKey = NULL
        WHERE id = ? OR parentConversationId = ?`,
      now,
      chat.id,
      chat.id,
    );
    for (const table of ['join_requests', 'topics', 'pinned_messages']) {
      core.db.run(`DELETE FROM ${table} WHERE conversationId = ?`, chat.id);
    }
    core.db.run('DELETE FROM invite_links WHERE targetId = ?', chat.id);
    deleteScheduled(core, chat.id);
    core.db.run('DELETE FROM full_pictures WHERE ownerId = ?', chat.id);
  });
  core.events.sendToAccounts(memberIds, 'conversation.cleared', { conversationId: chat.id });
}
