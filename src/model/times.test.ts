import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordServerTime } from '@/core/clock';
import {
  formatBirthday,
  formatBirthdayFromParts,
  formatConversationListTime,
  formatCopyTimestamp,
  formatDateSeparator,
  formatDateTime,
  formatPresenceCompact,
  formatPresenceText,
  formatReadTime,
} from './times';

const NOW = new Date(2025, 4, 20, 12, 0);
beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
const ago = (milliseconds: number) => new Date(NOW.getTime() - milliseconds).toISOString();

test.each([
  ['в сети', { isOnline: true, lastSeenAt: null }],
  ['был(а) в сети сейчас', { isOnline: false, lastSeenAt: ago(30_000) }],
  ['был(а) в сети 5 мин назад', { isOnline: false, lastSeenAt: ago(5 * MINUTE_MS) }],
  ['был(а) в сети 1 ч назад', { isOnline: false, lastSeenAt: ago(90 * MINUTE_MS) }],
  ['был(а) в сети вчера', { isOnline: false, lastSeenAt: ago(25 * HOUR_MS) }],
  ['был(а) в сети 3 дн назад', { isOnline: false, lastSeenAt: ago(3 * DAY_MS) }],
  ['был(а) в сети 10.05', { isOnline: false, lastSeenAt: ago(10 * DAY_MS) }],
  ['был(а) недавно', { isOnline: false, lastSeenAt: null, lastSeenApprox: 'recently' }],
  ['был(а) давно', { isOnline: false, lastSeenAt: null, lastSeenApprox: 'long_ago' }],
  ['не в сети', { isOnline: false, lastSeenAt: null }],
])('presence is displayed as "%s"', (text, presence) => {
  expect(formatPresenceText(presence)).toBe(text);
  expect(formatPresenceText(presence, true)).toBe(text[0]!.toUpperCase() + text.slice(1));
});

test('presence is abbreviated in a contact row', () => {
  expect(formatPresenceCompact(ago(25 * HOUR_MS))).toEqual({ icon: true, text: '1д' });
  expect(formatPresenceCompact(ago(49 * HOUR_MS))).toEqual({ icon: false, text: '18.05' });
  expect(formatPresenceCompact(ago(365 * DAY_MS))).toEqual({ icon: false, text: '20.05.24' });
});

test('dates are formatted for lists, separators and copied messages', () => {
  const lastYear = new Date(2024, 0, 2, 3, 4).toISOString();
  expect(formatConversationListTime(ago(HOUR_MS))).toBe('11:00');
  expect(formatConversationListTime(ago(DAY_MS))).toBe('19.05');
  expect(formatConversationListTime(lastYear)).toBe('02.01.24');
  expect(formatDateSeparator(ago(0))).toBe('20 мая');
  expect(formatDateSeparator(lastYear)).toBe('2 января 2024 г.');
  expect(formatDateTime(lastYear)).toBe('02.01.2024, 03:04');
  expect(formatCopyTimestamp(lastYear)).toBe('[02.01, 03:04]');
  expect([ago(HOUR_MS), ago(DAY_MS)].map(formatReadTime)).toEqual(['в 11:00', '19 мая в 12:00']);
});

test('a device with a wrong clock shows the right day and the right age', () => {
  recordServerTime(Date.parse(ago(DAY_MS)));
  expect([ago(DAY_MS), ago(0)].map(formatReadTime)).toEqual(['в 12:00', '20 мая в 12:00']);
  expect(formatBirthday('2004-05-20')).toBe('20 мая 2004 (20 лет)');
  recordServerTime(Date.now());
});

test.each([
  ['2004-05-20', '20 мая 2004 (21 год)'],
  ['2004-05-21', '21 мая 2004 (20 лет)'],
  ['2003-01-01', '1 января 2003 (22 года)'],
  ['2013-01-01', '1 января 2013 (12 лет)'],
  ['2013-02-31', '2013-02-31'],
  ['soon', 'soon'],
])('the birthday %s is formatted, unless it is invalid', (date, text) => {
  expect(formatBirthday(date)).toBe(text);
});

test('a birthday without a year has no age', () => {
  expect(formatBirthdayFromParts(3, 0)).toBe('3 января');
  expect(formatBirthdayFromParts(1, 0, 2003)).toBe('1 января 2003 (22 года)');
});
