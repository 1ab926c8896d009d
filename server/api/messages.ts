/** History, sending, editing, reactions, read marks and comment threads. */

import { isSingleEmoji } from '../../src/model/graphemes.ts';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { findAccount } from '../core/accounts.ts';
import { assertValidMessageKey } from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Fields, flag, integer, optionalText, text, texts } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { notifyBots } from './bots-dispatch.ts';
import {
  assertOwnerOrAdmin,
  type ChatAccess,
  findChatAccess,
  isOwnerOrAdmin,
  requireChatAccess,
} from './chat-access.ts';
import { bumpInboxRevision, findChat } from './chats.ts';
import { assertSpaceMember, deleteChat, isMember } from './membership.ts';
import {
  describeMessage,
  describeMessages,
  limitToSize,
  listSequences,
  loadMessagesBySequence,
  type StoredMessage,
} from './messages-envelopes.ts';
import { MAX_CIPHERTEXT_LENGTH, readEncryptedText, readMessageMetadata } from './messages-input.ts';
import { moveReadMark } from './messages-read.ts';
import { assertCanInteract, assertCanWrite } from './messages-rights.ts';
import {
  deleteMessages,
  editMessage,
  findMessage,
  markChanged,
  notifyDiscussionChanged,
  notifyViewers,
  openDiscussion,
  requireMessageAccess,
  requireVisibleMessage,
  storeMessage,
  subscribeToComments,
} from './messages-store.ts';

/** Poll votes are reactions with a key such as "poll:0" as their `attachmentId`. This key closes the poll. */
const POLL_CLOSED = 'poll:closed';
/** Per user and message, counting reactions to its files and votes in its poll. */
const MAX_REACTIONS = 100;

