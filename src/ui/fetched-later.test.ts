// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../tests/helpers/page';
import { fetchedLater, valueFetchedLater } from './fetched-later';

const { show } = openPage();
const { fetchAhead, onScriptFailure } = vi.hoisted(() => ({
  fetchAhead: vi.fn((fetch: () => unknown) => fetch()),
  onScriptFailure: vi.fn(),
}));
vi.mock('@/platform/old-page', () => ({ fetchAhead, onScriptFailure }));

test('a lazy component whose script failed to load appears after a retry, and immediately from then on', async () => {
  vi.useFakeTimers();
  const load = vi
    .fn(
      async () =>
        ({ name }: { name: string }) =>
          `Hello ${name}`,
    )
    .mockRejectedValueOnce(new Error('no network'));
  const Greeting = fetchedLater(load);
  show(createElement(Greeting, { name: 'Anna' }));
  await act(() => vi.advanceTimersByTimeAsync(4000));
  expect(document.body.textContent).toBe('');
  await act(() => vi.advanceTimersByTimeAsync(2000));
  expect(document.body.textContent).toBe('Hello Anna');

  show();
  show(createElement(Greeting, { name: 'Boris' }));
  expect(document.body.textContent).toBe('Hello Boris');
  expect(load).toHaveBeenCalledTimes(2);
});

test('a lazy component with a fallback is prefetched, as no one is waiting for it', async () => {
  const load = async () => () => 'picture';
  show(createElement(fetchedLater(load)));
  expect(fetchAhead).not.toHaveBeenCalled();
  show(createElement(fetchedLater(load, () => 'text')));
  expect([document.body.textContent, fetchAhead.mock.calls.length]).toEqual(['text', 1]);
});

test('a script that could not be prefetched is reported each time the user needs it, but not for every retry', async () => {
  vi.useFakeTimers();
  const { fetch } = valueFetchedLater(() => Promise.reject(new Error('gone')));
  void fetch();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(onScriptFailure).not.toHaveBeenCalled();
  for (const _ of ['pressed', 'pressed again']) {
    void fetch({ isWanted: true });
    await vi.advanceTimersByTimeAsync(20_000);
  }
  expect(onScriptFailure).toHaveBeenCalledTimes(2);
});
