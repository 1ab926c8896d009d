import type { MemberRole } from '@/model/types/chats';
import type { LocalConversationRecord } from '@/storage/types';

/** Subscribers of a channel can only read. */
export function canPostInChannel(role: MemberRole | null | undefined): boolean {
  return role === 'OWNER' || role === 'ADMIN';
}

export const canWriteTo = ({ type, isChannel, myRole }: LocalConversationRecord): boolean =>
  type !== 'system' && (!isChannel || canPostInChannel(myRole));
