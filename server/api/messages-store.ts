/**
 * Stores messages and their changes, with everything that follows: unread counts, inbox revisions, events.
 * The caller must have checked permissions.
 *
 *   const message = storeMessage(core, chat, { senderId, clientMessageId, cryptoFormat, ciphertext });
 *   postNotice(core, chat, { type: 'ADDED_TO_GROUP', message: '…' });
 */
import { randomUUID } from 'node:crypto';
import type { SystemNoticePayload } from '../../src/model/types/messages';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { stopTyping } from '../core/presence.ts';
import { linkPostAttachments } from './attachments-store.ts';
import { type ChatAccess, findChatAccess, findMessageAccess } from './chat-access.ts';
import {
  bumpInboxRevision,
  type Chat,
  createChat,
  findChat,
  getOrCreateChat,
  listConnectedMembers,
  type Member,
} from './chats.ts';
import { listDevicesShowing, type Post } from './feed-audience.ts';
import { describeMessage, type StoredMessage } from './messages-envelopes.ts';

type RequiredFields = Pick<StoredMessage, 'clientMessageId' | 'cryptoFormat' | 'ciphertext'> & {
  senderId: string;
};
export type NewMessage = RequiredFields & Partial<StoredMessage>;

export function storeMessage(core: Core, chat: Chat, draft: NewMessage) {
  const audience = chat.kind === 'feed' ? { feedToContacts: 1 as const, feedSpaceIds: '[]' } : {};
  const message = insertMessage(core, chat, { contentKind: 'STANDARD', ...audience, ...draft });
  if (chat.kind === 'thread') notifyDiscussionChanged(core, chat);
  if (chat.kind === 'feed') linkPostAttachments(core, message);
  stopTyping(core, draft.senderId, chat.id);
  return message;
}

/** Posts a message written by the server itself. */
export function postNotice(core: Core, chat: Chat, payload: SystemNoticePayload) {
  return insertMessage(core, chat, {
    senderId: null,
    clientMessageId: randomUUID(),
    contentKind: 'SYSTEM_NOTICE',
    cryptoFormat: 'STUB_V1',
    ciphertext: null,
    systemNoticePayload: JSON.stringify(payload),
  });
}

/** Posts a notice to one user, in the notices chat of a space. */
export function notify(core: Core, userId: string, spaceId: string, payload: SystemNoticePayload) {
  return postNotice(core, getOrCreateChat(core, 'notices', spaceId, userId), payload);
}

export function findMessage(core: Core, conversationId: string, messageId: string) {
  return core.db.one<StoredMessage>(
    'SELECT * FROM messages WHERE id = ? AND conversationId = ?',
    messageId,
    conversationId,
  );
}

/** Returns a message with what the user may do, also if they can read only this post of the chat. */
export function requireMessageAccess(
  core: Core,
  { id, messageId }: { id: string; messageId: string },
  userId: string,
  { excludeDeleted = false } = {},
) {
  const message = findMessage(core, id, messageId);
  const chatAccess = message && findMessageAccess(core, message, userId);
  if (!chatAccess || (excludeDeleted && message.deletedAt)) throw fail(404, 'no such message');
  return { chatAccess, message };
}

/** Throws 404 for messages the user cannot see, and with `excludeDeleted` also for deleted ones. */
export function requireVisibleMessage(
  core: Core,
  chatAccess: ChatAccess,
  messageId: string,
  { excludeDeleted = false } = {},
) {
  const message = findMessage(core, chatAccess.chat.id, messageId);
  if (!message || message.sequence <= chatAccess.visibleAfter || (excludeDeleted && message.deletedAt)) {
    throw fail(404, 'no such message');
  }
  return message;
}

