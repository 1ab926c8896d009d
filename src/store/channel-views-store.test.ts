import { expect, test } from 'vitest';
import { formatViewCount } from './channel-views-store';

test.each([
  [999, '999'],
  [1000, '1K'],
  [1200, '1,2K'],
  [99_999, '100K'],
  [999_999, '1000K'],
  [1_500_000, '1,5M'],
])('%d views are displayed as %s', (count, text) => {
  expect(formatViewCount(count)).toBe(text);
});
