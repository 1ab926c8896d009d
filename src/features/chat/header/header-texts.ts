import { formatMemberCount, formatSubscriberCount } from '@/model/count-texts';
import { pluralWord } from '@/model/plural';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';

/** Returns the number of members of a group, or of subscribers to a channel. */
export function formatMemberSubtitle({ isChannel, members, memberCount }: ConversationDetail): string {
  // For subscribers, `members` contains only the admins.
  if (isChannel) return formatSubscriberCount(memberCount ?? members?.length ?? 0);
  return formatMemberCount(members?.length ?? memberCount ?? 0);
}

export function formatBotSubtitle(userCount: number | undefined): string {
  return userCount === undefined ? 'бот' : `бот · ${formatBotUsers(userCount)}`;
}

export const formatBotUsers = (count: number) =>
  `${count} ${pluralWord(count, 'пользователь', 'пользователя', 'пользователей')}`;

const countMessages = (rows: MessageRow[]) =>
  rows.filter((row) => !row.isDeleted && !row.systemNoticeType).length;

export function formatMessageCount(rows: MessageRow[]): string {
  const count = countMessages(rows);
  return `${count} ${pluralWord(count, 'сообщение', 'сообщения', 'сообщений')}`;
}

export function formatCommentsTitle(rows: MessageRow[]): string {
  const count = countMessages(rows);
  if (count === 0) return 'Комментарии';
  return `${count} ${pluralWord(count, 'комментарий', 'комментария', 'комментариев')}`;
}
