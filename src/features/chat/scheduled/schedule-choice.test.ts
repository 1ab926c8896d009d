import { expect, test } from 'vitest';
import { addDays, getPresets, type ScheduleChoice, validateSchedule } from './schedule-choice';

const NOW = new Date(2026, 5, 10, 19, 59, 30);
const after = (seconds: number) => new Date(NOW.getTime() + seconds * 1000);
const CHOICE: ScheduleChoice = { time: after(600), isRepeating: false, every: '1', unit: 'DAY', count: '' };

test.each([
  [NOW, ['Через 30 минут', 'Через 1 час', 'Завтра в 9:00']],
  [addDays(NOW, 0, 9), ['Через 30 минут', 'Через 1 час', 'Сегодня в 20:00', 'Завтра в 9:00']],
])('at %s, only times in the future are offered', (now, labels) => {
  expect(getPresets(now).map(({ label }) => label)).toEqual(labels);
});

test.each<[string, Partial<ScheduleChoice>]>([
  ['a time less than a minute ahead', { time: after(59) }],
  ['the day after the last allowed day', { time: addDays(NOW, 365) }],
  ['no interval', { isRepeating: true, every: ' ' }],
])('a schedule with %s is rejected', (_, choice) => {
  expect(validateSchedule({ ...CHOICE, ...choice }, NOW)).toBeUndefined();
});

test.each<[string, Partial<ScheduleChoice>, object | null]>([
  ['a time one minute ahead', { time: after(60) }, null],
  ['the last allowed day', { time: addDays(NOW, 364, 23) }, null],
  [
    'numbers above the limits',
    { isRepeating: true, every: '999', count: '5000' },
    { every: 365, unit: 'DAY', count: 1000 },
  ],
  ['no end', { isRepeating: true, every: '2' }, { every: 2, unit: 'DAY' }],
  ['repetition turned off', { every: '3', count: '2' }, null],
])('a schedule with %s is accepted with the repetition %j', (_, choice, repeat) => {
  expect(validateSchedule({ ...CHOICE, ...choice }, NOW)?.repeat).toEqual(repeat);
});
