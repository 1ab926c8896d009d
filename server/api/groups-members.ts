/** Members of groups and channels, and the topics of groups. */
import { randomUUID } from 'node:crypto';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { flag, optionalName, optionalText, text, texts } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { type ChatAccess, isOwnerOrAdmin, requireChatAccess } from './chat-access.ts';
import { bumpInboxRevision, findMember, isGroup, listMemberIds } from './chats.ts';
import { describeMember, listMembers } from './chats-details.ts';
import { requireGroupAdmin } from './groups.ts';
import {
  addToChat,
  getSpaceRole,
  isMember,
  leaveChat,
  notifyMembers,
  requireViewAccess,
  setRole,
} from './membership.ts';
import { assertBotAvailable, assertCanInteract } from './messages-rights.ts';
import { isAllowed } from './people-summaries.ts';

const MAX_TAG_LENGTH = 16;
/** The chat list loads all topics of a group. */
const MAX_TOPICS = 200;

interface Topic {
  id: string;
  titleCiphertext: string;
  iconEmoji: string | null;
  createdBy: string;
  closedAt: string | null;
  createdAt: string;
}

export const memberRoutes = defineRoutes((api) => {
  api.get('/conversations/:id/members', ({ core, account, params }) => ({
    members: listMembers(core, requireViewAccess(core, params.id, account.id)),
  }));

  api.post('/conversations/:id/members', ({ core, account, params, body }) => {
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'invite_users');
    const person = findAccount(core, text(body, 'userId'));
    if (!person) throw fail(404, 'no such person');
    if (isMember(core, chat.id, person.id)) throw fail(409, 'already a member');
    const allows = (rule: 'groupInvites' | 'spaceInvites') =>
      isAllowed(core, rule, person.id, account.id, chat.spaceId);
    const mustJoinSpace = !person.isBot && !getSpaceRole(core, chat.spaceId, person.id);
    if (!allows('groupInvites') || (mustJoinSpace && !allows('spaceInvites'))) {
      throw fail(403, 'PRIVACY_GROUP_INVITES_RESTRICTED');
    }
    if (person.isBot) assertBotAvailable(core, person.id, chat.spaceId);
    addToChat(core, chat, person, { spaceLimitError: 'SPACE_LIMIT_REACHED_FOR_INVITEE' });
    return { member: describeMember(core, account.id, chat.id, person.id) };
  });

  api.delete('/conversations/:id/members/:userId', ({ core, account, params }) => {
    if (params.userId === account.id) {
      const { chat } = requireChatAccess(core, params.id, account.id);
      if (!isGroup(chat)) throw fail(400, 'not a group');
      leaveChat(core, chat, account.id);
      return;
    }
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'restrict_members');
    if (requireMember(core, chat.id, params.userId).role === 'OWNER')
      throw fail(403, 'the owner cannot be removed');
    leaveChat(core, chat, params.userId);
  });

  api.patch('/conversations/:id/members/:userId/role', ({ core, account, params, body }) => {
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'promote_members');
    if (params.userId === account.id) throw fail(400, 'you cannot change your own role');
    const member = requireMember(core, chat.id, params.userId);
    if (member.role === 'OWNER') throw fail(403, 'the role of the owner cannot be changed');
    const role = text(body, 'role', { pattern: /^(ADMIN|MEMBER)$/ }) as 'ADMIN' | 'MEMBER';
    const rights = body.botRights === undefined ? null : JSON.stringify(texts(body, 'botRights', 20));
    const person = findAccount(core, member.userId);
    core.db.transaction(() => {
      setRole(core, chat.id, member.userId, role);
      if (person?.isBot && role === 'ADMIN') {
        core.db.run(
          'UPDATE conversation_members SET botAdminRights = ? WHERE conversationId = ? AND userId = ?',
          rights ?? member.botAdminRights,
          chat.id,
          member.userId,
        );
      }
      core.db.run('UPDATE conversations SET groupStateVersion = groupStateVersion + 1 WHERE id = ?', chat.id);
      if (role === member.role) return bumpInboxRevision(core, chat);
      const name = person?.displayName ?? 'Участник';
      const notice = role === 'ADMIN' ? `${name} теперь администратор` : `${name} больше не администратор`;
      notifyMembers(core, chat, 'ROLE_CHANGED', notice);
    });
    return { member: describeMember(core, account.id, chat.id, member.userId) };
  });

  api.patch('/conversations/:id/members/:userId/tag', ({ core, account, params, body }) => {
    const { chat } = requireGroupAdmin(core, params.id, account.id, 'promote_members');
    const member = requireMember(core, chat.id, params.userId);
    core.db.run(
      'UPDATE conversation_members SET tag = ? WHERE conversationId = ? AND userId = ?',
      optionalName(body, 'tag', MAX_TAG_LENGTH),
      chat.id,
      member.userId,
    );
    return { member: describeMember(core, account.id, chat.id, member.userId) };
  });

  api.get('/conversations/:id/topics', ({ core, account, params }) => {
    requireChatAccess(core, params.id, account.id);
    const topics = core.db.all<Topic>(
      `SELECT ${TOPIC_FIELDS} FROM topics WHERE conversationId = ? ORDER BY createdAt, rowid`,
      params.id,
    );
    return { topics };
  });

  api.post('/conversations/:id/topics', ({ core, account, params, body }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    if (chatAccess.chat.kind !== 'group' || !chatAccess.chat.topicsEnabled)
      throw fail(400, 'this chat has no topics');
    assertCanInteract(core, chatAccess);
    const existing = core.db.one<{ count: number }>(
      'SELECT count(*) AS count FROM topics WHERE conversationId = ?',
      chatAccess.chat.id,
    )!;
    if (existing.count >= MAX_TOPICS) throw fail(403, 'too many topics');
    const id = randomUUID();
    core.db.run(
      `INSERT INTO topics (id, conversationId, titleCiphertext, iconEmoji, createdBy, createdAt)
       VALUES (?, ?, ?, ?, ?, ?)`,
      id,
      chatAccess.chat.id,
      text(body, 'titleCiphertext', { max: 5000 }),
      optionalText(body, 'iconEmoji', { max: 50 }) || null,
      account.id,
      core.clock.iso(),
    );
    return publishTopicChange(core, chatAccess, id);
  });

  api.patch('/conversations/:id/topics/:topicId', ({ core, account, params, body }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    const topic = requireEditableTopic(core, chatAccess, params.topicId);
    const isClosed = flag(body, 'closed', topic.closedAt !== null);
    core.db.run(
      'UPDATE topics SET titleCiphertext = ?, iconEmoji = ?, closedAt = ? WHERE id = ?',
      body.titleCiphertext === undefined
        ? topic.titleCiphertext
        : text(body, 'titleCiphertext', { max: 5000 }),
      body.iconEmoji === undefined ? topic.iconEmoji : optionalText(body, 'iconEmoji', { max: 50 }) || null,
      isClosed ? (topic.closedAt ?? core.clock.iso()) : null,
      topic.id,
    );
    return publishTopicChange(core, chatAccess, topic.id);
  });

  // The topic's messages are kept and belong to the general thread.
  api.delete('/conversations/:id/topics/:topicId', ({ core, account, params }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    core.db.run('DELETE FROM topics WHERE id = ?', requireEditableTopic(core, chatAccess, params.topicId).id);
    publishTopicChange(core, chatAccess);
  });
});

