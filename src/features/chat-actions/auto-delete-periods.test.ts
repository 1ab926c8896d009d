import { expect, test } from 'vitest';
import { DAY_SECONDS } from '@/model/auto-delete-labels';
import { buildUnitOptions, convertToUnit, toPeriod } from './auto-delete-periods';

const WEEK = 7 * DAY_SECONDS;
const MONTH = 30 * DAY_SECONDS;

test.each([
  [null, 1, DAY_SECONDS],
  [WEEK, 1, WEEK],
  [2 * WEEK, 2, WEEK],
  [MONTH, 1, MONTH],
  [365 * DAY_SECONDS, 365, DAY_SECONDS],
  [3600, 1, DAY_SECONDS],
  [400 * DAY_SECONDS, 365, DAY_SECONDS],
])('a period of %s s is shown as %d units of %d s', (seconds, count, unit) => {
  expect(toPeriod(seconds)).toEqual({ count, unit });
});

test('switching to a larger unit caps the count at the maximum of that unit', () => {
  const weeks = convertToUnit({ count: 200, unit: DAY_SECONDS }, WEEK);
  expect(weeks).toEqual({ count: 52, unit: WEEK });
  expect(convertToUnit(weeks, MONTH).count).toBe(12);
});

test('the names of the units are inflected to match the count', () => {
  expect(buildUnitOptions(2).map(({ label }) => label)).toEqual(['дня', 'недели', 'месяца']);
});
