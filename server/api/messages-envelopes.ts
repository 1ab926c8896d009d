/** The single format of messages in pages, changes, the inbox and events. */
import type {
  ContentKind,
  CryptoFormat,
  MessageEnvelope,
  MessageReaction,
} from '../../src/model/types/messages';
import type { Core } from '../core/core.ts';
import type { SqlValue } from '../core/database.ts';
import type { ChatAccess } from './chat-access.ts';

export interface StoredMessage {
  sequence: number;
  id: string;
  conversationId: string;
  prevSequence: number | null;
  senderId: string | null;
  senderDeviceId: string | null;
  clientMessageId: string;
  contentKind: ContentKind;
  cryptoFormat: CryptoFormat;
  keyVersion: number | null;
  messageHeader: string | null;
  ciphertext: string | null;
  systemNoticePayload: string | null;
  replyToMessageId: string | null;
  forwardedFromSenderId: string | null;
  threadId: string | null;
  viaBotUserId: string | null;
  viaBotKind: string | null;
  groupStateVersionSnapshot: number | null;
  createdAt: string;
  editedAt: string | null;
  deletedAt: string | null;
  expiresAt: string | null;
  feedAt: string | null;
  feedToContacts: 0 | 1 | null;
  feedSpaceIds: string | null;
  discussionConversationId: string | null;
  changeNumber: number | null;
}

/** Estimates the size of a message without reading its text. */
const ESTIMATED_BYTES = `1000 + coalesce(octet_length(ciphertext), 0) + coalesce(octet_length(messageHeader), 0)
  + coalesce(octet_length(systemNoticePayload), 0)
  + (SELECT count(*) * 200 FROM message_reactions WHERE messageId = messages.id)`;

/** Returns the sequences of the messages that match the condition, in its order. */
export function listSequences(core: Core, condition: string, ...values: SqlValue[]) {
  return core.db
    .all<{ sequence: number }>(`SELECT sequence FROM messages WHERE ${condition}`, ...values)
    .map(({ sequence }) => sequence);
}

/** Returns the first of the messages that fit into `maxBytes` together, but at least `minCount` of them. */
export function limitToSize(
  core: Core,
  sequences: number[],
  maxBytes = core.switches.pageBytes,
  minCount = 1,
) {
  const cumulativeBytes = core.db
    .all<{ bytes: number }>(
      `SELECT sum(${ESTIMATED_BYTES}) OVER (ORDER BY key) AS bytes
         FROM json_each(?) JOIN messages ON sequence = value ORDER BY key`,
      JSON.stringify(sequences),
    )
    .map(({ bytes }) => bytes);
  const count = Math.max(minCount, cumulativeBytes.filter((bytes) => bytes <= maxBytes).length);
  return { sequences: sequences.slice(0, count), bytes: cumulativeBytes.slice(0, count).at(-1) ?? 0 };
}

export function loadMessagesBySequence(core: Core, sequences: number[]) {
  return core.db.all<StoredMessage>(
    'SELECT messages.* FROM json_each(?) JOIN messages ON sequence = value ORDER BY key',
    JSON.stringify(sequences),
  );
}

/** Describes messages of a single chat as the user of `chatAccess` sees them. */
export function describeMessages(
  core: Core,
  chatAccess: Pick<ChatAccess, 'chat' | 'userId' | 'visibleAfter'>,
  messages: StoredMessage[],
): MessageEnvelope[] {
  const reactions = readReactions(core, messages);
  return messages.map((message) => {
    const { changeNumber: _changeNumber, feedToContacts, feedSpaceIds, ...fields } = message;
    const hasPrevious = message.prevSequence !== null && message.prevSequence > chatAccess.visibleAfter;
    return {
      ...fields,
      sequence: String(message.sequence),
      prevSequence: hasPrevious ? String(message.prevSequence) : null,
      messageHeader: message.messageHeader && JSON.parse(message.messageHeader),
      systemNoticePayload: message.systemNoticePayload && JSON.parse(message.systemNoticePayload),
      attachmentCipherRefs: null,
      deliveryState: 'SENT',
      ...describeDiscussion(core, message, chatAccess.userId),
      reactions: reactions.get(message.id) ?? [],
      ...(feedSpaceIds
        ? { feedToContacts: feedToContacts === 1, feedSpaceIds: JSON.parse(feedSpaceIds) }
        : {}),
      ...(chatAccess.chat.kind === 'channel' ? { viewCount: countViews(core, message) } : {}),
    };
  });
}

export function describeMessage(
  core: Core,
  chatAccess: Pick<ChatAccess, 'chat' | 'userId' | 'visibleAfter'>,
  message: StoredMessage,
) {
  return describeMessages(core, chatAccess, [message])[0]!;
}

function readReactions(core: Core, messages: StoredMessage[]) {
  const rows = core.db.all<MessageReaction & { messageId: string }>(
    `SELECT messageId, userId, emoji, attachmentId FROM message_reactions
      WHERE messageId IN (SELECT value FROM json_each(?)) ORDER BY number`,
    JSON.stringify(messages.map(({ id }) => id)),
  );
  const byMessage = new Map<string, MessageReaction[]>();
  for (const { messageId, userId, emoji, attachmentId } of rows) {
    const list = byMessage.get(messageId) ?? [];
    list.push({ userId, emoji, attachmentId: attachmentId || null });
    byMessage.set(messageId, list);
  }
  return byMessage;
}

/** For a user who has not opened the comments yet, all of them are unread. */
function describeDiscussion(core: Core, { discussionConversationId }: StoredMessage, userId: string) {
  const thread =
    discussionConversationId &&
    core.db.one<{ commentCount: number; unreadCount: number | null }>(
      `SELECT commentCount, unreadCount FROM conversations
         LEFT JOIN conversation_members ON conversationId = id AND userId = ? WHERE id = ?`,
      userId,
      discussionConversationId,
    );
  return {
    discussionCommentCount: thread ? thread.commentCount : null,
    discussionUnreadCount: thread ? (thread.unreadCount ?? thread.commentCount) : null,
  };
}

function countViews(core: Core, message: StoredMessage) {
  return core.db.one<{ count: number }>(
    'SELECT count(*) AS count FROM conversation_members WHERE conversationId = ? AND lastReadSequence >= ?',
    message.conversationId,
    message.sequence,
  )!.count;
}
