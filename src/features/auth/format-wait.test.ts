import { expect, test } from 'vitest';
import { formatWait } from './format-wait';

test.each([
  [-3, '0:00'],
  [124.2, '2:05'],
  [3599, '59:59'],
  [3600, '1 ч 0 мин'],
  [5341, '1 ч 30 мин'],
  [7199, '2 ч 0 мин'],
])('a wait of %d s reads %s', (seconds, text) => {
  expect(formatWait(seconds)).toBe(text);
});
