import { afterEach, expect, test, vi } from 'vitest';
import { isOver } from './is-over';

const MINUTE = 60_000;

afterEach(() => void vi.useRealTimers());

test('a wait ends on time, and immediately if the clock is set back', () => {
  vi.useFakeTimers();
  const since = Date.now();
  vi.advanceTimersByTime(MINUTE - 1);
  expect(isOver(since, MINUTE)).toBe(false);
  vi.advanceTimersByTime(1);
  expect(isOver(since, MINUTE)).toBe(true);
  vi.setSystemTime(since - 60 * MINUTE);
  expect(isOver(since, MINUTE)).toBe(true);
});
