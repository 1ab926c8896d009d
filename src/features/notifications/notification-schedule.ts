import type { NotificationSchedule } from '@/model/types/chats';

/** Days are bits, Monday first. */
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

type EnabledSchedule = NotificationSchedule & {
  dndDays: number;
  dndFromMinutes: number;
  dndToMinutes: number;
};

type AnySchedule = Partial<NotificationSchedule> | null | undefined;

export function isScheduleEnabled(schedule: AnySchedule): schedule is EnabledSchedule {
  return Boolean(schedule?.dndDays) && schedule?.dndFromMinutes != null && schedule.dndToMinutes != null;
}

/** What follows midnight belongs to the day on which the quiet hours began. */
export function isScheduleActiveNow(schedule: AnySchedule, now = new Date()): boolean {
  if (!isScheduleEnabled(schedule)) return false;
  const { dndDays, dndFromMinutes: from, dndToMinutes: to } = schedule;
  const { weekday, minutes } = localTime(now, schedule.dndTimezone);
  const isScheduled = (day: number) => (dndDays & (1 << day)) !== 0;
  if (from === to) return isScheduled(weekday);
  if (from < to) return isScheduled(weekday) && minutes >= from && minutes < to;
  return minutes >= from ? isScheduled(weekday) : isScheduled((weekday + 6) % 7) && minutes < to;
}

const ENGLISH_WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

function localTime(moment: Date, timeZone: string | null): { weekday: number; minutes: number } {
  try {
    const parts = new Intl.DateTimeFormat('en-US', {
      timeZone: timeZone || undefined,
      weekday: 'short',
      hour: 'numeric',
      minute: 'numeric',
      hourCycle: 'h23',
    }).formatToParts(moment);
    const part = (type: string) => parts.find((candidate) => candidate.type === type)?.value ?? '';
    const weekday = ENGLISH_WEEKDAYS.indexOf(part('weekday'));
    if (weekday >= 0) return { weekday, minutes: Number(part('hour')) * 60 + Number(part('minute')) };
  } catch {
    // A zone that this device does not know: its own clock is the best there is.
  }
  return { weekday: (moment.getDay() + 6) % 7, minutes: moment.getHours() * 60 + moment.getMinutes() };
}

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
