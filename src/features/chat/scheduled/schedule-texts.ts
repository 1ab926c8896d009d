/** Formats the times and intervals of scheduled messages, in the device's time zone. */
import { serverNow } from '@/core/clock';
import { pluralWord } from '@/model/plural';
import { formatClockTime, MONTHS } from '@/model/times';
import type { ScheduleRepeat } from '@/model/types/scheduled';

const WEEKDAYS = ['вс', 'пн', 'вт', 'ср', 'чт', 'пт', 'сб'];
const UNITS = {
  DAY: ['день', 'дня', 'дней'],
  WEEK: ['неделю', 'недели', 'недель'],
  MONTH: ['месяц', 'месяца', 'месяцев'],
} as const;
const DAY_MS = 24 * 60 * 60_000;

export function startOfDay(moment: Date): Date {
  const day = new Date(moment);
  day.setHours(0, 0, 0, 0);
  return day;
}

/** Returns the number of calendar days between two times. A day has 23 or 25 hours when the clocks change. */
export const daysBetween = (first: Date, second: Date): number =>
  Math.round((startOfDay(second).getTime() - startOfDay(first).getTime()) / DAY_MS);

export const formatTime = (moment: Date): string => formatClockTime(moment.toISOString());

const getMonthName = (day: Date) => MONTHS[day.getMonth()]!;
const formatDate = (day: Date) => `${day.getDate()} ${getMonthName(day)}`;

function formatRelativeDay(moment: Date, now: Date): string {
  return ['сегодня', 'завтра'][daysBetween(now, moment)] ?? formatDate(moment);
}

export function formatDayLabel(day: Date, now = new Date(serverNow())): string {
  const relativeDay = ['Сегодня', 'Завтра'][daysBetween(now, day)];
  return relativeDay ?? `${WEEKDAYS[day.getDay()]}, ${day.getDate()} ${getMonthName(day).slice(0, 4)}.`;
}

export const formatScheduleSeparator = (moment: Date | string, now = new Date(serverNow())): string =>
  `Отправка ${formatRelativeDay(new Date(moment), now)}`;

export const formatScheduleAction = (moment: Date, now = new Date(serverNow())): string =>
  `Отправить ${formatRelativeDay(moment, now)} в ${formatTime(moment)}`;

export const formatScheduleConfirmation = (moment: Date, now = new Date(serverNow())): string =>
  `Сообщение будет отправлено ${formatRelativeDay(moment, now)} в ${formatTime(moment)}`;

export function formatRepeat(every: number, unit: ScheduleRepeat['unit']): string {
  const [one, few, many] = UNITS[unit] ?? UNITS.MONTH;
  if (every === 1) return `${unit === 'WEEK' ? 'Каждую' : 'Каждый'} ${one}`;
  return `Каждые ${every} ${pluralWord(every, one, few, many)}`;
}

export function formatRepeatLeft(sent: number, total: number): string {
  const left = Math.max(0, total - sent);
  return `осталось ${left} ${pluralWord(left, 'отправка', 'отправки', 'отправок')}`;
}
