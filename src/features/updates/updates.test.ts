import { expect, test } from 'vitest';
import { isNewerVersion } from './app-version';
import { formatUpdateDate, formatUpdateSize } from './update-texts';

test.each([
  ['1.10', '1.9', true],
  ['2.0', '2', false],
  ['1.2.3-beta', '1.2.3', false],
  ['1.2', '1.10.1', false],
  ['x.1', '0.0.9', true],
])('%s is newer than %s: %s', (candidate, current, expected) => {
  expect(isNewerVersion(candidate, current)).toBe(expected);
});

test('an update offer shows its size and date', () => {
  expect([500, 1_048_575, 1_048_576, 1_572_864].map(formatUpdateSize)).toEqual([
    '1 КБ',
    '1024 КБ',
    '1 МБ',
    '2 МБ',
  ]);
  expect(formatUpdateDate('2026-05-09T12:00:00')).toBe('9 мая 2026');
  expect(formatUpdateDate('soon')).toBeNull();
});
