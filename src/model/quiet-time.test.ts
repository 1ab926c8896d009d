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
  ['a Friday evening', true, NIGHT, '2026-12-18T23:30Z'],
  ['the night after Friday', true, NIGHT, '2026-12-19T03:00Z'],
  ['a Saturday evening', false, NIGHT, '2026-12-19T23:30Z'],
  ['the night before Monday', false, NIGHT, '2026-12-21T03:00Z'],
  ['the last minute', true, NIGHT, '2026-12-22T06:59Z'],
  ['the end', false, NIGHT, '2026-12-22T07:00Z'],
  ['the start of a day window', true, DAY, '2026-12-22T09:00Z'],
  ['the end of a day window', false, DAY, '2026-12-22T18:00Z'],
  ['equal start and end, which means the whole day', true, schedule(600, 600), '2026-12-22T03:00Z'],
  ['another time zone', true, schedule(540, 600, WORKDAYS, 'Asia/Vladivostok'), '2026-12-21T23:30Z'],
  // Without an offset, a time is in the device's time zone.
  ['an unknown time zone', true, schedule(540, 600, WORKDAYS, 'Moon/Base'), '2026-12-22T09:30'],
  ['no time zone', true, schedule(540, 600, WORKDAYS, null), '2026-12-22T09:30'],
  ['no days', false, schedule(0, 600, 0), '2026-12-22T03:00Z'],
  ['no end', false, { ...NIGHT, dndToMinutes: null }, '2026-12-22T23:30Z'],
])('given %s, quiet hours are active: %s', (_name, isQuiet, hours, moment) => {
  expect(isQuietNow(hours, new Date(moment))).toBe(isQuiet);
});

test.each([
  ['a permanent mute', true, { muted: true, mutedUntil: null }],
  ['a mute that has ended', false, { muted: true, mutedUntil: '2026-12-22T22:00:00Z' }],
  ['quiet hours after a mute has ended', true, { ...NIGHT, muted: true, mutedUntil: '2026-12-22T22:00:00Z' }],
  ['quiet hours', true, { ...NIGHT, muted: false }],
  ['quiet hours that are not active', false, { ...DAY, muted: false }],
])('a chat is silenced by %s: %s', (_name, silenced, rules) => {
  expect(isSilenced(rules, Date.parse('2026-12-22T23:00:00Z'))).toBe(silenced);
});
