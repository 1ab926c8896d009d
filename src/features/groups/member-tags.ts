import type { ConversationMember } from '@/model/types/chats';

export interface MemberTag {
  text: string;
  /** A colour of the palette. */
  color: 'tagOwner' | 'tagAdmin' | 'tagMember';
}

/** The chip beside a member's name; owners and admins always have one. */
export function resolveEffectiveMemberTag(
  member: Pick<ConversationMember, 'role' | 'tag'>,
  spaceTag?: string | null,
): MemberTag | null {
  const text = member.tag || spaceTag;
  if (member.role === 'OWNER') return { text: text || 'Владелец', color: 'tagOwner' };
  if (member.role === 'ADMIN') return { text: text || 'Админ', color: 'tagAdmin' };
  return text ? { text, color: 'tagMember' } : null;
}
