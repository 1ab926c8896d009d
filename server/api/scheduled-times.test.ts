import { expect, test } from 'vitest';
import { getNextTime, type Repeat } from './scheduled-times.ts';

test.each<[schedule: string, today: string, next: string | null, rule: Partial<Repeat>]>([
  ['every day', '2031-01-30', '2031-01-31', { repeatUnit: 'DAY' }],
  ['every two days', '2031-02-05', '2031-02-07', { repeatUnit: 'DAY', repeatEvery: 2 }],
  ['every two weeks', '2031-01-30', '2031-02-13', { repeatUnit: 'WEEK', repeatEvery: 2 }],
  ['every month', '2031-01-30', '2031-02-28', { repeatUnit: 'MONTH' }],
  ['every month', '2031-02-28', '2031-03-30', { repeatUnit: 'MONTH' }],
  ['every day, but only once in total', '2031-01-30', null, { repeatUnit: 'DAY', repeatCount: 1 }],
  [
    'every day until the next morning',
    '2031-01-30',
    null,
    { repeatUnit: 'DAY', repeatUntil: '2031-01-31T07:00:00.000Z' },
  ],
])(
  'a message first posted on 2031-01-30 and then %s: the next posting after %s is %s',
  (_schedule, today, next, rule) => {
    const at = (date: string) => `${date}T08:00:00.000Z`;
    const repeat = { repeatEvery: 1, repeatUnit: null, repeatCount: null, repeatUntil: null, ...rule };
    expect(getNextTime(at('2031-01-30'), repeat, 1, at(today))).toBe(next && at(next));
  },
);

test("a month is counted in the writer's time zone", () => {
  const repeat = { repeatEvery: 1, repeatUnit: 'MONTH', repeatCount: null, repeatUntil: null } as const;
  const next = getNextTime('2031-05-01T09:00:00.000+10:00', repeat, 1, '2031-05-01T00:00:00.000Z');
  expect(next).toBe('2031-05-31T23:00:00.000Z');
});
