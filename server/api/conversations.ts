/** Chat lists, single chats, per-user preferences, clearing, pins, seen reactions. */
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import type { Account } from '../core/accounts.ts';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, flag, integer, optionalText, text, texts } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { assertOwnerOrAdmin, requireChatAccess } from './chat-access.ts';
import { bumpInboxRevision, type Chat, findMember, getOrCreateChat, getPartnerId } from './chats.ts';
import { describeChat, hasUnseenReaction, type ListKind, listChats } from './chats-details.ts';
import { assertSpaceMember, getSpaceRole, requireViewAccess } from './membership.ts';
import { setHistoryExpiry } from './messages-expiry.ts';
import { assertBotAvailable, assertCanInteract, assertCanWrite } from './messages-rights.ts';
import {
  listPins,
  notifyPinsChanged,
  postNotice,
  purgeHistory,
  requireVisibleMessage,
} from './messages-store.ts';
import { assertCanStartChat } from './parental-rules.ts';
import { type Preferences, readMute, readQuietHours } from './preferences.ts';

const YEAR_SECONDS = 366 * 86_400;
/** Per chat. Chat lists include all pins of every chat. */
const MAX_PINS = 200;
const FLAGS = ['archived', 'pinned', 'hidden', 'secret'];

export const conversationRoutes = defineRoutes((api) => {
  api.get('/conversations', ({ core, account, deviceId, query }) => {
    const conversations = listChats(core, account.id, deviceId, readListKind(query));
    if (query.includeSystem !== 'true') return { conversations };
    const spaces = core.db.all<{ spaceId: string }>(
      'SELECT spaceId FROM space_members WHERE userId = ?',
      account.id,
    );
    for (const { spaceId } of spaces) getOrCreateChat(core, 'notices', spaceId, account.id);
    return { conversations, systemStreams: listChats(core, account.id, deviceId, 'notices') };
  });

  for (const [path, kind] of [
    ['/conversations/saved', 'saved'],
    ['/conversations/system', 'notices'],
  ] as const) {
    api.get(path, ({ core, account, query }) => {
      const spaceId = readSpaceId(core, account, query);
      return createChatResponse(core, account, getOrCreateChat(core, kind, spaceId, account.id));
    });
  }

  api.post('/conversations/direct', ({ core, account, body }) => {
    const userId = text(body, 'userId');
    const requestedSpaceId = readSpaceId(core, account, body);
    if (userId === account.id) throw fail(400, 'this is your own account');
    const partner = findAccount(core, userId);
    if (!partner) throw fail(404, 'no such person');
    if (partner.isBot) assertBotAvailable(core, partner.id, requestedSpaceId);
    // The other user would never find a chat in a space they are not in.
    const isPartnerInSpace = partner.isBot || getSpaceRole(core, requestedSpaceId, partner.id);
    const spaceId = isPartnerInSpace ? requestedSpaceId : LEGACY_SPACE_ID;
    assertCanStartChat(core, account.id, partner.id, spaceId);
    const chat = getOrCreateChat(core, 'direct', spaceId, account.id, partner.id);
    if (findMember(core, chat.id, account.id)?.hidden) setPreferences(core, chat, account.id, { hidden: 0 });
    return createChatResponse(core, account, chat);
  });

  api.get('/conversations/:id', ({ core, account, params }) => ({
    conversation: describeChat(core, requireViewAccess(core, params.id, account.id)),
  }));

  api.patch('/conversations/:id/prefs', ({ core, account, params, body }) => {
    const { chat } = requireChatAccess(core, params.id, account.id);
    setPreferences(core, chat, account.id, readPreferences(body));
  });

  api.patch('/conversations/:id/auto-delete', ({ core, account, params, body }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    const { chat } = chatAccess;
    assertCanInteract(core, chatAccess);
    if (chat.kind === 'direct') assertCanWrite(core, chatAccess);
    else if (chat.kind === 'group' || chat.kind === 'saved') assertOwnerOrAdmin(chatAccess);
    else throw fail(403, 'messages in this chat cannot expire');
    const seconds = body.seconds === null ? null : integer(body, 'seconds', { min: 1, max: YEAR_SECONDS });
    core.db.transaction(() => {
      core.db.run('UPDATE conversations SET autoDeleteSeconds = ? WHERE id = ?', seconds, chat.id);
      if (flag(body, 'applyToHistory', false)) setHistoryExpiry(core, chat, seconds);
      postNotice(core, chat, {
        type: 'AUTO_DELETE_CHANGED',
        actorUserId: account.id,
        autoDeleteSeconds: seconds ?? 0,
      });
    });
    return createChatResponse(core, account, chat);
  });

  api.post('/conversations/:id/clear-history', ({ core, account, params, deviceId }) => {
    const { chat } = requireChatAccess(core, params.id, account.id);
    core.db.transaction(() => {
      clearHistoryFor(core, chat, account.id);
      // Threads with a bot belong to this user alone, and their names reveal what was said.
      core.db.run('DELETE FROM bot_threads WHERE conversationId = ?', chat.id);
    });
    const payload = { conversationId: chat.id };
    core.events.sendToAccount(account.id, 'conversation.cleared', payload, { exceptDeviceId: deviceId });
  });

  api.post('/conversations/:id/delete-for-all', ({ core, account, params, deviceId }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    const { chat } = chatAccess;
    const partner = findAccount(core, getPartnerId(chat, account.id) ?? '');
    if (chat.kind !== 'direct' || partner?.isBot) throw fail(403, 'only for direct chats between people');
    // The other user loses their own messages too, so a user they blocked must not do this.
    assertCanInteract(core, chatAccess);
    const userIds = [chat.createdBy!, chat.partnerId!];
    core.db.transaction(() => {
      for (const userId of userIds) {
        core.db.run(
          'UPDATE conversation_members SET hidden = 1 WHERE conversationId = ? AND userId = ?',
          chat.id,
          userId,
        );
        clearHistoryFor(core, chat, userId);
      }
      core.db.run('DELETE FROM pinned_messages WHERE conversationId = ?', chat.id);
      purgeHistory(core, chat.id);
    });
    core.events.sendToAccounts(
      userIds,
      'conversation.cleared',
      { conversationId: chat.id },
      { exceptDeviceId: deviceId },
    );
  });

  api.post('/conversations/:id/pin', ({ core, account, params, body }) => {
    const chatAccess = requirePinAccess(core, params.id, account.id);
    const { chat } = chatAccess;
    const message = requireVisibleMessage(core, chatAccess, text(body, 'messageId'), {
      excludeDeleted: true,
    });
    const pins = listPins(core, chat.id, 0);
    if (pins.some(({ messageId }) => messageId === message.id)) return;
    if (pins.length >= MAX_PINS) throw fail(403, 'too many pinned messages');
    core.db.run(
      'INSERT INTO pinned_messages (conversationId, messageId, pinnedBy, pinnedAt) VALUES (?, ?, ?, ?)',
      chat.id,
      message.id,
      account.id,
      core.clock.iso(),
    );
    notifyPinsChanged(core, chat);
  });

  api.post('/conversations/:id/unpin', ({ core, account, params, body }) => {
    const { chat } = requirePinAccess(core, params.id, account.id);
    const { changes } = core.db.run(
      'DELETE FROM pinned_messages WHERE conversationId = ? AND messageId = ?',
      chat.id,
      text(body, 'messageId'),
    );
    if (changes > 0) notifyPinsChanged(core, chat);
  });

  api.post('/conversations/:id/unpin-all', ({ core, account, params }) => {
    const { chat } = requirePinAccess(core, params.id, account.id);
    const { changes } = core.db.run('DELETE FROM pinned_messages WHERE conversationId = ?', chat.id);
    if (changes > 0) notifyPinsChanged(core, chat);
  });

  api.get('/conversations/:id/reactions/unseen', ({ core, account, params }) => {
    requireChatAccess(core, params.id, account.id);
    const rows = core.db.all<{ messageId: string }>(
      'SELECT DISTINCT messageId FROM message_reactions WHERE unseenBy = ? AND conversationId = ?',
      account.id,
      params.id,
    );
    return { messageIds: rows.map(({ messageId }) => messageId) };
  });

  api.post('/conversations/:id/reactions/seen', ({ core, account, params, body }) => {
    const { chat } = requireChatAccess(core, params.id, account.id);
    const messageIds = body.messageIds === undefined ? null : texts(body, 'messageIds');
    core.db.transaction(() => {
      const { changes } = core.db.run(
        `UPDATE message_reactions SET unseenBy = NULL WHERE unseenBy = ? AND conversationId = ?
            AND (? OR messageId IN (SELECT value FROM json_each(?)))`,
        account.id,
        chat.id,
        messageIds === null,
        JSON.stringify(messageIds ?? []),
      );
      if (changes > 0 && !hasUnseenReaction(core, account.id, chat.id))
        bumpInboxRevision(core, chat, account.id);
    });
  });
});

