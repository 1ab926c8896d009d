import { foldForSearch } from '@/model/graphemes';
import type { SpaceBotRight, SpaceMember } from '@/model/types/spaces';

export function memberMatchesQuery({ user }: SpaceMember, alias: string | null | undefined, query: string) {
  const normalizedQuery = foldForSearch(query.trim());
  const texts = [alias, user.displayName, user.username, user.email].filter(Boolean);
  return foldForSearch(texts.join(' ')).includes(normalizedQuery);
}

export const SPACE_BOT_RIGHTS: { key: SpaceBotRight; label: string; hint: string }[] = [
  {
    key: 'manage_members',
    label: 'Участники пространства',
    hint: 'Удалять участников из пространства. Приглашать бот не может — вступление решают люди',
  },
  {
    key: 'manage_groups',
    label: 'Группы пространства',
    hint: 'Управлять любой группой: состав, админы, название, разделы. Бот сам входит в группу администратором',
  },
  {
    key: 'message_members',
    label: 'Писать участникам',
    hint: 'Первым писать людям пространства в личные сообщения',
  },
];

/**
 * Returns the rights of an admin bot. For any other bot, those it requests, or all if its request is missing.
 */
export function initialSpaceBotRights({
  role,
  botRights,
  botRequestedRights,
}: Pick<SpaceMember, 'role' | 'botRights' | 'botRequestedRights'>): SpaceBotRight[] {
  if (role === 'ADMIN') return botRights ?? [];
  return botRequestedRights ?? SPACE_BOT_RIGHTS.map(({ key }) => key);
}
