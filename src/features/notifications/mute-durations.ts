import { serverNow } from '@/core/clock';
import { pluralWord } from '@/model/plural';
import { formatClockTime, isSameCalendarDay } from '@/model/times';

const HOUR_MINUTES = 60;
const DAY_MINUTES = 24 * HOUR_MINUTES;
const countUpTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1);

/** Values in minutes; a month counts as 30 days. */
export const MUTE_DURATIONS = [
  { value: 30, label: '30 мин.' },
  ...countUpTo(23).map((n) => ({
    value: n * HOUR_MINUTES,
    label: `${n} ${pluralWord(n, 'час', 'часа', 'часов')}`,
  })),
  ...countUpTo(6).map((n) => ({
    value: n * DAY_MINUTES,
    label: `${n} ${pluralWord(n, 'день', 'дня', 'дней')}`,
  })),
  ...countUpTo(3).map((n) => ({ value: n * 7 * DAY_MINUTES, label: `${n} нед.` })),
  ...countUpTo(11).map((n) => ({
    value: n * 30 * DAY_MINUTES,
    label: `${n} ${pluralWord(n, 'месяц', 'месяца', 'месяцев')}`,
  })),
  { value: 365 * DAY_MINUTES, label: '1 год' },
];

/** Returns the time at which notifications resume. */
export const getMuteEnd = (minutes: number): string => new Date(serverNow() + minutes * 60_000).toISOString();

/** Returns null if the mute has ended. */
export function formatMutedUntilLabel(mutedUntil: string | null | undefined): string | null {
  const end = new Date(mutedUntil ?? '');
  const now = new Date(serverNow());
  const isMuted = end > now; // false for an invalid date
  if (!mutedUntil || !isMuted) return null;
  if (isSameCalendarDay(mutedUntil, now.toISOString())) return `до ${formatClockTime(mutedUntil)}`;
  return `до ${end.toLocaleDateString('ru-RU', { day: 'numeric', month: 'short' })}`;
}
