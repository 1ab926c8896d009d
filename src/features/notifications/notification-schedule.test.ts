import { expect, test } from 'vitest';
import { formatScheduleSummary, isScheduleActiveNow, WEEKDAYS_WORK } from './notification-schedule';

const schedule = (from: number, to: number, days = WEEKDAYS_WORK, zone: string | null = 'UTC') => ({
  dndDays: days,
  dndFromMinutes: from,
  dndToMinutes: to,
  dndTimezone: zone,
});
const NIGHT = schedule(22 * 60, 7 * 60);
const DAY = schedule(9 * 60, 18 * 60);

// 18 December 2026 is a Friday.
test.each([
  ['a Friday evening', NIGHT, '2026-12-18T23:30Z', true],
  ['the night after Friday', NIGHT, '2026-12-19T03:00Z', true],
  ['a Saturday evening', NIGHT, '2026-12-19T23:30Z', false],
  ['the night before Monday', NIGHT, '2026-12-21T03:00Z', false],
  ['the last minute', NIGHT, '2026-12-22T06:59Z', true],
  ['the end', NIGHT, '2026-12-22T07:00Z', false],
  ['the start of a day window', DAY, '2026-12-22T09:00Z', true],
  ['the end of a day window', DAY, '2026-12-22T18:00Z', false],
  ['equal ends, a whole day', schedule(600, 600), '2026-12-22T03:00Z', true],
  [
    'another time zone',
    schedule(9 * 60, 10 * 60, WEEKDAYS_WORK, 'Asia/Vladivostok'),
    '2026-12-21T23:30Z',
    true,
  ],
  ['no days', schedule(0, 600, 0), '2026-12-22T03:00Z', false],
])('%s', (_name, value, moment, expected) => {
  expect(isScheduleActiveNow(value, new Date(moment))).toBe(expected);
});

test('a summary names the days and the hours', () => {
  expect(formatScheduleSummary(NIGHT)).toBe('Пн–Пт 22:00–07:00');
  expect(formatScheduleSummary(schedule(0, 65, 0b101))).toBe('Пн, Ср 00:00–01:05');
});
