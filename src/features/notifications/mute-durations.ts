import { serverNow } from '@/core/clock';
import { pluralWord } from '@/model/plural';
import { formatClockTime, isSameCalendarDay } from '@/model/times';

const HOUR = 60;
const DAY = 24 * HOUR;
const countUpTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1);

/** Values in minutes; a month has 30 days here. */
export const MUTE_DURATIONS = [
  { value: 30, label: '30 мин.' },
  ...countUpTo(23).map((n) => ({ value: n * HOUR, label: `${n} ${pluralWord(n, 'час', 'часа', 'часов')}` })),
  ...countUpTo(6).map((n) => ({ value: n * DAY, label: `${n} ${pluralWord(n, 'день', 'дня', 'дней')}` })),
  ...countUpTo(3).map((n) => ({ value: n * 7 * DAY, label: `${n} нед.` })),
  ...countUpTo(11).map((n) => ({
    value: n * 30 * DAY,
    label: `${n} ${pluralWord(n, 'месяц', 'месяца', 'месяцев')}`,
  })),
  { value: 365 * DAY, label: '1 год' },
];

/** The moment at which notifications come back. */
export const muteEnd = (minutes: number): string => new Date(serverNow() + minutes * 60_000).toISOString();

/** Null when nothing is muted any more. */
export function formatMutedUntilLabel(mutedUntil: string | null | undefined): string | null {
  const end = new Date(mutedUntil ?? '');
  const now = new Date(serverNow());
  // An invalid date compares as false, too.
  if (!mutedUntil || !(end > now)) return null;
  if (isSameCalendarDay(mutedUntil, now.toISOString())) return `до ${formatClockTime(mutedUntil)}`;
  return `до ${end.toLocaleDateString('ru-RU', { day: 'numeric', month: 'short' })}`;
}