export const messageRoutes = defineRoutes((api) => {
  api.get('/conversations/:id/messages', ({ core, account, params, query }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    if (chatAccess.chat.kind === 'thread') subscribeToComments(core, chatAccess.chat, account.id);
    const limit = integer(query, 'limit', { min: 1, max: 100, defaultValue: 40 });
    if (query.aroundMessageId) return readMessagesAround(core, chatAccess, query.aroundMessageId, limit);
    const before = integer(query, 'beforeSequence', { defaultValue: Number.MAX_SAFE_INTEGER });
    return createPage(core, chatAccess, [], listBefore(core, chatAccess, before, limit + 1), limit);
  });

  api.get('/conversations/:id/messages/changes', ({ core, account, params, query }) => {
    const chatAccess = findChatAccess(core, params.id, account.id);
    // Not 404: clients would assume that the server does not support this endpoint.
    if (!chatAccess) throw fail(403, 'no such chat');
    return readChanges(core, chatAccess, query);
  });

  api.get('/conversations/:id/messages/:messageId', ({ core, account, params }) => {
    const { chatAccess, message } = requireMessageAccess(core, params, account.id);
    return { message: describeMessage(core, chatAccess, message) };
  });

  api.get('/conversations/:id/read-cursors', ({ core, account, params }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    const cursors = core.db.all<{ userId: string; lastReadSeq: number | null; readAt: string | null }>(
      `SELECT userId, lastReadSequence AS lastReadSeq, readAt FROM conversation_members
        WHERE conversationId = ? AND leftAt IS NULL AND (NOT ? OR role <> 'MEMBER' OR userId = ?)`,
      chatAccess.chat.id,
      chatAccess.chat.kind === 'channel' && !isOwnerOrAdmin(chatAccess),
      account.id,
    );
    return {
      cursors: cursors.map((cursor) => ({
        ...cursor,
        lastReadSeq: cursor.lastReadSeq === null ? null : String(cursor.lastReadSeq),
      })),
    };
  });

  api.large.post('/conversations/:id/messages', ({ core, account, params, body, deviceId }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    const draft = readDraft(core, account.id, deviceId, body);
    const existing = core.db.one<StoredMessage>(
      'SELECT * FROM messages WHERE conversationId = ? AND senderId = ? AND clientMessageId = ?',
      chatAccess.chat.id,
      account.id,
      draft.clientMessageId,
    );
    if (existing) return { message: describeMessage(core, chatAccess, existing) };
    assertCanWrite(core, chatAccess, draft.threadId);
    assertValidMessageKey(core, chatAccess.chat.id, draft);
    const message = storeMessage(core, chatAccess.chat, {
      ...draft,
      ...readFeedFields(core, chatAccess, body),
    });
    notifyBots(core, message);
    return { message: describeMessage(core, chatAccess, message) };
  });

  api.large.patch('/conversations/:id/messages/:messageId', ({ core, account, params, body }) => {
    const { chatAccess, message } = requireMessageAccess(core, params, account.id, { excludeDeleted: true });
    if (message.senderId !== account.id) throw fail(403, 'only the author may change a message');
    assertCanWrite(core, chatAccess);
    editMessage(core, chatAccess.chat, message, text(body, 'ciphertext', { max: MAX_CIPHERTEXT_LENGTH }));
    return { message: describeMessage(core, chatAccess, findMessage(core, chatAccess.chat.id, message.id)!) };
  });

  api.delete('/conversations/:id/messages/:messageId', ({ core, account, params }) => {
    const { chatAccess, message } = requireMessageAccess(core, params, account.id, { excludeDeleted: true });
    const canDelete =
      message.senderId === account.id ||
      (chatAccess.chat.kind === 'channel' && isOwnerOrAdmin(chatAccess, 'delete_messages'));
    if (!canDelete) throw fail(403, 'only the author may delete a message');
    deleteMessages(core, chatAccess.chat, [message]);
  });

  api.put('/conversations/:id/messages/:messageId/reactions', ({ core, account, params, body }) => {
    const { chatAccess, message } = requireMessageAccess(core, params, account.id);
    assertCanInteract(core, chatAccess);
    const attachmentId = optionalText(body, 'attachmentId', { max: 100 }) ?? '';
    const emoji = text(body, 'emoji', { max: 100 });
    if (!isSingleEmoji(emoji)) throw fail(400, 'bad or missing field: emoji');
    addReaction(core, chatAccess, message, attachmentId, emoji);
    return { reactions: describeMessage(core, chatAccess, message).reactions };
  });

  api.delete('/conversations/:id/messages/:messageId/reactions', ({ core, account, params, query }) => {
    const { chatAccess, message } = requireMessageAccess(core, params, account.id);
    removeReaction(core, chatAccess, message, query.attachmentId ?? '');
  });

  api.post('/conversations/:id/read', ({ core, account, params, body }) => {
    const chatAccess = requireChatAccess(core, params.id, account.id);
    const sequence = body.messageId
      ? requireVisibleMessage(core, chatAccess, text(body, 'messageId')).sequence
      : integer(body, 'sequence');
    moveReadMark(core, chatAccess, sequence);
  });

  // Clients report messages that have arrived but were not read immediately. Nothing is stored, because no
  // client displays a "delivered" state.
  api.post('/conversations/:id/messages/ack', () => undefined);

  api.post('/conversations/:id/messages/:messageId/discussion', ({ core, account, params }) => {
    const { chatAccess, message } = requireMessageAccess(core, params, account.id, { excludeDeleted: true });
    if (message.discussionConversationId) return { conversationId: message.discussionConversationId };
    assertCanInteract(core, chatAccess);
    const { chat } = chatAccess;
    if (!chat.discussionsEnabled) throw fail(403, 'comments are disabled in this chat');
    if (chat.kind === 'group' && message.senderId !== account.id) assertOwnerOrAdmin(chatAccess);
    const thread = openDiscussion(core, chat, message, account.id);
    return { conversationId: thread.id };
  });

  api.delete('/conversations/:id/messages/:messageId/discussion', ({ core, account, params }) => {
    const { chatAccess, message } = requireMessageAccess(core, params, account.id);
    assertCanInteract(core, chatAccess);
    if (message.senderId !== account.id) assertOwnerOrAdmin(chatAccess);
    const thread = message.discussionConversationId && findChat(core, message.discussionConversationId);
    if (!thread) return undefined;
    core.db.transaction(() => {
      core.db.run('UPDATE messages SET discussionConversationId = NULL WHERE id = ?', message.id);
      deleteChat(core, thread);
      notifyDiscussionChanged(core, thread, { isRemoved: true });
    });
  });
});

