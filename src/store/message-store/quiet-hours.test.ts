import { expect, test } from 'vitest';
import { isSilenced } from './quiet-hours';

const night = { muted: false, dndDays: 0b0000001, dndFromMinutes: 22 * 60, dndToMinutes: 7 * 60 };

// 2026-06-01 is a Monday; Moscow is three hours ahead of UTC.
test.each([
  ['muted without an end', { muted: true, mutedUntil: null }, '2026-06-01T12:00:00Z', true],
  ['the mute has ended', { muted: true, mutedUntil: '2026-06-01T11:00:00Z' }, '2026-06-01T12:00:00Z', false],
  ['Monday night', { ...night, dndTimezone: 'Europe/Moscow' }, '2026-06-01T20:00:00Z', true],
  ['the morning after', { ...night, dndTimezone: 'Europe/Moscow' }, '2026-06-02T03:00:00Z', true],
  ['Monday morning', { ...night, dndTimezone: 'Europe/Moscow' }, '2026-06-01T03:00:00Z', false],
  ['Tuesday night', { ...night, dndTimezone: 'Europe/Moscow' }, '2026-06-02T20:00:00Z', false],
  ['an unknown zone counts as UTC', { ...night, dndTimezone: 'Moon/Base' }, '2026-06-01T21:59:00Z', false],
  ['a whole day', { ...night, dndFromMinutes: 0, dndToMinutes: 0 }, '2026-06-01T12:00:00Z', true],
  ['no minutes, no quiet', { ...night, dndToMinutes: null }, '2026-06-01T23:00:00Z', false],
])('%s', (_, rules, now, expected) => {
  expect(isSilenced(rules, new Date(now))).toBe(expected);
});
