/** Groups and channels: creating, changing, finding, joining; public names, invite links, join requests. */

import type { JoinRequest } from '../../src/model/types/chats';
import type { SystemNoticePayload } from '../../src/model/types/messages';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { type Account, findAccount, isUsernameFree } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail, HttpError } from '../core/errors.ts';
import { type Fields, flag, optionalImage, optionalText, text, texts } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { assertOwnerOrAdmin, type ChatAccess, requireChatAccess } from './chat-access.ts';
import {
  bumpInboxRevision,
  type Chat,
  createChat,
  findChat,
  insertMember,
  isGroup,
  listMemberIds,
} from './chats.ts';
import { countJoinRequests, describeChat, isHistoryVisible } from './chats-details.ts';
import { getOrCreateInviteToken, requireInviteLink, resetInviteToken } from './invite-links.ts';
import {
  addToChat,
  assertSpaceMember,
  canJoinMoreSpaces,
  deleteChat,
  getSpaceRole,
  isMember,
  joinSpace,
  requireViewAccess,
} from './membership.ts';
import { assertBotAvailable, assertCanInteract } from './messages-rights.ts';
import { postNotice } from './messages-store.ts';
import { assertCanJoin, canJoin } from './parental-rules.ts';
import { isAllowed, summarizePeople } from './people-summaries.ts';

const CHANNEL_NAME_PATTERN = /^[A-Za-z0-9_-]{4,32}$/;
const MAX_ENCRYPTED_LENGTH = 50_000;

const SETTINGS = [
  'isOpen',
  'discussionsEnabled',
  'historyVisibleToNewMembers',
  'joinRequestsEnabled',
  'topicsEnabled',
];

