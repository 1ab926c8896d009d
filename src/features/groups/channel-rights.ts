import type { MemberRole } from '@/messaging/types';

/** Readers of a channel only read. */
export function canPostInChannel(role: MemberRole | null | undefined): boolean {
  return role === 'OWNER' || role === 'ADMIN';
}
