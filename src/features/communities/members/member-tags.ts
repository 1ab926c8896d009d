import type { ConversationMember } from '@/model/types/chats';
import type { ResolvedMemberTag } from '@/model/types/groups';
import type { ThemePalette } from '@/ui/theme/palettes';

/** Maximum length of a tag in characters. */
export const MEMBER_TAG_MAX = 16;

export interface MemberTag {
  text: string;
  /** Key of a palette colour. */
  color: 'tagOwner' | 'tagAdmin' | 'tagMember';
}

type TaggedMember = Pick<ConversationMember, 'role' | 'tag'>;

/** Returns the tag beside a member's name; owners and admins always have one. */
export function resolveMemberTag({ role, tag }: TaggedMember): MemberTag | null {
  if (role === 'OWNER') return { text: tag || 'Владелец', color: 'tagOwner' };
  if (role === 'ADMIN') return { text: tag || 'Админ', color: 'tagAdmin' };
  return tag ? { text: tag, color: 'tagMember' } : null;
}

/** In a group of a space, the group's own tag overrides the space tag, even if it is empty. */
export const resolveEffectiveMemberTag = ({ role, tag }: TaggedMember, spaceTag?: string | null) =>
  resolveMemberTag({ role, tag: tag ?? spaceTag });

export const withTagColor = ({ text, color }: MemberTag, colors: ThemePalette): ResolvedMemberTag => ({
  text,
  color: colors[color],
});
