import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';
import type { MiniAppCachedSession } from '@/model/types/bots';
import { documentPath, listFolder } from '@/platform/files';
import {
  buildOfflinePage,
  captureMiniAppResource,
  clearMiniAppCache,
  forgetMiniAppCache,
  getCachedMiniAppSession,
  getMiniAppCacheSize,
  purgeStaleMiniAppCaches,
  refreshMiniAppCache,
} from './mini-app-cache';

const DAY_MS = 24 * 60 * 60 * 1000;
const MEGABYTE = 1024 * 1024;
const session = { url: 'https://a.example/', botName: 'Бот' } as MiniAppCachedSession;

interface SiteFile {
  body: string | Uint8Array;
  headers?: Record<string, string>;
}
let site: Record<string, SiteFile>;
/** The requests that reached the site, in order. */
let requests: [path: string, headers: IncomingHttpHeaders][];
let beforeResponse = () => {};
const listRequestedPaths = () => requests.map(([path]) => path);

const server = createServer(({ url = '', headers }, response) => {
  requests.push([url, headers]);
  beforeResponse();
  const file = site[url];
  const etag = file?.headers?.etag;
  if (!file) return response.writeHead(404).end();
  const isUnmodified = etag && headers['if-none-match'] === etag;
  response.writeHead(isUnmodified ? 304 : 200, file.headers).end(isUnmodified ? undefined : file.body);
});
let origin: string;
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close());

const refresh = (path = '/') => refreshMiniAppCache('bot', `${origin}${path}#launch`, session);
const capture = (key: string, size: number) =>
  captureMiniAppResource('bot', key, 'application/json; charset=utf-8', 'A'.repeat((size / 3) * 4));
const listFiles = () => listFolder(documentPath('mini-app-cache'));

beforeEach(async () => {
  setActiveAccountScope('anna');
  await clearMiniAppCache();
  requests = [];
  beforeResponse = () => {};
  site = { '/': { body: '<p>page</p>', headers: { 'cache-control': 'max-age=0' } } };
});
afterEach(() => {
  setDecoyMode(false);
  setActiveAccountScope(null);
  vi.useRealTimers();
});

test('what the page and its style sheets reference is fetched once, and later only if it may have changed', async () => {
  site = {
    '/': {
      body: `<link href='/a.css' rel=stylesheet><link rel="stylesheet" href="/a.css"><link rel="icon" href="i.png">
        <!-- <img src="/old.png"> --><script src="/b.js?x=1&amp;y=2"></script><script>'<img src="/text.png">'</script>
        <img alt="" src="https://elsewhere.example/c.png"><img src="data:image/png;base64,">`,
      headers: { etag: '"1"', 'cache-control': 'max-age=0' },
    },
    '/a.css': {
      body: '@import url("css/b.css"); a { b: url(d.png) }',
      headers: { 'content-type': 'text/css' },
    },
    '/css/b.css': { body: 'a { b: url(../d.png) }', headers: { 'content-type': 'text/css' } },
    '/b.js?x=1&y=2': { body: '1', headers: { 'cache-control': 'no-store' } },
    '/d.png': { body: '1', headers: { 'cache-control': 'max-age=60' } },
    '/i.png': { body: '1', headers: { 'last-modified': 'Mon, 01 Jan 2024 00:00:00 GMT' } },
  };
  await refresh();
  expect(listRequestedPaths()).toEqual(['/', '/a.css', '/i.png', '/b.js?x=1&y=2', '/css/b.css', '/d.png']);
  expect(listFiles()).toHaveLength(6);
  const size = getMiniAppCacheSize();

  requests = [];
  await refresh();
  expect(listRequestedPaths()).toEqual(['/', '/i.png', '/b.js?x=1&y=2']);
  expect(requests[0]![1]).toMatchObject({ 'if-none-match': '"1"' });
  expect(requests[1]![1]).toHaveProperty('if-modified-since');
  expect([listFiles().length, getMiniAppCacheSize()]).toEqual([6, size]);
});

test('a page that must not be stored leaves no copy, and a new URL replaces the old copy', async () => {
  site['/2'] = { body: 'second' };
  await refresh();
  await refresh('/2');
  expect((await buildOfflinePage('bot'))?.html).toContain('second');
  expect(listFiles()).toHaveLength(2);
  site['/2'] = { body: 'second', headers: { 'cache-control': 'private, no-store' } };
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + DAY_MS });
  await refresh('/2');
  await capture('/data', 3);
  expect(listFiles()).toEqual([]);
});

test('a page that is too big to copy is not downloaded again for a day', async () => {
  const images = ['/1', '/2', '/3'];
  site['/']!.body = images.map((path) => `<img src="${path}">`).join('');
  for (const path of images) site[path] = { body: new Uint8Array(4 * MEGABYTE) };
  await refresh();
  expect(await getCachedMiniAppSession('bot')).toBeNull();
  expect([listFiles().length, getMiniAppCacheSize()]).toEqual([1, 0]);

  site['/']!.body = 'small';
  await refresh();
  expect(await getCachedMiniAppSession('bot')).toBeNull();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + DAY_MS });
  await refresh();
  expect(await getCachedMiniAppSession('bot')).toEqual(session);
});

test('resources of earlier page versions make room for the current one', async () => {
  for (const version of ['/1', '/2', '/3']) {
    site['/']!.body = `<img src="${version}">`;
    site[version] = { body: new Uint8Array(4 * MEGABYTE) };
    await refresh();
  }
  expect(await getCachedMiniAppSession('bot')).toEqual(session);
  expect(listFiles()).toHaveLength(3); // the copy's list, the page and its image
});

test('what the page fetches is stored within limits, even if it was fetched before the page was stored', async () => {
  await capture('/early.json', 3);
  await refresh();
  const pageSize = '<p>page</p>'.length;
  expect(getMiniAppCacheSize()).toBe(pageSize + 3);
  await capture('/early.json', 6);
  await capture('no-path', 3);
  await capture('/large.json', 3 * MEGABYTE);
  expect(getMiniAppCacheSize()).toBe(pageSize + 6);
  const largestSize = Math.floor((2 * MEGABYTE) / 3) * 3;
  for (const key of ['/1', '/2', '/3', '/4', '/5', '/6']) await capture(key, largestSize);
  expect(getMiniAppCacheSize()).toBe(pageSize + 6 + 4 * largestSize);
  expect(listFiles()).toHaveLength(7);
});

test('copies that no one has opened for 30 days are deleted', async () => {
  await refresh();
  await purgeStaleMiniAppCaches(Date.now() + 29 * DAY_MS);
  expect(getMiniAppCacheSize()).toBeGreaterThan(0);
  await purgeStaleMiniAppCaches(Date.now() + 31 * DAY_MS);
  expect(listFiles()).toEqual([]);
});

test.each([
  ['the account changes', () => setActiveAccountScope('boris')],
  ['the user clears the cache', () => clearMiniAppCache()],
  ['the bot disallows it', () => forgetMiniAppCache('bot')],
])('no copy is left when %s, not even one that is still being updated', async (_name, invalidate) => {
  await refresh();
  site['/']!.body = '<img src="/1">';
  beforeResponse = invalidate;
  await refresh();
  await vi.waitFor(() => expect(listFiles()).toEqual([]));
});

test('behind the decoy PIN there is no copy and no request', async () => {
  await refresh();
  requests = [];
  setDecoyMode(true);
  await refresh();
  expect([await getCachedMiniAppSession('bot'), listRequestedPaths()]).toEqual([null, []]);
  setDecoyMode(false);
  expect(await getCachedMiniAppSession('bot')).toEqual(session);
});
