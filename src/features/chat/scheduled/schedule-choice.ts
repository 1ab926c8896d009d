/** What the schedule sheet offers and accepts. */
import type { ScheduleRepeat } from '@/model/types/scheduled';
import { daysBetween, startOfDay } from './schedule-texts';

export const SELECTABLE_DAYS = 365;
const MINUTE_MS = 60_000;
const MAX_INTERVAL = 365;
const MAX_COUNT = 1000;

/** A fixed time, or a delay in ms from confirmation, because the sheet may stay open for a long time. */
export type ScheduleTime = Date | number;

export interface ScheduleChoice {
  time: ScheduleTime;
  isRepeating: boolean;
  /** As typed, like `count`. */
  every: string;
  unit: ScheduleRepeat['unit'];
  /** Empty for no limit. */
  count: string;
}

export const resolveScheduleTime = (time: ScheduleTime, now: Date): Date =>
  typeof time === 'number' ? new Date(now.getTime() + time) : time;

const isAtLeastOneMinuteAhead = (moment: Date, now: Date) => moment.getTime() - now.getTime() >= MINUTE_MS;

export function addDays(day: Date, days: number, hour = 0, minute = 0): Date {
  const moment = startOfDay(day);
  moment.setDate(moment.getDate() + days);
  moment.setHours(hour, minute);
  return moment;
}

export const DEFAULT_SCHEDULE_TIME: ScheduleTime = 10 * MINUTE_MS;

export function getPresets(now: Date): { label: string; time: ScheduleTime }[] {
  return [
    { label: 'Через 30 минут', time: 30 * MINUTE_MS },
    { label: 'Через 1 час', time: 60 * MINUTE_MS },
    { label: 'Сегодня в 20:00', time: addDays(now, 0, 20) },
    { label: 'Завтра в 9:00', time: addDays(now, 1, 9) },
  ].filter(({ time }) => resolveScheduleTime(time, now).getTime() - now.getTime() > MINUTE_MS);
}

function parseNumber(text: string, max: number): number | undefined {
  const digits = text.replace(/\D/g, '').slice(0, 4);
  return digits ? Math.min(Number(digits), max) : undefined;
}

/** Returns undefined if the choice cannot be scheduled. A null `repeat` posts once. */
export function validateSchedule(
  { time, isRepeating, every, unit, count }: ScheduleChoice,
  now: Date,
): { moment: Date; repeat: ScheduleRepeat | null } | undefined {
  const moment = resolveScheduleTime(time, now);
  if (!isAtLeastOneMinuteAhead(moment, now) || daysBetween(now, moment) >= SELECTABLE_DAYS) return undefined;
  if (!isRepeating) return { moment, repeat: null };
  const interval = parseNumber(every, MAX_INTERVAL);
  const total = parseNumber(count, MAX_COUNT);
  if (interval === undefined) return undefined;
  return { moment, repeat: { every: interval, unit, ...(total === undefined ? null : { count: total }) } };
}
