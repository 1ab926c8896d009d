import { expect, test } from 'vitest';
import { isQuietNow, isSilenced } from './quiet-time';

const WORKDAYS = 0b0011111;
const schedule = (from: number, to: number, days = WORKDAYS, zone: string | null = 'UTC') => ({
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
  ['equal start and end, which means the whole day', schedule(600, 600), '2026-12-22T03:00Z', true],
  ['another time zone', schedule(540, 600, WORKDAYS, 'Asia/Vladivostok'), '2026-12-21T23:30Z', true],
  // Without an offset, a time is in the device's time zone.
  ['an unknown time zone', schedule(540, 600, WORKDAYS, 'Moon/Base'), '2026-12-22T09:30', true],
  ['no time zone', schedule(540, 600, WORKDAYS, null), '2026-12-22T09:30', true],
  ['no days', schedule(0, 600, 0), '2026-12-22T03:00Z', false],
  ['no end', { ...NIGHT, dndToMinutes: null }, '2026-12-22T23:30Z', false],
])('quiet hours are evaluated for %s', (_name, value, moment, expected) => {
  expect(isQuietNow(value, new Date(moment))).toBe(expected);
});

test.each([
  ['muted indefinitely', { muted: true, mutedUntil: null }, true],
  ['the mute has ended', { muted: true, mutedUntil: '2026-12-22T22:00:00Z' }, false],
  ['the mute has ended in quiet hours', { ...NIGHT, muted: true, mutedUntil: '2026-12-22T22:00:00Z' }, true],
  ['quiet hours', { ...NIGHT, muted: false }, true],
  ['neither', { ...DAY, muted: false }, false],
])('a chat is silenced by its mute and quiet hours: %s', (_name, rules, expected) => {
  expect(isSilenced(rules, Date.parse('2026-12-22T23:00:00Z'))).toBe(expected);
});