export const groupRoutes = defineRoutes((api) => {
  api.large.post('/conversations/group', ({ core, account, body }) => {
    const spaceId = optionalText(body, 'spaceId') || LEGACY_SPACE_ID;
    assertSpaceMember(core, spaceId, account.id);
    const isChannel = flag(body, 'isChannel', false);
    const people = [...new Set(texts(body, 'memberIds', 1000))].map((id) => {
      const person = findAccount(core, id);
      if (!person) throw fail(404, 'no such person');
      return person;
    });
    const channelUsername = isChannel ? optionalText(body, 'channelUsername') || null : null;
    if (channelUsername) assertChannelNameAvailable(core, channelUsername);
    const chat = core.db.transaction(() => {
      const created = createChat(core, {
        kind: isChannel ? 'channel' : 'group',
        spaceId,
        createdBy: account.id,
        channelUsername,
        avatarRef: optionalImage(body, 'avatarRef', 'small') || null,
      });
      saveFullAvatar(core, created.id, optionalImage(body, 'avatarFull', 'full'));
      insertMember(core, created, account.id, 'OWNER');
      for (const person of people) {
        if (person.id === account.id || !canBeAdded(core, account, person, created)) continue;
        joinSpace(core, spaceId, person);
        insertMember(core, created, person.id, person.isBot ? 'ADMIN' : 'MEMBER');
      }
      bumpInboxRevision(core, created);
      return created;
    });
    return createChatResponse(core, account, chat.id);
  });

  api.large.patch('/conversations/:id/metadata', ({ core, account, params, body }) => {
    const chatAccess = requireGroupAdmin(core, params.id, account.id, 'change_info');
    core.db.transaction(() => changeMetadata(core, chatAccess.chat, body));
    return createChatResponse(core, account, chatAccess.chat.id);
  });

  api.get('/conversations/:id/avatar-full', ({ core, account, params }) => {
    const { chat } = requireViewAccess(core, params.id, account.id);
    return { avatar: findFullAvatar(core, chat.id) ?? chat.avatarRef };
  });

  api.delete('/conversations/:id', ({ core, account, params }) => {
    const chatAccess = requireGroupAdmin(core, params.id, account.id);
    if (chatAccess.role !== 'OWNER') throw fail(403, 'only for the owner');
    deleteChat(core, chatAccess.chat);
  });

  api.get('/conversations/open-groups', ({ core, account, query }) => {
    const spaceId = query.spaceId || LEGACY_SPACE_ID;
    assertSpaceMember(core, spaceId, account.id);
    const chats = core.db.all<Chat>(
      `SELECT * FROM conversations WHERE spaceId = ? AND kind IN ('group', 'channel') AND isOpen = 1
          AND deletedAt IS NULL AND id NOT IN
            (SELECT conversationId FROM conversation_members WHERE userId = ? AND leftAt IS NULL)
        ORDER BY memberCount DESC, createdAt LIMIT 500`,
      spaceId,
      account.id,
    );
    const openChats = chats.filter(({ id }) => canJoin(core, account.id, spaceId, id));
    return { conversations: openChats.map(describeForNonMembers) };
  });

  api.post('/conversations/:id/join', ({ core, account, params }) => {
    const chat = findChat(core, params.id);
    if (!chat || !isGroup(chat)) throw fail(404, 'no such chat');
    if (!chat.isOpen || !getSpaceRole(core, chat.spaceId, account.id))
      throw fail(403, 'this chat is not open to you');
    return join(core, chat, account);
  });

  // Public names of channels

  api.get('/conversations/channel-username/check', ({ core, query }) => {
    const username = query.username ?? '';
    if (!CHANNEL_NAME_PATTERN.test(username)) return { available: false, reason: 'invalid' };
    const { conversationId } = query;
    const isCurrentName = !!conversationId && findChannel(core, username)?.id === conversationId;
    return isCurrentName || isUsernameFree(core, username)
      ? { available: true }
      : { available: false, reason: 'taken' };
  });

  api.patch('/conversations/:id/channel-username', ({ core, account, params, body }) => {
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'change_info');
    if (chat.kind !== 'channel') throw fail(400, 'only channels have a public name');
    const username = text(body, 'username', { pattern: CHANNEL_NAME_PATTERN });
    if (username.toLowerCase() !== chat.channelUsername?.toLowerCase())
      assertChannelNameAvailable(core, username);
    core.db.run('UPDATE conversations SET channelUsername = ? WHERE id = ?', username, chat.id);
    return createChatResponse(core, account, chat.id);
  });

  api.get('/conversations/by-channel-username/:name', ({ core, account, params }) => {
    const chat = findChannel(core, params.name);
    if (!chat) throw fail(404, 'no such channel');
    const hasJoined = isMember(core, chat.id, account.id);
    if (!hasJoined && !chat.isOpen) throw fail(403, 'this channel is private');
    return { ...describeForNonMembers(chat), isMember: hasJoined, channelUsername: chat.channelUsername };
  });

  // Invite links

  api.get('/conversations/:id/invite-link', ({ core, account, params }) => {
    return getOrCreateInviteToken(
      core,
      requireGroupAdmin(core, params.id, account.id, 'invite_users').chat.id,
    );
  });

  api.post('/conversations/:id/invite-link/reset', ({ core, account, params }) => {
    return resetInviteToken(core, requireGroupAdmin(core, params.id, account.id, 'invite_users').chat.id);
  });

  api.get('/group-invite-links/:token', ({ core, account, params }) => {
    const { targetId, revokedAt } = requireInviteLink(core, params.token);
    const chat = findChat(core, targetId);
    if (!chat) throw fail(404, 'no such link');
    if (revokedAt) return { conversationId: chat.id, revokedAt };
    return {
      conversationId: chat.id,
      groupTitle: chat.title,
      groupTitleCiphertext: chat.titleCiphertext,
      groupAvatarRef: chat.avatarRef,
      isChannel: chat.kind === 'channel',
      memberCount: chat.memberCount,
      revokedAt,
      alreadyMember: isMember(core, chat.id, account.id),
      joinRequestPending: !!core.db.one(
        'SELECT 1 FROM join_requests WHERE conversationId = ? AND userId = ?',
        chat.id,
        account.id,
      ),
      joinRequestsEnabled: chat.joinRequestsEnabled === 1,
    };
  });

  api.post('/group-invite-links/:token/accept', ({ core, account, params }) => {
    const { targetId, revokedAt } = requireInviteLink(core, params.token);
    const chat = findChat(core, targetId);
    if (!chat || revokedAt) throw fail(404, 'no such link');
    return join(core, chat, account);
  });

  // Join requests

  api.get('/conversations/:id/join-requests', ({ core, account, params }) => {
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'invite_users');
    const ids = listRequesterIds(core, chat.id);
    const people = summarizePeople(core, account.id, ids);
    return { requests: ids.map((userId): JoinRequest => ({ userId, user: people.get(userId)! })) };
  });

  api.post('/conversations/:id/join-requests/:userId/approve', ({ core, account, params }) => {
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'invite_users');
    if (!listRequesterIds(core, chat.id).includes(params.userId)) throw fail(404, 'no such request');
    addToChat(core, chat, findAccount(core, params.userId)!);
    notifyJoinRequestsChanged(core, chat.id);
  });

  api.post('/conversations/:id/join-requests/:userId/decline', ({ core, account, params }) => {
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'invite_users');
    const { changes } = core.db.run(
      'DELETE FROM join_requests WHERE conversationId = ? AND userId = ?',
      chat.id,
      params.userId,
    );
    if (changes > 0) notifyJoinRequestsChanged(core, chat.id);
  });

  api.post('/conversations/:id/join-requests/approve-all', ({ core, account, params }) => {
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'invite_users');
    for (const userId of listRequesterIds(core, chat.id)) {
      try {
        addToChat(core, chat, findAccount(core, userId)!);
      } catch (error) {
        // Users who cannot join right now (too many spaces, no device) keep waiting.
        if (!(error instanceof HttpError)) throw error;
      }
    }
    notifyJoinRequestsChanged(core, chat.id);
  });
});

