import { expect, test } from 'vitest';
import { getNextTime, type Repeat } from './scheduled-times.ts';

test.each<[string, Partial<Repeat>, string, string | null]>([
  ['a day', { repeatUnit: 'DAY' }, '2031-01-30', '2031-01-31'],
  ['missed days', { repeatUnit: 'DAY', repeatEvery: 2 }, '2031-02-05', '2031-02-07'],
  ['two weeks', { repeatUnit: 'WEEK', repeatEvery: 2 }, '2031-01-30', '2031-02-13'],
  ['a short month', { repeatUnit: 'MONTH' }, '2031-01-30', '2031-02-28'],
  ['the month after a short one', { repeatUnit: 'MONTH' }, '2031-02-28', '2031-03-30'],
  ['the last repetition', { repeatUnit: 'DAY', repeatCount: 1 }, '2031-01-30', null],
  ['its end date', { repeatUnit: 'DAY', repeatUntil: '2031-01-31T07:00:00.000Z' }, '2031-01-30', null],
])('a repeated message is posted again after %s', (_name, rule, today, next) => {
  const at = (date: string) => `${date}T08:00:00.000Z`;
  const repeat = { repeatEvery: 1, repeatUnit: null, repeatCount: null, repeatUntil: null, ...rule };
  expect(getNextTime(at('2031-01-30'), repeat, 1, at(today))).toBe(next && at(next));
});

test("a month is counted in the writer's time zone", () => {
  const repeat = { repeatEvery: 1, repeatUnit: 'MONTH', repeatCount: null, repeatUntil: null } as const;
  const next = getNextTime('2031-05-01T09:00:00.000+10:00', repeat, 1, '2031-05-01T00:00:00.000Z');
  expect(next).toBe('2031-05-31T23:00:00.000Z');
});