function insertMessage(
  core: Core,
  chat: Chat,
  draft: Omit<NewMessage, 'senderId'> & Pick<StoredMessage, 'contentKind' | 'senderId'>,
) {
  const createdAt = core.clock.iso();
  // Other notices increase neither the unread counts nor the number of comments.
  const isCounted = draft.contentKind === 'STANDARD' || chat.kind === 'notices';
  const message = core.db.transaction(() => {
    if (chat.kind === 'thread' && draft.senderId) subscribeToComments(core, chat, draft.senderId);
    const { lastSequence, autoDeleteSeconds } = findChat(core, chat.id) ?? chat;
    const values = {
      id: randomUUID(),
      conversationId: chat.id,
      prevSequence: lastSequence,
      groupStateVersionSnapshot: chat.kind === 'group' ? chat.groupStateVersion : null,
      createdAt,
      expiresAt: autoDeleteSeconds && core.clock.iso(autoDeleteSeconds * 1000),
      ...draft,
    };
    const names = Object.keys(values) as (keyof typeof values)[];
    const { lastInsertRowid: sequence } = core.db.run(
      `INSERT INTO messages (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
      ...names.map((name) => values[name]),
    );
    core.db.run(
      'UPDATE conversations SET lastSequence = ?, commentCount = commentCount + ? WHERE id = ?',
      sequence,
      isCounted,
      chat.id,
    );
    core.db.run(
      `UPDATE conversation_members SET hidden = 0, unreadCount = unreadCount + (? AND userId IS NOT ?)
        WHERE conversationId = ? AND leftAt IS NULL`,
      isCounted,
      draft.senderId,
      chat.id,
    );
    bumpInboxRevision(core, chat);
    return core.db.one<StoredMessage>('SELECT * FROM messages WHERE sequence = ?', sequence)!;
  });
  notifyNewMessage(core, chat, message, isCounted);
  return message;
}

/** Returns connected members, without those who can no longer see the post of a comment thread. */
function listConnectedViewers(core: Core, chat: Chat) {
  const members = listConnectedMembers(core, chat.id);
  return chat.kind === 'thread'
    ? members.filter(({ userId }) => findChatAccess(core, chat.id, userId))
    : members;
}

/** Notifies everyone for whom the message exists, and no one else. */
export function notifyViewers(core: Core, chat: Chat, message: Post, event: string, details: object) {
  const payload = { conversationId: chat.id, ...details };
  if (chat.kind === 'feed') {
    core.events.sendToDevices(listDevicesShowing(core, message), event, payload);
    return;
  }
  const viewers = listConnectedViewers(core, chat).filter(
    ({ visibleAfter }) => visibleAfter < message.sequence,
  );
  core.events.sendToAccounts(
    viewers.map(({ userId }) => userId),
    event,
    payload,
  );
}

function notifyNewMessage(core: Core, chat: Chat, message: StoredMessage, isCounted: boolean) {
  if (chat.kind === 'feed') {
    // This `visibleAfter` hides the sequence of the previous post, which clients would otherwise look for.
    const chatAccess = { chat, userId: '', visibleAfter: message.sequence };
    notifyViewers(core, chat, message, 'message.new', {
      message: describeMessage(core, chatAccess, message),
    });
    return;
  }
  const members = listConnectedViewers(core, chat);
  const canSeePrevious = ({ visibleAfter }: Pick<Member, 'visibleAfter'>) =>
    (message.prevSequence ?? 0) > visibleAfter;
  // Members who cannot see the previous message receive an envelope without its sequence, or else they would
  // look for it.
  for (const receivers of [
    members.filter(canSeePrevious),
    members.filter((member) => !canSeePrevious(member)),
  ]) {
    const [first] = receivers;
    if (!first) continue;
    core.events.sendToAccounts(
      receivers.map(({ userId }) => userId),
      'message.new',
      {
        conversationId: chat.id,
        message: describeMessage(core, { chat, userId: '', visibleAfter: first.visibleAfter }, message),
      },
    );
  }
  if (!isCounted) return;
  for (const member of members) {
    if (member.userId !== message.senderId) core.events.sendUnreadCount(member);
  }
}

/** Subscribes the user to live comments: only the post's author, commenters and readers receive them. */
export function subscribeToComments(core: Core, thread: Chat, userId: string) {
  core.db.run(
    `INSERT OR IGNORE INTO conversation_members (conversationId, userId, role, joinedAt, unreadCount)
       SELECT id, ?, 'MEMBER', ?, commentCount FROM conversations WHERE id = ?`,
    userId,
    core.clock.iso(),
    thread.id,
  );
}

export function openDiscussion(core: Core, chat: Chat, message: StoredMessage, userId: string) {
  // A post that contacts don't see belongs to a single space. So do its comments, because devices that hide
  // the space must hide both.
  const [postSpaceId] = message.feedToContacts === 0 ? JSON.parse(message.feedSpaceIds!) : [];
  const thread = core.db.transaction(() => {
    const created = createChat(core, {
      kind: 'thread',
      spaceId: postSpaceId ?? chat.spaceId,
      createdBy: userId,
      parentConversationId: chat.id,
      parentMessageId: message.id,
    });
    core.db.run('UPDATE messages SET discussionConversationId = ? WHERE id = ?', created.id, message.id);
    for (const id of new Set([userId, message.senderId])) if (id) subscribeToComments(core, created, id);
    return created;
  });
  notifyDiscussionChanged(core, thread);
  return thread;
}

/** Sends viewers of a post its comment count after comments were opened, removed, written or deleted. */
export function notifyDiscussionChanged(core: Core, thread: Chat, { isRemoved = false } = {}) {
  const { parentConversationId, parentMessageId } = thread;
  if (!parentConversationId || !parentMessageId) return;
  const chat = findChat(core, parentConversationId);
  const post = findMessage(core, parentConversationId, parentMessageId);
  if (!chat || !post) return;
  markChanged(core, parentConversationId, parentMessageId);
  notifyViewers(core, chat, post, 'message.discussion_changed', {
    messageId: parentMessageId,
    discussionConversationId: isRemoved ? null : thread.id,
    commentCount: isRemoved ? 0 : (findChat(core, thread.id)?.commentCount ?? 0),
  });
}

/** Gives the message the chat's next change number, so that devices that already have it load it again. */
export function markChanged(core: Core, conversationId: string, messageId: string) {
  core.db.run('UPDATE conversations SET changeNumber = changeNumber + 1 WHERE id = ?', conversationId);
  core.db.run(
    'UPDATE messages SET changeNumber = (SELECT changeNumber FROM conversations WHERE id = conversationId) WHERE id = ?',
    messageId,
  );
}

/**
 * Reserves a change number for each message from `first` to `last`. Returns an offset: the change number of a
 * message is its sequence plus this offset.
 */
export function reserveChangeNumbers(core: Core, conversationId: string, first: number, last: number) {
  const chat = core.db.one<{ changeNumber: number }>(
    'UPDATE conversations SET changeNumber = changeNumber + ? WHERE id = ? RETURNING changeNumber',
    last - first + 1,
    conversationId,
  );
  return chat!.changeNumber - last;
}

export function editMessage(core: Core, chat: Chat, message: StoredMessage, ciphertext: string) {
  const editedAt = core.clock.iso();
  core.db.transaction(() => {
    core.db.run(
      'UPDATE messages SET ciphertext = ?, editedAt = ? WHERE id = ?',
      ciphertext,
      editedAt,
      message.id,
    );
    if (chat.kind === 'feed') linkPostAttachments(core, { ...message, ciphertext });
    markChanged(core, chat.id, message.id);
    bumpInboxRevision(core, chat);
  });
  notifyViewers(core, chat, message, 'message.edited', { messageId: message.id, ciphertext, editedAt });
}

/** What is needed to delete a message. Excludes its text, which may be long. */
export type Deletable = Post & Pick<StoredMessage, 'id' | 'contentKind'>;
export const DELETABLE_COLUMNS =
  'id, contentKind, conversationId, sequence, senderId, feedToContacts, feedSpaceIds';

/**
 * Leaves only tombstones. With `isSilent`, devices are not notified: they remove the messages on their own.
 */
export function deleteMessages(core: Core, chat: Chat, messages: Deletable[], { isSilent = false } = {}) {
  const deletedAt = core.clock.iso();
  const ids = JSON.stringify(messages.map(({ id }) => id));
  const sequences = messages.map(({ sequence }) => sequence);
  const [wasPinned, changedUserIds] = core.db.transaction(() => {
    const userIds = decreaseCounts(core, chat, messages);
    core.db.run(
      `UPDATE messages SET ciphertext = NULL, messageHeader = NULL, feedAt = NULL, deletedAt = ?,
              changeNumber = sequence + ? WHERE id IN (SELECT value FROM json_each(?))`,
      deletedAt,
      reserveChangeNumbers(core, chat.id, Math.min(...sequences), Math.max(...sequences)),
      ids,
    );
    core.db.run('DELETE FROM message_reactions WHERE messageId IN (SELECT value FROM json_each(?))', ids);
    const { changes: unpinnedCount } = core.db.run(
      'DELETE FROM pinned_messages WHERE messageId IN (SELECT value FROM json_each(?))',
      ids,
    );
    bumpInboxRevision(core, chat);
    return [unpinnedCount > 0, userIds];
  });
  // Also if `isSilent`: the last count a device receives must be correct.
  if (changedUserIds.size > 0) {
    for (const member of listConnectedMembers(core, chat.id)) {
      if (changedUserIds.has(member.userId)) core.events.sendUnreadCount(member);
    }
  }
  if (!isSilent) {
    for (const message of messages) {
      notifyViewers(core, chat, message, 'message.deleted', { messageId: message.id, deletedAt });
    }
  }
  if (wasPinned) notifyPinsChanged(core, chat);
  if (chat.kind === 'thread') notifyDiscussionChanged(core, chat);
}

/** Returns the users whose unread count has decreased. */
function decreaseCounts(core: Core, chat: Chat, messages: Deletable[]): Set<string> {
  const countedMessages = messages.filter(
    ({ contentKind }) => contentKind === 'STANDARD' || chat.kind === 'notices',
  );
  core.db.run(
    'UPDATE conversations SET commentCount = max(0, commentCount - ?) WHERE id = ?',
    countedMessages.length,
    chat.id,
  );
  const fromUnreadMessages = `FROM messages WHERE sequence IN (SELECT value FROM json_each(?1))
    AND sequence > max(countedAfter, coalesce(lastReadSequence, 0)) AND senderId IS NOT userId`;
  const changedMembers = core.db.all<Pick<Member, 'userId'>>(
    `UPDATE conversation_members SET unreadCount = max(0, unreadCount - (SELECT count(*) ${fromUnreadMessages}))
      WHERE conversationId = ?2 AND unreadCount > 0 AND EXISTS (SELECT 1 ${fromUnreadMessages}) RETURNING userId`,
    JSON.stringify(countedMessages.map(({ sequence }) => sequence)),
    chat.id,
  );
  return new Set(changedMembers.map(({ userId }) => userId));
}

/** Returns pins, newest first, as seen by a user for whom messages up to `visibleAfter` do not exist. */
export function listPins(core: Core, conversationId: string, visibleAfter: number) {
  return core.db.all<{ messageId: string; pinnedAt: string; pinnedBy: string }>(
    `SELECT messageId, pinnedAt, pinnedBy FROM pinned_messages JOIN messages ON id = messageId
      WHERE pinned_messages.conversationId = ? AND sequence > ? ORDER BY number DESC`,
    conversationId,
    visibleAfter,
  );
}

export function notifyPinsChanged(core: Core, chat: Chat) {
  const byVisibleAfter = Map.groupBy(listConnectedMembers(core, chat.id), ({ visibleAfter }) => visibleAfter);
  for (const [visibleAfter, members] of byVisibleAfter) {
    core.events.sendToAccounts(
      members.map(({ userId }) => userId),
      'conversation.pin_changed',
      { conversationId: chat.id, pinnedMessages: listPins(core, chat.id, visibleAfter) },
    );
  }
}

/** Hides everything up to the newest message from everyone. The history is then deleted in batches. */
export function purgeHistory(core: Core, conversationId: string) {
  core.db.run('UPDATE conversations SET purgeUpTo = lastSequence WHERE id = ?', conversationId);
}