/** For the owner and administrators. Throws 404 for anyone who is not a member. */
export function requireGroupAdmin(
  core: Core,
  conversationId: string,
  userId: string,
  right?: string,
): ChatAccess {
  const chatAccess = requireChatAccess(core, conversationId, userId);
  if (!isGroup(chatAccess.chat)) throw fail(400, 'not a group');
  assertCanInteract(core, chatAccess);
  assertOwnerOrAdmin(chatAccess, right);
  return chatAccess;
}

function createChatResponse(core: Core, account: Account, conversationId: string) {
  return { conversation: describeChat(core, requireChatAccess(core, conversationId, account.id)) };
}

function describeForNonMembers(chat: Chat) {
  return {
    id: chat.id,
    isChannel: chat.kind === 'channel',
    titleCiphertext: chat.titleCiphertext,
    title: chat.title,
    descriptionCiphertext: chat.descriptionCiphertext,
    avatarRef: chat.avatarRef,
    memberCount: chat.memberCount,
    isOpen: chat.isOpen === 1,
  };
}

/**
 * Returns whether a new group may include this user. Users whose privacy rules forbid it are skipped, but an
 * unavailable bot makes the request fail.
 */
function canBeAdded(core: Core, account: Account, person: Account, chat: Chat) {
  if (!isAllowed(core, 'groupInvites', person.id, account.id, chat.spaceId)) return false;
  if (person.isBot) {
    assertBotAvailable(core, person.id, chat.spaceId);
    return true;
  }
  if (getSpaceRole(core, chat.spaceId, person.id)) return true;
  return (
    isAllowed(core, 'spaceInvites', person.id, account.id, chat.spaceId) && canJoinMoreSpaces(core, person.id)
  );
}