function readListKind(query: Record<string, string | undefined>): ListKind {
  if (query.archived === 'true') return 'archived';
  return query.secret === 'true' ? 'secret' : 'main';
}

function createChatResponse(core: Core, account: Account, chat: Chat) {
  return { conversation: describeChat(core, requireChatAccess(core, chat.id, account.id)) };
}

function requirePinAccess(core: Core, conversationId: string, userId: string) {
  const chatAccess = requireChatAccess(core, conversationId, userId);
  if (chatAccess.chat.kind === 'notices') throw fail(403, 'messages cannot be pinned in this chat');
  assertCanInteract(core, chatAccess);
  if (chatAccess.chat.kind !== 'direct') assertOwnerOrAdmin(chatAccess, 'pin_messages');
  return chatAccess;
}

function readSpaceId(core: Core, account: Account, fields: Fields) {
  const spaceId = optionalText(fields, 'spaceId') || LEGACY_SPACE_ID;
  assertSpaceMember(core, spaceId, account.id);
  return spaceId;
}

function readPreferences(body: Fields): Preferences {
  const changes = { ...readMute(body), ...readQuietHours(body) };
  for (const name of FLAGS) if (body[name] !== undefined) changes[name] = flag(body, name) ? 1 : 0;
  return changes;
}

/** The keys of `changes` are column names. They come from the readers above, never from the request. */
function setPreferences(core: Core, chat: Chat, userId: string, changes: Preferences) {
  const names = Object.keys(changes);
  if (names.length === 0) return;
  core.db.transaction(() => {
    core.db.run(
      `UPDATE conversation_members SET ${names.map((name) => `${name} = ?`).join(', ')}
        WHERE conversationId = ? AND userId = ?`,
      ...names.map((name) => changes[name]),
      chat.id,
      userId,
    );
    bumpInboxRevision(core, chat, userId);
  });
}

function clearHistoryFor(core: Core, chat: Chat, userId: string) {
  core.db.run(
    `UPDATE conversation_members SET visibleAfter = ?, countedAfter = ?, unreadCount = 0
      WHERE conversationId = ? AND userId = ?`,
    chat.lastSequence ?? 0,
    chat.lastSequence ?? 0,
    chat.id,
    userId,
  );
  core.db.run(
    'UPDATE message_reactions SET unseenBy = NULL WHERE unseenBy = ? AND conversationId = ?',
    userId,
    chat.id,
  );
  bumpInboxRevision(core, chat, userId);
}
