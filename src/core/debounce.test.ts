import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from './account-scope';
import { debouncePerAccount } from './debounce';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Returns when requests are sent, in ms after the first event. */
function getRequestTimes(eventTimes: number[], firstAfterMs?: number): number[] {
  const start = Date.now();
  const requests: number[] = [];
  const trigger = debouncePerAccount(() => requests.push(Date.now() - start), firstAfterMs);
  for (const time of eventTimes) setTimeout(trigger, time);
  vi.advanceTimersByTime(60_000);
  return requests;
}

const every = (ms: number, count: number) => Array.from({ length: count }, (_, index) => index * ms);

test.each<[description: string, requestTimes: number[], eventTimes: number[], firstAfterMs?: number]>([
  ['one event', [0], [0]],
  ['two events far apart', [0, 2000], [0, 2000]],
  ['three events in quick succession', [0, 1020], [0, 10, 20]],
  ['three events in quick succession that may wait', [400], [0, 10, 20], 400],
  ['fifty events, 300 ms apart', [0, 5300, 10_400, 15_500], every(300, 50)],
])('%s: requests are sent after %j ms', (_, requestTimes, eventTimes, firstAfterMs) => {
  expect(getRequestTimes(eventTimes, firstAfterMs)).toEqual(requestTimes);
});

test('a pending request is dropped when another user signs in', () => {
  setActiveAccountScope('anna');
  const request = vi.fn();
  const trigger = debouncePerAccount(request);
  trigger();
  trigger();
  setActiveAccountScope('boris');
  vi.advanceTimersByTime(10_000);
  expect(request).toHaveBeenCalledOnce();
});
