/** Read marks: how far users have read. */
import type { Core } from '../core/core.ts';
import type { ChatAccess } from './chat-access.ts';
import { bumpInboxRevision, type Chat, findMember, getPartnerId, type Member } from './chats.ts';
import { subscribeToComments } from './messages-store.ts';

/** Moves the user's read mark, but never back, and never past the newest message. */
export function moveReadMark(
  core: Core,
  { chat, userId }: Pick<ChatAccess, 'chat' | 'userId'>,
  requestedSequence: number,
) {
  if (chat.kind === 'thread') subscribeToComments(core, chat, userId);
  const member = findMember(core, chat.id, userId)!;
  const sequence = Math.min(requestedSequence, chat.lastSequence ?? 0);
  if (sequence <= (member.lastReadSequence ?? 0)) return;
  const readAt = core.clock.iso();
  const isAllRead = sequence === chat.lastSequence || member.unreadCount === 0;
  const unreadCount = isAllRead
    ? 0
    : Math.max(0, member.unreadCount - countNewlyRead(core, chat, member, sequence));
  core.db.transaction(() => {
    core.db.run(
      `UPDATE conversation_members SET lastReadSequence = ?, readAt = ?, unreadCount = ?
        WHERE conversationId = ? AND userId = ?`,
      sequence,
      readAt,
      unreadCount,
      chat.id,
      userId,
    );
    bumpInboxRevision(core, chat, userId);
    const partnerId = chat.kind === 'direct' && getPartnerId(chat, userId);
    if (partnerId) bumpInboxRevision(core, chat, partnerId);
  });
  const conversationId = chat.id;
  core.events.sendToAccount(userId, 'conversation_read_updated', {
    conversationId,
    sequence: String(sequence),
  });
  core.events.sendUnreadCount(findMember(core, conversationId, userId)!);
  core.events.sendToAccounts(listReceiptRecipientIds(core, chat, userId), 'message.ack', {
    conversationId,
    userId,
    sequence: String(sequence),
    state: 'READ',
    readAt,
  });
}

function countNewlyRead(core: Core, chat: Chat, member: Member, sequence: number) {
  return core.db.one<{ count: number }>(
    `SELECT count(*) AS count FROM messages
      WHERE conversationId = ? AND sequence > ? AND sequence <= ? AND deletedAt IS NULL AND senderId IS NOT ?
        AND (contentKind = 'STANDARD' OR ?)`,
    chat.id,
    Math.max(member.lastReadSequence ?? 0, member.countedAfter),
    sequence,
    member.userId,
    chat.kind === 'notices',
  )!.count;
}

/** Returns the other members. In a channel, only its owner and administrators learn who reads it. */
function listReceiptRecipientIds(core: Core, chat: Chat, readerId: string) {
  return core.db
    .all<{ userId: string }>(
      `SELECT userId FROM conversation_members
        WHERE conversationId = ? AND leftAt IS NULL AND userId <> ? AND (NOT ? OR role <> 'MEMBER')`,
      chat.id,
      readerId,
      chat.kind === 'channel',
    )
    .map(({ userId }) => userId);
}
