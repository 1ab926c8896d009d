// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { MiniAppSession } from '@/model/types/bots';
import { settings } from '@/settings';
import { trackLaunchOrigins } from './launch-origins';
import { buildLaunchUrl } from './launch-url';
import { getLinkAction } from './link-action';
import { embedBridge } from './offline-page';
import { mediaResponseScript, NATIVE_BRIDGE_SCRIPT, receiveEventScript } from './page-scripts';

vi.mock('react-native', () => ({
  Appearance: { getColorScheme: () => 'dark', addChangeListener() {} },
}));

// biome-ignore lint/suspicious/noExplicitAny: the page's own names
const page = window as any;
// biome-ignore lint/security/noGlobalEval: as a web view runs it
const run = (script: string) => window.eval(script);

let events: { eventType: string; eventData: string }[];
const getUserMedia = vi.fn(async (_constraints: object) => 'stream');

Object.defineProperty(navigator, 'mediaDevices', { value: { getUserMedia } });
run(NATIVE_BRIDGE_SCRIPT);
page.ReactNativeWebView = { postMessage: (text: string) => events.push(JSON.parse(text)) };
beforeEach(() => {
  events = [];
});

test('the bridge is available to the page under both names', () => {
  run(NATIVE_BRIDGE_SCRIPT);
  expect(page.TelegramWebviewProxy).toBe(page.KestrupWebviewProxy);
  page.KestrupWebviewProxy.postEvent('web_app_ready', '{}');
  expect(events).toEqual([{ eventType: 'web_app_ready', eventData: '{}' }]);
});

test('the page reports whether the touched list is scrolled to the top', () => {
  document.body.innerHTML = '<div><p></p></div><b></b>';
  const [list, row, other] = ['div', 'p', 'b'].map((name) => document.querySelector(name)!);
  const touch = (element: Element) => element.dispatchEvent(new Event('touchstart', { bubbles: true }));
  const reports = () => events.map(({ eventData }) => JSON.parse(eventData).at_top);
  touch(row!);
  list!.scrollTop = 5;
  list!.dispatchEvent(new Event('scroll'));
  list!.dispatchEvent(new Event('scroll'));
  expect(reports()).toEqual([true, false]);
  touch(other!);
  expect(reports()).toEqual([true, false, true]);
});

test('the page gets the camera or microphone only after the client allows it', async () => {
  const { mediaDevices } = navigator;
  const [allowed, refused] = [{ video: true }, { audio: true }].map((constraints) =>
    mediaDevices.getUserMedia(constraints),
  );
  expect(events.map(({ eventData }) => JSON.parse(eventData))).toEqual([
    { id: expect.any(Number), video: true, audio: false },
    { id: expect.any(Number), video: false, audio: true },
  ]);
  const [allowedId, refusedId] = events.map(({ eventData }) => JSON.parse(eventData).id);
  run(mediaResponseScript(allowedId, true, 'https://stranger.example'));
  expect(getUserMedia).not.toHaveBeenCalled();
  run(mediaResponseScript(allowedId, true, location.origin));
  run(mediaResponseScript(refusedId, false, location.origin));
  run(mediaResponseScript(99, true, location.origin));
  await expect(allowed).resolves.toBe('stream');
  await expect(refused).rejects.toMatchObject({ name: 'NotAllowedError' });
  expect(getUserMedia.mock.calls).toEqual([[{ video: true }]]);
});

test('an event reaches each bridge object of the page once, and no page of another origin', () => {
  const receiveEvent = vi.fn();
  run(receiveEventScript('before_the_bridge_has_loaded'));
  page.Kestrup = { WebView: { receiveEvent } };
  run(receiveEventScript('one', { text: '"</script>\u2028' }));
  page.Telegram = { WebView: page.Kestrup.WebView };
  run(receiveEventScript('two', undefined, location.origin));
  run(receiveEventScript('three', {}, 'https://stranger.example'));
  page.Telegram = { WebView: { receiveEvent } }; // now a separate object
  run(receiveEventScript('four'));
  expect(receiveEvent.mock.calls).toEqual([
    ['one', { text: '"</script>\u2028' }],
    ['two', null],
    ['four', null],
    ['four', null],
  ]);
});

test.each([
  ['https://a.example/', '#'],
  ['https://a.example/#tab', '#tab&'],
])('the launch URL of %s contains the parameters after the "#"', (url, start) => {
  const launchUrl = buildLaunchUrl({ url, initData: 'user=a b&hash=1', startParam: '' } as MiniAppSession);
  const { origin, hash } = new URL(launchUrl);
  expect([origin, hash.startsWith(start)]).toEqual(['https://a.example', true]);
  const pairs = [...new URLSearchParams(hash.slice(start.length))];
  expect(pairs.map(([name]) => name)).toEqual(
    ['tgWebApp', 'kpWebApp'].flatMap((prefix) =>
      ['Data', 'Version', 'Platform', 'ThemeParams'].map((name) => prefix + name),
    ),
  );
  expect(pairs[0]?.[1]).toBe('user=a b&hash=1');
  expect(JSON.parse(pairs[3]![1])).toHaveProperty('bg_color');
});

test('only pages reached by the launch itself get its permissions', () => {
  const launch = trackLaunchOrigins('https://a.example/app#x');
  launch.addOrigin('https://redirected.example');
  launch.finish();
  launch.addOrigin('https://stranger.example');
  const pages = ['a', 'redirected', 'stranger'].map((name) => launch.getPage(`https://${name}.example`));
  expect(pages.map(({ isLaunchPage }) => isLaunchPage)).toEqual([true, true, false]);
});

test.each([
  ['<html><head lang="ru"><title>a</title>', /^<html><head lang="ru"><script>/],
  ['<header>a</header>', /^<script>/],
])('the offline copy %s starts with the bridge and its launch parameters', (html, start) => {
  const copy = embedBridge(html, 'https://a.example/#kpWebAppData=</script>');
  expect(copy).toMatch(start);
  expect(copy.match(/<\/script/g)).toHaveLength(1);
  run(/<script>(.*)<\/script>/s.exec(copy)![1]!);
  expect(location.hash).toBe('#kpWebAppData=%3C/script%3E');
});

test.each([
  ['https://a.example/', 'load'],
  ['about:blank', 'load'],
  [`${settings.apiBaseUrl}/apps/demo`, 'load'],
  ['http://a.example/', 'open in browser'],
  ['tel:112', 'ignore'],
  ['intent://x#Intent;end', 'ignore'],
])('the action for a link to %s is "%s"', (url, action) => {
  expect(getLinkAction(url)).toBe(action);
});
