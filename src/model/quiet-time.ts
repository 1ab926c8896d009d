import { serverNow } from '@/core/clock';
import type { NotificationSchedule } from './types/chats';

type AnySchedule = Partial<NotificationSchedule> | null | undefined;

type EnabledSchedule = NotificationSchedule & {
  dndDays: number;
  dndFromMinutes: number;
  dndToMinutes: number;
};

export function isScheduleEnabled(schedule: AnySchedule): schedule is EnabledSchedule {
  return Boolean(schedule?.dndDays) && schedule?.dndFromMinutes != null && schedule.dndToMinutes != null;
}

/** Times after midnight belong to the day on which the quiet hours started. */
export function isQuietNow(schedule: AnySchedule, now: Date): boolean {
  if (!isScheduleEnabled(schedule)) return false;
  const { dndDays, dndFromMinutes: from, dndToMinutes: to } = schedule;
  const { weekday, minutes } = localTime(now, schedule.dndTimezone);
  const isScheduled = (day: number) => (dndDays & (1 << day)) !== 0;
  const isWholeDay = from === to;
  if (isWholeDay) return isScheduled(weekday);
  if (from < to) return isScheduled(weekday) && minutes >= from && minutes < to;
  if (minutes >= from) return isScheduled(weekday);
  const previousDay = (weekday + 6) % 7;
  return minutes < to && isScheduled(previousDay);
}

export interface NotificationRules extends Partial<NotificationSchedule> {
  muted: boolean;
  /** ISO-8601; null for a permanent mute. */
  mutedUntil?: string | null;
}

export const isMuteOver = (
  { muted, mutedUntil }: Partial<Pick<NotificationRules, 'muted' | 'mutedUntil'>>,
  now = serverNow(),
) => muted === true && mutedUntil != null && Date.parse(mutedUntil) <= now;

export const isSilenced = (rules: NotificationRules, now = serverNow()): boolean =>
  (rules.muted && !isMuteOver(rules, now)) || isQuietNow(rules, new Date(now));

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
    // The device does not know this time zone; its own clock is the best available.
  }
  return { weekday: (moment.getDay() + 6) % 7, minutes: moment.getHours() * 60 + moment.getMinutes() };
}
