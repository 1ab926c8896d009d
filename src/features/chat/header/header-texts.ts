import { formatMemberCount, formatSubscriberCount } from '@/model/count-texts';
import { pluralWord } from '@/model/plural';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';

/** How many belong to a group or follow a channel. */
export function memberLine({ isChannel, members, memberCount }: ConversationDetail): string {
  // Who only reads a channel is told its leaders.
  if (isChannel) return formatSubscriberCount(memberCount ?? members?.length ?? 0);
  return formatMemberCount(members?.length ?? memberCount ?? 0);
}

/** What a bot is, and for how many. */
export function botLine(userCount: number | undefined): string {
  return userCount === undefined ? 'бот' : `бот · ${formatBotUsers(userCount)}`;
}

export const formatBotUsers = (count: number) =>
  `${count} ${pluralWord(count, 'пользователь', 'пользователя', 'пользователей')}`;

const written = (rows: MessageRow[]) => rows.filter((row) => !row.isDeleted && !row.systemNoticeType).length;

export function messageLine(rows: MessageRow[]): string {
  const count = written(rows);
  return `${count} ${pluralWord(count, 'сообщение', 'сообщения', 'сообщений')}`;
}

export function commentsTitle(rows: MessageRow[]): string {
  const count = written(rows);
  if (count === 0) return 'Комментарии';
  return `${count} ${pluralWord(count, 'комментарий', 'комментария', 'комментариев')}`;
}
