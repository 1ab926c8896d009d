import { pluralWord } from './plural';

export function formatSubscriberCount(count: number): string {
  return `${count.toLocaleString('ru-RU')} ${pluralWord(count, 'подписчик', 'подписчика', 'подписчиков')}`;
}

export function formatMemberCount(count: number): string {
  return `${count} ${pluralWord(count, 'участник', 'участника', 'участников')}`;
}
