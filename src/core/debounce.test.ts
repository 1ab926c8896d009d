import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from './account-scope';
import { debouncePerAccount } from './debounce';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Returns when requests are sent, in ms after the first event. */
function requestsFor(events: number[], firstAfterMs?: number): number[] {
  const start = Date.now();
  const requests: number[] = [];
  const trigger = debouncePerAccount(() => requests.push(Date.now() - start), firstAfterMs);
  for (const at of events) setTimeout(trigger, at);
  vi.advanceTimersByTime(60_000);
  return requests;
}

const every = (ms: number, count: number) => Array.from({ length: count }, (_, index) => index * ms);

test.each([
  ['one event', [0], undefined, [0]],
  ['two events far apart', [0, 2000], undefined, [0, 2000]],
  ['three events in quick succession', [0, 10, 20], undefined, [0, 1020]],
  ['three events in quick succession that may wait', [0, 10, 20], 400, [400]],
  ['fifty events, 300 ms apart', every(300, 50), undefined, [0, 5300, 10_400, 15_500]],
])('%s', (_, events, firstAfterMs, requests) => {
  expect(requestsFor(events, firstAfterMs)).toEqual(requests);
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
