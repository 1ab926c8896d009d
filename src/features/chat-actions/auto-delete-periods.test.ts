import { expect, test } from 'vitest';
import { DAY_SECONDS } from '@/model/auto-delete-labels';
import { buildUnitOptions, convertToUnit, toPeriod } from './auto-delete-periods';

const WEEK_SECONDS = 7 * DAY_SECONDS;
const MONTH_SECONDS = 30 * DAY_SECONDS;

test.each([
  [null, 1, DAY_SECONDS],
  [WEEK_SECONDS, 1, WEEK_SECONDS],
  [2 * WEEK_SECONDS, 2, WEEK_SECONDS],
  [MONTH_SECONDS, 1, MONTH_SECONDS],
  [365 * DAY_SECONDS, 365, DAY_SECONDS],
  [3600, 1, DAY_SECONDS],
  [400 * DAY_SECONDS, 365, DAY_SECONDS],
])('a period of %s s is shown as %d units of %d s', (seconds, count, unit) => {
  expect(toPeriod(seconds)).toEqual({ count, unit });
});

test('switching to a larger unit caps the count at the maximum of that unit', () => {
  const weeks = convertToUnit({ count: 200, unit: DAY_SECONDS }, WEEK_SECONDS);
  expect(weeks).toEqual({ count: 52, unit: WEEK_SECONDS });
  expect(convertToUnit(weeks, MONTH_SECONDS).count).toBe(12);
});

test('the names of the units are inflected to match the count', () => {
  expect(buildUnitOptions(2).map(({ label }) => label)).toEqual(['дня', 'недели', 'месяца']);
});
