import { serverNow } from '@/core/clock';
import { isQuietNow, isScheduleEnabled } from '@/model/quiet-time';
import type { NotificationSchedule } from '@/model/types/chats';

/** Bit masks of days, starting with Monday. */
export const WEEKDAYS_ALL = 0b1111111;
export const WEEKDAYS_WORK = 0b0011111;
export const WEEKDAYS_WEEKEND = 0b1100000;
export const WEEKDAY_LABELS = ['Пн', 'Вт', 'Ср', 'Чт', 'Пт', 'Сб', 'Вс'];

export const EMPTY_NOTIFICATION_SCHEDULE: NotificationSchedule = {
  dndDays: null,
  dndFromMinutes: null,
  dndToMinutes: null,
  dndTimezone: null,
};

type AnySchedule = Partial<NotificationSchedule> | null | undefined;

export const isScheduleActiveNow = (schedule: AnySchedule, now = new Date(serverNow())): boolean =>
  isQuietNow(schedule, now);

export function formatMinutesOfDay(minutes: number): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;
}

export function formatScheduleSummary(schedule: AnySchedule): string | null {
  if (!isScheduleEnabled(schedule)) return null;
  const { dndDays, dndFromMinutes, dndToMinutes } = schedule;
  return `${formatDays(dndDays)} ${formatMinutesOfDay(dndFromMinutes)}–${formatMinutesOfDay(dndToMinutes)}`;
}

function formatDays(days: number): string {
  if (days === WEEKDAYS_ALL) return 'Ежедневно';
  if (days === WEEKDAYS_WORK) return 'Пн–Пт';
  if (days === WEEKDAYS_WEEKEND) return 'Сб–Вс';
  return WEEKDAY_LABELS.filter((_, day) => days & (1 << day)).join(', ');
}
