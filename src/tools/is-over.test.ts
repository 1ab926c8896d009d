import { afterEach, expect, test, vi } from 'vitest';
import { isOver } from './is-over';

const MINUTE_MS = 60_000;

afterEach(() => void vi.useRealTimers());

test('a wait ends on time, and immediately if the clock is set back', () => {
  vi.useFakeTimers();
  const since = Date.now();
  vi.advanceTimersByTime(MINUTE_MS - 1);
  expect(isOver(since, MINUTE_MS)).toBe(false);
  vi.advanceTimersByTime(1);
  expect(isOver(since, MINUTE_MS)).toBe(true);
  vi.setSystemTime(since - 60 * MINUTE_MS);
  expect(isOver(since, MINUTE_MS)).toBe(true);
});
