// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';

const load = vi.fn(async (_scripts: string) => {
  throw new Error('no script');
});
const askForVersion = vi.fn<() => Promise<Response>>();
vi.stubGlobal('__loadBundleAsync', load);
vi.stubGlobal('fetch', askForVersion);
document.body.innerHTML = '<script type="text/plain" src="/index-1.js"></script>';
const { preloadScripts, onOutdatedBuild, reportMissingScreen } = await import('./outdated-build.web');

const told = vi.fn();
onOutdatedBuild((_build, isAskedAnew) => told(isAskedAnew));

const isThere = new Response('', { headers: { 'Content-Type': 'text/javascript' } });
const isGone = new Response('', { status: 404 });
const settle = () => new Promise((resolve) => setTimeout(resolve));

async function ask(scripts: string) {
  await (globalThis as unknown as { __loadBundleAsync: typeof load })
    .__loadBundleAsync(scripts)
    .catch(() => {});
  await settle();
}
const askAhead = (scripts: string) => preloadScripts(() => ask(scripts));

test('a script is requested again if only the connection failed, but not once its version is gone', async () => {
  askForVersion.mockRejectedValueOnce(new TypeError('device offline')).mockResolvedValueOnce(isThere);
  askForVersion.mockResolvedValue(isGone);
  for (let turn = 0; turn < 9; turn += 1) await askAhead('calls');
  expect([load.mock.calls.length, askForVersion.mock.calls.length]).toEqual([3, 3]);
  expect(told).not.toHaveBeenCalled();

  // The router requests a screen every few seconds once the user has opened it.
  for (const scripts of ['calls', 'feed', 'feed', 'feed']) await ask(scripts);
  reportMissingScreen();
  await settle();
  expect(told.mock.calls.flat()).toEqual([false, true, false, false, true]);
});

test('nothing is reported while offline: a page without a service worker could not reload', async () => {
  told.mockClear();
  askForVersion.mockRejectedValueOnce(new TypeError('device offline'));
  await ask('calls');
  expect(told).not.toHaveBeenCalled();
});

test('missing scripts can be loaded again after a release is rolled back', async () => {
  load.mockClear();
  askForVersion.mockResolvedValue(isThere);
  reportMissingScreen();
  await settle();
  await ask('calls');
  expect(load).toHaveBeenCalledOnce();
});
