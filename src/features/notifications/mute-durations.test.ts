import { afterEach, expect, test, vi } from 'vitest';
import { recordServerTime } from '@/core/clock';
import { isSilenced } from '@/model/quiet-time';
import { formatMutedUntilLabel, getMuteEnd } from './mute-durations';

afterEach(() => void vi.useRealTimers());

test.each([
  ['right', '2026-12-22T12:00:00'],
  ['behind', '2026-12-22T10:30:00'],
  ['ahead', '2026-12-23T14:00:00'],
])('a mute lasts for the selected time on a device whose clock is %s', (_, deviceTime) => {
  vi.useFakeTimers({ now: new Date(deviceTime) });
  recordServerTime(new Date('2026-12-22T12:00:00').getTime());
  const mutedUntil = getMuteEnd(30);
  expect(mutedUntil).toBe(new Date('2026-12-22T12:30:00').toISOString());
  expect(formatMutedUntilLabel(mutedUntil)).toBe('до 12:30');
  expect(isSilenced({ muted: true, mutedUntil })).toBe(true);
  vi.advanceTimersByTime(30 * 60_000);
  expect(formatMutedUntilLabel(mutedUntil)).toBeNull();
  expect(isSilenced({ muted: true, mutedUntil })).toBe(false);
});