function listBefore(core: Core, chatAccess: ChatAccess, sequence: number, limit: number) {
  return listSequences(
    core,
    'conversationId = ? AND sequence < ? AND sequence > ? ORDER BY sequence DESC LIMIT ?',
    chatAccess.chat.id,
    sequence,
    chatAccess.visibleAfter,
    limit,
  );
}

function readMessagesAround(core: Core, chatAccess: ChatAccess, messageId: string, limit: number) {
  const { sequence } = requireVisibleMessage(core, chatAccess, messageId);
  const olderCount = Math.floor(limit / 2);
  const newer = listSequences(
    core,
    'conversationId = ? AND sequence >= ? ORDER BY sequence LIMIT ?',
    chatAccess.chat.id,
    sequence,
    limit - olderCount,
  );
  // At least the message itself and the next one, however long they are: a client that loads a page around
  // the newest message it has would otherwise get no further.
  const minCount = 2;
  const newerPage = limitToSize(core, newer, core.switches.pageBytes / 2, minCount).sequences;
  const older = listBefore(core, chatAccess, sequence, olderCount + 1);
  return createPage(core, chatAccess, newerPage.reverse(), older, olderCount, core.switches.pageBytes / 2);
}

/** `older` contains one message more than requested if there are more. */
function createPage(
  core: Core,
  chatAccess: ChatAccess,
  newer: number[],
  older: number[],
  limit: number,
  maxBytes = core.switches.pageBytes,
) {
  const olderPage = limitToSize(core, older.slice(0, limit), maxBytes).sequences;
  const messages = describeMessages(core, chatAccess, loadMessagesBySequence(core, [...newer, ...olderPage]));
  const hasMore = older.length > olderPage.length;
  return { messages, hasMore, nextCursor: hasMore ? (messages.at(-1)?.sequence ?? null) : null };
}

function readChanges(core: Core, chatAccess: ChatAccess, query: Record<string, string | undefined>) {
  const revision = String(chatAccess.chat.changeNumber);
  if (query.since === undefined) return { messages: [], revision, hasMore: false, reset: false };
  const since = Number(query.since);
  const isKnownRevision = /^\d{1,15}$/.test(query.since) && since <= chatAccess.chat.changeNumber;
  if (!isKnownRevision) return { messages: [], revision, hasMore: false, reset: true };
  const limit = integer(query, 'limit', { min: 1, max: 200, defaultValue: 200 });
  const changed = listSequences(
    core,
    'conversationId = ? AND changeNumber > ? AND sequence > ? AND sequence <= ? ORDER BY changeNumber LIMIT ?',
    chatAccess.chat.id,
    since,
    chatAccess.visibleAfter,
    integer(query, 'upToSequence', { defaultValue: Number.MAX_SAFE_INTEGER }),
    limit + 1,
  );
  const page = loadMessagesBySequence(core, limitToSize(core, changed.slice(0, limit)).sequences);
  const hasMore = changed.length > page.length;
  return {
    messages: describeMessages(core, chatAccess, page),
    revision: hasMore ? String(page.at(-1)!.changeNumber) : revision,
    hasMore,
    reset: false,
  };
}

function readDraft(core: Core, userId: string, deviceId: string | null, body: Fields) {
  const viaBotUserId = optionalText(body, 'viaBotUserId', { max: 100 }) || null;
  if (viaBotUserId && !findAccount(core, viaBotUserId)?.isBot) throw fail(400, 'viaBotUserId is not a bot');
  return {
    ...readMessageMetadata(core, userId, deviceId, body),
    ...readEncryptedText(body),
    forwardedFromSenderId: optionalText(body, 'forwardedFromSenderId', { max: 100 }) || null,
    viaBotUserId,
    viaBotKind: viaBotUserId && 'inline',
  };
}

type FeedFields = Partial<Pick<StoredMessage, 'feedAt' | 'feedToContacts' | 'feedSpaceIds'>>;

