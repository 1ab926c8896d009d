import { pluralWord } from '@/messaging/auto-delete-labels';
import type { ConversationDetail, MessageRow } from '@/messaging/types';

/** How many belong to a group or follow a channel. */
export function memberLine({ isChannel, members, memberCount }: ConversationDetail): string {
  const count = members?.length ?? memberCount ?? 0;
  if (isChannel) {
    return `${count.toLocaleString('ru-RU')} ${pluralWord(count, 'подписчик', 'подписчика', 'подписчиков')}`;
  }
  return `${count} ${pluralWord(count, 'участник', 'участника', 'участников')}`;
}

export function commentsTitle(rows: MessageRow[]): string {
  const count = rows.filter((row) => !row.isDeleted && !row.systemNoticeType).length;
  if (count === 0) return 'Комментарии';
  return `${count} ${pluralWord(count, 'комментарий', 'комментария', 'комментариев')}`;
}