/** The client encrypted the title for the next version, so every change increments the version by one. */
function changeMetadata(core: Core, chat: Chat, body: Fields) {
  const isReencryption = flag(body, 'reencryptOnly', false);
  const changes: Record<string, string | number | null> = {};
  if (body.titleCiphertext !== undefined) {
    changes.titleCiphertext = text(body, 'titleCiphertext', { max: MAX_ENCRYPTED_LENGTH });
    changes.title = null;
    changes.titleUpdatedAt = core.clock.iso();
  }
  if (body.metadataCryptoFormat !== undefined) {
    changes.metadataCryptoFormat = text(body, 'metadataCryptoFormat', { pattern: /^(KEY_V2|STUB_V1)$/ });
  }
  if (body.descriptionCiphertext !== undefined) {
    changes.descriptionCiphertext =
      optionalText(body, 'descriptionCiphertext', { max: MAX_ENCRYPTED_LENGTH }) || null;
  }
  if (body.avatarRef !== undefined) {
    changes.avatarRef = optionalImage(body, 'avatarRef', 'small') || null;
    saveFullAvatar(core, chat.id, optionalImage(body, 'avatarFull', 'full') ?? null);
  }
  for (const name of SETTINGS) if (body[name] !== undefined) changes[name] = flag(body, name) ? 1 : 0;
  // By default, opening a group would reveal its earlier messages to new members: the old setting stays.
  if (changes.isOpen === 1 && chat.isOpen === 0 && chat.lastSequence !== null) {
    changes.historyVisibleToNewMembers ??= isHistoryVisible(chat) ? 1 : 0;
  }
  if (body.topicsLayout !== undefined) {
    changes.topicsLayout = text(body, 'topicsLayout', { pattern: /^(tabs|list)$/ });
  }
  const names = Object.keys(changes);
  core.db.run(
    `UPDATE conversations SET ${names.map((name) => `${name} = ?, `).join('')}
            metadataVersion = metadataVersion + 1, updatedAt = ? WHERE id = ?`,
    ...names.map((name) => changes[name]),
    core.clock.iso(),
    chat.id,
  );
  // Changing a setting re-encrypts the title, and a new group gets its first one: neither is a new name.
  const changesSettings =
    SETTINGS.some((name) => body[name] !== undefined) || body.topicsLayout !== undefined;
  const isRenamed = changes.titleCiphertext !== undefined && !changesSettings && chat.metadataVersion > 0;
  const hasNewAvatar = body.avatarRef !== undefined && changes.avatarRef !== chat.avatarRef;
  const needsNotice = (isRenamed || hasNewAvatar) && chat.kind === 'group' && !isReencryption;
  if (needsNotice) {
    // The title is always included, and the server cannot read whether it changed.
    const payload: SystemNoticePayload = { type: 'GROUP_METADATA_UPDATED' };
    if (hasNewAvatar) payload.message = 'Фото группы изменено';
    else if (body.descriptionCiphertext !== undefined) {
      payload.message = 'Название или описание группы изменено';
    }
    postNotice(core, chat, payload);
  } else {
    bumpInboxRevision(core, chat);
  }
  if (changes.topicsEnabled !== undefined || changes.topicsLayout !== undefined) {
    const memberIds = listMemberIds(core, chat.id);
    core.events.sendToAccounts(memberIds, 'conversation.topics_changed', { conversationId: chat.id });
  }
}

export function saveFullAvatar(core: Core, ownerId: string, avatar: string | null | undefined) {
  if (avatar === undefined) return;
  core.db.run('DELETE FROM full_pictures WHERE ownerId = ?', ownerId);
  if (avatar) core.db.run('INSERT INTO full_pictures (ownerId, picture) VALUES (?, ?)', ownerId, avatar);
}

export function findFullAvatar(core: Core, ownerId: string) {
  return core.db.one<{ picture: string }>('SELECT picture FROM full_pictures WHERE ownerId = ?', ownerId)
    ?.picture;
}

function findChannel(core: Core, username: string) {
  return core.db.one<Chat>(
    'SELECT * FROM conversations WHERE lower(channelUsername) = lower(?) AND channelUsername IS NOT NULL',
    username,
  );
}

function assertChannelNameAvailable(core: Core, username: string) {
  if (!CHANNEL_NAME_PATTERN.test(username)) throw fail(400, 'bad public name');
  if (!isUsernameFree(core, username)) throw fail(409, 'this name is taken');
}

/** Adds the user to the chat, or creates a join request if the chat requires one. */
function join(core: Core, chat: Chat, account: Account) {
  if (isMember(core, chat.id, account.id)) return { status: 'joined' };
  assertCanJoin(core, account.id, chat.spaceId, chat.id);
  if (!chat.joinRequestsEnabled) {
    addToChat(core, chat, account);
    return { status: 'joined' };
  }
  const { changes } = core.db.run(
    'INSERT OR IGNORE INTO join_requests (conversationId, userId) VALUES (?, ?)',
    chat.id,
    account.id,
  );
  if (changes > 0) notifyJoinRequestsChanged(core, chat.id);
  return { status: 'pending' };
}

/** Returns the users who have requested to join, oldest request first. */
function listRequesterIds(core: Core, conversationId: string) {
  return core.db
    .all<{ userId: string }>(
      'SELECT userId FROM join_requests WHERE conversationId = ? ORDER BY number',
      conversationId,
    )
    .map(({ userId }) => userId);
}

function notifyJoinRequestsChanged(core: Core, conversationId: string) {
  const admins = core.db.all<{ userId: string }>(
    "SELECT userId FROM conversation_members WHERE conversationId = ? AND leftAt IS NULL AND role <> 'MEMBER'",
    conversationId,
  );
  core.events.sendToAccounts(
    admins.map(({ userId }) => userId),
    'conversation.join_request',
    { conversationId, pendingCount: countJoinRequests(core, conversationId) },
  );
}