function readFeedFields(core: Core, { chat, userId }: ChatAccess, body: Fields): FeedFields {
  if (chat.kind === 'group') return { feedAt: flag(body, 'toFeed', false) ? core.clock.iso() : null };
  if (chat.kind !== 'feed') return {};
  const spaceIds = body.feedSpaceIds === undefined ? [] : texts(body, 'feedSpaceIds', 100);
  for (const spaceId of spaceIds) {
    // Everyone is in the global space, so a post for all its members would reach strangers.
    if (spaceId === LEGACY_SPACE_ID) throw fail(400, 'bad or missing field: feedSpaceIds');
    assertSpaceMember(core, spaceId, userId);
  }
  return {
    feedToContacts: flag(body, 'feedToContacts', true) ? 1 : 0,
    feedSpaceIds: JSON.stringify(spaceIds),
  };
}

const isPollKey = (attachmentId: string) => attachmentId.startsWith('poll:');

function addReaction(
  core: Core,
  chatAccess: ChatAccess,
  message: StoredMessage,
  attachmentId: string,
  emoji: string,
) {
  const { chat, userId } = chatAccess;
  if (message.deletedAt || message.contentKind === 'SYSTEM_NOTICE')
    throw fail(403, 'this message does not accept reactions');
  if (attachmentId === POLL_CLOSED) {
    if (message.senderId !== userId) assertOwnerOrAdmin(chatAccess);
  } else if (isPollKey(attachmentId)) {
    assertPollOpen(core, message);
  }
  const existing = core.db.one<{ emoji: string }>(
    'SELECT emoji FROM message_reactions WHERE messageId = ? AND userId = ? AND attachmentId = ?',
    message.id,
    userId,
    attachmentId,
  );
  if (existing?.emoji === emoji) return;
  if (!existing) assertBelowReactionLimit(core, message, userId);
  const isUnseen = message.senderId !== userId && !isPollKey(attachmentId);
  core.db.transaction(() => {
    core.db.run(
      `INSERT OR REPLACE INTO message_reactions (messageId, conversationId, userId, attachmentId, emoji, unseenBy)
       VALUES (?, ?, ?, ?, ?, ?)`,
      message.id,
      chat.id,
      userId,
      attachmentId,
      emoji,
      isUnseen ? message.senderId : null,
    );
    markChanged(core, chat.id, message.id);
    if (isUnseen && message.senderId && isMember(core, chat.id, message.senderId)) {
      bumpInboxRevision(core, chat, message.senderId);
    }
  });
  notifyReactionChanged(core, chatAccess, message, attachmentId, emoji);
}

/** Reactions are limited because everyone who loads the message receives all of them. */
function assertBelowReactionLimit(core: Core, message: StoredMessage, userId: string) {
  const { count } = core.db.one<{ count: number }>(
    'SELECT count(*) AS count FROM message_reactions WHERE messageId = ? AND userId = ?',
    message.id,
    userId,
  )!;
  if (count >= MAX_REACTIONS) throw fail(403, 'too many reactions');
}

function removeReaction(core: Core, chatAccess: ChatAccess, message: StoredMessage, attachmentId: string) {
  const { chat, userId } = chatAccess;
  if (attachmentId === POLL_CLOSED) throw fail(403, 'a closed poll cannot be reopened');
  if (isPollKey(attachmentId)) assertPollOpen(core, message);
  core.db.transaction(() => {
    const removed = core.db.one<{ unseenBy: string | null }>(
      `DELETE FROM message_reactions WHERE messageId = ? AND userId = ? AND attachmentId = ? RETURNING unseenBy`,
      message.id,
      userId,
      attachmentId,
    );
    if (!removed) return;
    markChanged(core, chat.id, message.id);
    if (removed.unseenBy) bumpInboxRevision(core, chat, removed.unseenBy);
    notifyReactionChanged(core, chatAccess, message, attachmentId, '');
  });
}

function assertPollOpen(core: Core, message: StoredMessage) {
  const isClosed = core.db.one(
    'SELECT 1 FROM message_reactions WHERE messageId = ? AND attachmentId = ?',
    message.id,
    POLL_CLOSED,
  );
  if (isClosed) throw fail(409, 'this poll is closed');
}

/** With an empty `emoji`, reports that the reaction was removed. */
function notifyReactionChanged(
  core: Core,
  { chat, userId }: ChatAccess,
  message: StoredMessage,
  attachmentId: string,
  emoji: string,
) {
  notifyViewers(core, chat, message, 'message.reaction_changed', {
    messageId: message.id,
    userId,
    emoji,
    ...(attachmentId ? { attachmentId } : {}),
  });
}
