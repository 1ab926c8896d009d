// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { emitChannelEvent } from '@/session/server-events';
import { openPage } from '../../tests/helpers/page';
import { lazyComponent, lazyValue } from './lazy-component';

const { show } = openPage();
const { preloadScripts, reportScriptFailure } = vi.hoisted(() => ({
  preloadScripts: vi.fn((fetch: () => unknown) => fetch()),
  reportScriptFailure: vi.fn(),
}));
vi.mock('@/platform/outdated-build', () => ({ preloadScripts, reportScriptFailure }));

test('a lazy component whose script failed to load appears after a retry, and immediately from then on', async () => {
  vi.useFakeTimers();
  const load = vi
    .fn(
      async () =>
        ({ name }: { name: string }) =>
          `Hello ${name}`,
    )
    .mockRejectedValueOnce(new Error('no network'));
  const Greeting = lazyComponent(load);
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
  const load = async () => () => 'image';
  show(createElement(lazyComponent(load)));
  expect(preloadScripts).not.toHaveBeenCalled();
  show(createElement(lazyComponent(load, () => 'text')));
  expect([document.body.textContent, preloadScripts.mock.calls.length]).toEqual(['text', 1]);
});

test('a script that could not be prefetched is reported each time the user needs it, but not for every retry', async () => {
  vi.useFakeTimers();
  const { fetch } = lazyValue(() => Promise.reject(new Error('gone')));
  void fetch();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(reportScriptFailure).not.toHaveBeenCalled();
  for (const _ of ['first tap', 'second tap']) {
    void fetch({ isUserWaiting: true });
    await vi.advanceTimersByTimeAsync(20_000);
  }
  expect(reportScriptFailure).toHaveBeenCalledTimes(2);
});

test('a missing file is requested ever less often, until the app reconnects or the user needs it', async () => {
  vi.useFakeTimers();
  const load = vi.fn(() => Promise.reject(new Error('gone')));
  const { fetch } = lazyValue(load);
  void fetch();
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  const requestCount = load.mock.calls.length;
  expect(requestCount).toBeLessThan(65);
  emitChannelEvent('connected', undefined);
  await vi.advanceTimersByTimeAsync(5000);
  expect(load).toHaveBeenCalledTimes(requestCount + 2);
  void fetch({ isUserWaiting: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(load).toHaveBeenCalledTimes(requestCount + 3);
  await vi.advanceTimersByTimeAsync(60_000); // while the user is waiting
  expect(load).toHaveBeenCalledTimes(requestCount + 8);
});
