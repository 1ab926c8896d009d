import { getAvatarColor, getDisplayName, resolveAvatarUri } from '@/model/people';
import { spaceIdOf } from '@/model/spaces';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import type { FeedAudience } from '@/model/types/messages';
import type { UserSummary } from '@/model/types/people';
import { LEGACY_SPACE_ID, type Space } from '@/model/types/spaces';
import type { AvatarProps } from '@/ui/avatar';

/** Author or source of an entry, and its audience or kind. */
export interface CardByline
  extends Pick<AvatarProps, 'name' | 'uri' | 'groupBadge' | 'channelBadge' | 'botBadge'> {
  /** Background of the avatar; null for the colour of notices. */
  color: string | null;
  label: string;
}

export interface BylineContext {
  source: FeedSource | undefined;
  author: UserSummary | undefined;
  /** Decrypted title of a group or channel. */
  title: string | null | undefined;
  space: Space | undefined;
  spaceNames: Readonly<Record<string, string>>;
}

export const getSpaceName = (spaceNames: Readonly<Record<string, string>>, id: string | undefined) =>
  (id && spaceNames[id]) || 'Пространство';

export function getAudienceLabel(
  { toContacts, spaceIds }: FeedAudience,
  spaceNames: Readonly<Record<string, string>>,
): string {
  const [firstSpaceId] = spaceIds;
  if (!firstSpaceId) return 'Для контактов';
  return toContacts ? 'Для контактов и пространств' : `Для «${getSpaceName(spaceNames, firstSpaceId)}»`;
}

export function getCardByline(
  item: FeedItem,
  { source, author, title, space, spaceNames }: BylineContext,
): CardByline {
  const { kind, senderId, conversationId } = item;
  const person = {
    name: (author && getDisplayName(author)) || 'Участник',
    uri: author ? resolveAvatarUri(author, author.avatarUrl) : null,
    color: getAvatarColor(senderId ?? conversationId),
  };
  switch (kind) {
    case 'contacts': {
      const audience = { toContacts: item.feedToContacts, spaceIds: item.feedSpaceIds };
      return { ...person, label: getAudienceLabel(audience, spaceNames) };
    }
    case 'group':
      return { ...person, groupBadge: true, label: title || 'Группа' };
    case 'bot':
      return { ...person, botBadge: true, label: 'Бот' };
    case 'channel':
      return {
        name: title || 'Канал',
        uri: source?.avatarRef ?? null,
        color: getAvatarColor(conversationId),
        channelBadge: true,
        label: 'Канал',
      };
    case 'system': {
      const spaceId = spaceIdOf(source);
      const isGlobal = spaceId === LEGACY_SPACE_ID || space?.isLegacy;
      return {
        name: isGlobal ? 'Уведомления' : `Уведомления · ${getSpaceName(spaceNames, spaceId)}`,
        uri: space?.avatarRef ?? null,
        color: null,
        label: 'Уведомление',
      };
    }
  }
}