const TOPIC_FIELDS = 'id, titleCiphertext, iconEmoji, createdBy, closedAt, createdAt';

function requireMember(core: Core, conversationId: string, userId: string) {
  const member = findMember(core, conversationId, userId);
  if (!member || member.leftAt) throw fail(404, 'no such member');
  return member;
}

function findTopic(core: Core, conversationId: string, topicId: string) {
  return core.db.one<Topic>(
    `SELECT ${TOPIC_FIELDS} FROM topics WHERE id = ? AND conversationId = ?`,
    topicId,
    conversationId,
  );
}

/** Allows only the topic's creator and administrators who may manage topics. */
function requireEditableTopic(core: Core, chatAccess: ChatAccess, topicId: string) {
  const topic = findTopic(core, chatAccess.chat.id, topicId);
  if (!topic) throw fail(404, 'no such topic');
  assertCanInteract(core, chatAccess);
  if (topic.createdBy !== chatAccess.userId && !isOwnerOrAdmin(chatAccess, 'manage_topics'))
    throw fail(403, 'only its creator and administrators may change a topic');
  return topic;
}

/** Notifies the members, and returns the changed topic for the response. */
function publishTopicChange(core: Core, { chat }: ChatAccess, topicId?: string) {
  core.events.sendToAccounts(listMemberIds(core, chat.id), 'conversation.topics_changed', {
    conversationId: chat.id,
  });
  return { topic: topicId && findTopic(core, chat.id, topicId) };
}
