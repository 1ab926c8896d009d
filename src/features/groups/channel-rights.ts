import type { MemberRole } from '@/model/types/chats';

/** Readers of a channel only read. */
export function canPostInChannel(role: MemberRole | null | undefined): boolean {
  return role === 'OWNER' || role === 'ADMIN';
}
