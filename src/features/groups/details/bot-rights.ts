import type { ConversationMember } from '@/model/types/chats';

export interface BotAdminRight {
  key: string;
  label: string;
}

const GROUP_RIGHTS: BotAdminRight[] = [
  { key: 'change_info', label: 'Изменение информации о группе' },
  { key: 'restrict_members', label: 'Удаление участников' },
  { key: 'invite_users', label: 'Приглашение участников' },
  { key: 'pin_messages', label: 'Закрепление сообщений' },
  { key: 'promote_members', label: 'Назначение администраторов' },
  { key: 'manage_topics', label: 'Управление темами' },
];
const CHANNEL_RIGHTS: BotAdminRight[] = [
  { key: 'change_info', label: 'Изменение информации о канале' },
  { key: 'post_messages', label: 'Публикация сообщений' },
  { key: 'delete_messages', label: 'Удаление чужих публикаций' },
  { key: 'pin_messages', label: 'Закрепление публикаций' },
  { key: 'restrict_members', label: 'Удаление подписчиков' },
  { key: 'promote_members', label: 'Назначение администраторов' },
  { key: 'invite_users', label: 'Приглашение подписчиков' },
];

export const listBotRights = (isChannel: boolean): BotAdminRight[] =>
  isChannel ? CHANNEL_RIGHTS : GROUP_RIGHTS;

/** Returns the rights of an admin bot, or else those the bot requests. A missing list means all rights. */
export function initialBotRights(
  { role, botAdminRights, botRequestedAdminRights }: ConversationMember,
  isChannel: boolean,
): string[] {
  const all = listBotRights(isChannel).map(({ key }) => key);
  if (role === 'ADMIN') return botAdminRights ?? all;
  const requested = botRequestedAdminRights?.[isChannel ? 'channel' : 'group'];
  return requested?.length ? requested : all;
}
