/**
 * What a user may do in a chat, or with a single message.
 *
 *   const chatAccess = requireChatAccess(core, conversationId, account.id); // throws 404 for users who may not read there
 *   assertOwnerOrAdmin(chatAccess, 'pin_messages'); // throws 403 except for OWNER and ADMIN
 */
import type { MemberRole } from '../../src/model/types/chats';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Chat, findChat, findMember, type Member } from './chats.ts';
import { canSeePost, type Post } from './feed-audience.ts';

export interface ChatAccess {
  chat: Chat;
  userId: string;
  /** null for managers of the space who view a group they are not in. */
  role: MemberRole | null;
  /**
   * Undefined for such managers, for readers of a post, and in a comment thread until the user takes part.
   */
  member: Member | undefined;
  isBanned: boolean;
  /** Messages up to this sequence do not exist for the user. */
  visibleAfter: number;
}

/** Returns undefined if the user may not read there. Comments are open to everyone who sees their post. */
export function findChatAccess(core: Core, conversationId: string, userId: string): ChatAccess | undefined {
  const chat = findChat(core, conversationId);
  if (!chat) return undefined;
  const member = findMember(core, conversationId, userId);
  if (chat.kind === 'thread') {
    const post = core.db.one<Post>('SELECT * FROM messages WHERE id = ?', chat.parentMessageId);
    const parent = post && findMessageAccess(core, post, userId);
    return parent && { ...parent, chat, member, visibleAfter: member?.visibleAfter ?? 0 };
  }
  if (!member || member.leftAt) return undefined;
  const { role, visibleAfter } = member;
  return { chat, userId, role, member, isBanned: member.isBanned === 1, visibleAfter };
}

/** Readers of a feed post are not members of the feed: they have access to this message only. */
export function findMessageAccess(core: Core, message: Post, userId: string): ChatAccess | undefined {
  const chatAccess = findChatAccess(core, message.conversationId, userId);
  if (chatAccess) return message.sequence > chatAccess.visibleAfter ? chatAccess : undefined;
  const chat = findChat(core, message.conversationId);
  if (!chat || !canSeePost(core, message, userId)) return undefined;
  const visibleAfter = message.sequence - 1;
  return { chat, userId, role: 'MEMBER', member: undefined, isBanned: false, visibleAfter };
}

export function requireChatAccess(core: Core, conversationId: string, userId: string): ChatAccess {
  const chatAccess = findChatAccess(core, conversationId, userId);
  if (!chatAccess) throw fail(404, 'no such chat');
  return chatAccess;
}

/** Returns whether the role is OWNER or ADMIN. A bot also needs the given right. */
export function isOwnerOrAdmin({ role, member }: Pick<ChatAccess, 'role' | 'member'>, right?: string) {
  if (role !== 'OWNER' && role !== 'ADMIN') return false;
  if (!right || !member?.botAdminRights) return true;
  return (JSON.parse(member.botAdminRights) as string[]).includes(right);
}

export function assertOwnerOrAdmin(chatAccess: ChatAccess, right?: string) {
  if (!isOwnerOrAdmin(chatAccess, right)) throw fail(403, 'only for the owner and administrators');
}
