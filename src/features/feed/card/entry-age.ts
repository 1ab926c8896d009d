import { pluralWord } from '@/model/plural';
import { MONTHS } from '@/model/times';

/** Formats how long ago something was posted; after a week, the date. */
export function formatEntryAge(createdAt: string, now: number): string {
  const date = new Date(createdAt);
  const seconds = Math.round((now - date.getTime()) / 1000);
  const minutes = Math.floor(seconds / 60);
  if (minutes < 1) return 'только что';
  if (minutes < 60) return `${minutes} ${pluralWord(minutes, 'минуту', 'минуты', 'минут')} назад`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours} ${pluralWord(hours, 'час', 'часа', 'часов')} назад`;
  const days = Math.floor(hours / 24);
  if (days < 7) return `${days} ${pluralWord(days, 'день', 'дня', 'дней')} назад`;
  return `${date.getDate()} ${MONTHS[date.getMonth()]}`;
}
