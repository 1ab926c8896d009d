import type { ScheduleRepeat } from '@/model/types/scheduled';
import { daysBetween, startOfDay } from './schedule-texts';

/** What the schedule sheet offers and accepts. */

export const SELECTABLE_DAYS = 365;
const MINUTE_MS = 60_000;
const MOST_INTERVAL = 365;
const MOST_COUNT = 1000;

export interface ScheduleChoice {
  moment: Date;
  isRepeating: boolean;
  /** As typed, like `count`. */
  every: string;
  unit: ScheduleRepeat['unit'];
  /** Empty: without an end. */
  count: string;
}

const isAhead = (moment: Date, openedAt: Date) => moment.getTime() - openedAt.getTime() >= MINUTE_MS;

export function dayAfter(day: Date, days: number, hour = 0, minute = 0): Date {
  const moment = startOfDay(day);
  moment.setDate(moment.getDate() + days);
  moment.setHours(hour, minute);
  return moment;
}

export const firstMoment = (openedAt: Date) => new Date(openedAt.getTime() + 10 * MINUTE_MS);

export function presetsAt(openedAt: Date) {
  const now = openedAt.getTime();
  return [
    { label: 'Через 30 минут', moment: new Date(now + 30 * MINUTE_MS) },
    { label: 'Через 1 час', moment: new Date(now + 60 * MINUTE_MS) },
    { label: 'Сегодня в 20:00', moment: dayAfter(openedAt, 0, 20) },
    { label: 'Завтра в 9:00', moment: dayAfter(openedAt, 1, 9) },
  ].filter(({ moment }) => moment.getTime() - now > MINUTE_MS);
}

function typedNumber(text: string, most: number): number | undefined {
  const digits = text.replace(/\D/g, '').slice(0, 4);
  return digits ? Math.min(Number(digits), most) : undefined;
}

/** Undefined while it cannot be scheduled like this; a repeat of null posts once. */
export function chosenSchedule(
  { moment, isRepeating, every, unit, count }: ScheduleChoice,
  openedAt: Date,
): { moment: Date; repeat: ScheduleRepeat | null } | undefined {
  if (!isAhead(moment, openedAt) || daysBetween(openedAt, moment) >= SELECTABLE_DAYS) return undefined;
  if (!isRepeating) return { moment, repeat: null };
  const interval = typedNumber(every, MOST_INTERVAL);
  const total = typedNumber(count, MOST_COUNT);
  if (interval === undefined) return undefined;
  return { moment, repeat: { every: interval, unit, ...(total === undefined ? null : { count: total }) } };
}
