// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';

const load = vi.fn(async (_scripts: string) => {
  throw new Error('no script');
});
const fetchBuild = vi.fn<() => Promise<Response>>();
vi.stubGlobal('__loadBundleAsync', load);
vi.stubGlobal('fetch', fetchBuild);
document.body.innerHTML = '<script type="text/plain" src="/index-1.js"></script>';
const { preloadScripts, onOutdatedBuild, reportMissingScreen } = await import('./outdated-build.web');

const listener = vi.fn();
onOutdatedBuild((_build, isNewRequest) => listener(isNewRequest));

const foundResponse = new Response('', { headers: { 'Content-Type': 'text/javascript' } });
const missingResponse = new Response('', { status: 404 });
const settle = () => new Promise((resolve) => setTimeout(resolve));

async function loadScripts(scripts: string) {
  await (globalThis as unknown as { __loadBundleAsync: typeof load })
    .__loadBundleAsync(scripts)
    .catch(() => {});
  await settle();
}
const preload = (scripts: string) => preloadScripts(() => loadScripts(scripts));

test('a script is requested again if only the connection failed, but not if the server no longer has it', async () => {
  fetchBuild.mockRejectedValueOnce(new TypeError('device offline')).mockResolvedValueOnce(foundResponse);
  fetchBuild.mockResolvedValue(missingResponse);
  for (let attempt = 0; attempt < 9; attempt += 1) await preload('calls');
  // The third attempt finds that the server no longer has the script.
  expect([load.mock.calls.length, fetchBuild.mock.calls.length]).toEqual([3, 3]);
  expect(listener).not.toHaveBeenCalled();

  // The router requests a screen every few seconds once the user has opened it.
  for (const scripts of ['calls', 'feed', 'feed', 'feed']) await loadScripts(scripts);
  reportMissingScreen();
  await settle();
  // The user has just started to wait when "feed" is requested first, and when a screen is reported missing.
  expect(listener.mock.calls.flat()).toEqual([false, true, false, false, true]);
});

test('nothing is reported while offline: a page without a service worker could not reload', async () => {
  listener.mockClear();
  fetchBuild.mockRejectedValueOnce(new TypeError('device offline'));
  await loadScripts('calls');
  expect(listener).not.toHaveBeenCalled();
});

test('missing scripts can be loaded again after a release is rolled back', async () => {
  load.mockClear();
  fetchBuild.mockResolvedValue(foundResponse);
  reportMissingScreen();
  await settle();
  await loadScripts('calls');
  expect(load).toHaveBeenCalledOnce();
});
