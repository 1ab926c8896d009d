/**
 * What one person may do in one chat, or at one message.
 *
 *   const seat = enterChat(core, conversationId, account.id);   // 404 for whoever may not read there
 *   checkLeads(seat, 'pin_messages');                           // 403 but for OWNER and ADMIN
 */
import type { MemberRole } from '../../src/model/types/chats';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { type Chat, findChat, findMember, type Member } from './chats.ts';
import { type Post, showsPost } from './feed-audience.ts';

export interface Seat {
  chat: Chat;
  userId: string;
  /** null for managers of the space who look at a group they are not in. */
  role: MemberRole | null;
  /** Absent for them, for readers of a post, and in a comments thread until the person takes part. */
  member: Member | undefined;
  isBanned: boolean;
  /** Messages up to here do not exist for the person. */
  visibleAfter: number;
}

/** undefined for whoever may not read in the chat. Comments are open to everybody who can see their post. */
export function findSeat(core: Core, conversationId: string, userId: string): Seat | undefined {
  const chat = findChat(core, conversationId);
  if (!chat) return undefined;
  const member = findMember(core, conversationId, userId);
  if (chat.kind === 'thread') {
    const post = core.db.one<Post>('SELECT * FROM messages WHERE id = ?', chat.parentMessageId);
    const parent = post && findSeatAt(core, post, userId);
    return parent && { ...parent, chat, member, visibleAfter: member?.visibleAfter ?? 0 };
  }
  if (!member || member.leftAt) return undefined;
  const { role, visibleAfter } = member;
  return { chat, userId, role, member, isBanned: member.isBanned === 1, visibleAfter };
}

/** For a single message. Who reads a post of somebody's feed is no member there and sees nothing beside it. */
export function findSeatAt(core: Core, message: Post, userId: string): Seat | undefined {
  const seat = findSeat(core, message.conversationId, userId);
  if (seat) return message.sequence > seat.visibleAfter ? seat : undefined;
  const chat = findChat(core, message.conversationId);
  if (!chat || !showsPost(core, message, userId)) return undefined;
  const visibleAfter = message.sequence - 1;
  return { chat, userId, role: 'MEMBER', member: undefined, isBanned: false, visibleAfter };
}

export function enterChat(core: Core, conversationId: string, userId: string): Seat {
  const seat = findSeat(core, conversationId, userId);
  if (!seat) throw fail(404, 'no such chat');
  return seat;
}

/** OWNER, ADMIN; a bot among them also needs the named right. */
export function leads({ role, member }: Pick<Seat, 'role' | 'member'>, right?: string) {
  if (role !== 'OWNER' && role !== 'ADMIN') return false;
  if (!right || !member?.botAdminRights) return true;
  return (JSON.parse(member.botAdminRights) as string[]).includes(right);
}

export function checkLeads(seat: Seat, right?: string) {
  if (!leads(seat, right)) throw fail(403, 'only for the owner and administrators');
}
