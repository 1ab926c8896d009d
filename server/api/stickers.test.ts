import { readFileSync } from 'node:fs';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type ApiUser, callApi, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { createSolidWebp } from '../../tests/helpers/solid-image';
import { generateAvatar } from '../demo/generate-avatar.ts';

let server: TestServer;
let marina: ApiUser;
let eva: ApiUser;
beforeAll(async () => {
  server = await startServer({ demoData: true });
  [marina, eva] = [await signIn(server, server.people.list()[0]!), await signIn(server)];
});
afterAll(() => server.close());

const getTitles = (packs: { title: string }[]) => packs.map(({ title }) => title);
const png = generateAvatar(1, 64).split(',')[1]!;

test('the packs of the demo data can be found and reordered, and their images load', async () => {
  const packs = await callApi(marina, 'GET /stickers/packs/mine');
  expect(getTitles(packs)).toEqual(['Живые фигурки', 'В поход', 'Лесная компания']);
  await callApi(marina, 'PUT /stickers/packs/order', { packIds: [packs[2].id, packs[0].id] });
  const reordered = await callApi(marina, 'GET /stickers/packs/mine');
  expect(getTitles(reordered)).toEqual(['Лесная компания', 'Живые фигурки', 'В поход']);

  expect(await callApi(eva, 'GET /stickers/packs/mine')).toEqual([]);
  const [found, ...others] = await callApi(
    eva,
    `GET /stickers/packs/catalog?q=${encodeURIComponent(' ПОХОД ')}`,
  );
  expect([found.title, found.stickers.length, found.stickerCount, others]).toEqual(['В поход', 5, 8, []]);
  for (const _time of [1, 2]) await callApi(eva, `POST /stickers/packs/${found.id}/install`);
  expect(getTitles(await callApi(eva, 'GET /stickers/packs/mine'))).toEqual(['В поход']);

  const [heart] = await callApi(eva, `GET /stickers/search?q=${encodeURIComponent('🥰')}`);
  const response = await fetch(`${server.url}/stickers/file/${heart.id}`);
  expect([response.headers.get('content-type'), response.headers.get('access-control-allow-origin')]).toEqual(
    ['application/x-tgsticker', '*'],
  );
  expect(JSON.parse(gunzipSync(await response.bytes()).toString())).toMatchObject({ w: 512, h: 512 });
});

test('a pack can be changed only by its owner, and is deleted for everyone, but its images remain', async () => {
  const pack = await callApi(eva, 'POST /stickers/packs', { title: 'Мои' });
  expect(pack).toEqual({ id: expect.any(String), title: 'Мои', stickers: [], stickerCount: 0, isOwn: true });
  const path = `/stickers/packs/${pack.id}`;
  const sticker = await callApi(eva, `POST ${path}/stickers`, { image: png, emojis: '🌄😀' });
  expect(sticker).toMatchObject({
    packId: pack.id,
    width: 64,
    height: 64,
    mime: 'image/png',
    emojis: '🌄😀',
  });

  const countSearchResults = async (user: ApiUser) =>
    (await callApi(user, `GET /stickers/search?q=${encodeURIComponent('🌄')}`)).length;
  expect([await countSearchResults(eva), await countSearchResults(marina)]).toEqual([1, 0]);
  expect(getTitles(await callApi(marina, 'GET /stickers/packs/catalog'))).not.toContain('Мои');
  expect(await callApi(marina, `GET ${path}`)).toMatchObject({ stickerCount: 1, isOwn: false });
  await callApi(marina, `POST ${path}/install`);
  for (const [method, url, body] of [
    ['POST', `${path}/stickers`, { image: png, emojis: '😀' }],
    ['DELETE', `/stickers/${sticker.id}`],
    ['DELETE', path],
  ] as const) {
    expect((await marina.call(method, url, body)).status).toBe(403);
  }

  const loadImage = async (id: string) => {
    const response = await fetch(`${server.url}/stickers/file/${id}`);
    return [response.status, response.headers.get('content-type'), (await response.bytes()).length];
  };
  const expected = [200, 'image/png', Buffer.from(png, 'base64').length];
  await callApi(eva, `DELETE /stickers/${sticker.id}`);
  expect([await countSearchResults(eva), (await callApi(eva, `GET ${path}`)).stickers]).toEqual([0, []]);
  expect(await loadImage(sticker.id)).toEqual(expected);

  const other = await callApi(eva, `POST ${path}/stickers`, { image: png, emojis: '🌄' });
  await callApi(eva, `DELETE ${path}`);
  for (const user of [eva, marina]) {
    expect(getTitles(await callApi(user, 'GET /stickers/packs/mine'))).not.toContain('Мои');
    expect((await user.call('GET', path)).status).toBe(404);
  }
  expect([await countSearchResults(eva), await countSearchResults(marina)]).toEqual([0, 0]);
  expect(await loadImage(other.id)).toEqual(expected);
});

const webp = readFileSync(path.join(import.meta.dirname, '../demo/animated/stickers/1-1.webp'));
test.each([
  ['a WebP image', 200, webp],
  ['half a WebP image', 400, webp.subarray(0, webp.length / 2)],
  ['half a PNG image', 400, Buffer.from(png, 'base64').subarray(0, 500)],
  ['an HTML page', 400, Buffer.from('<!doctype html><script>alert(1)</script>')],
  ['a tiny WebP file with larger dimensions than any sticker', 400, createSolidWebp(4096)],
  ['a single byte', 400, Buffer.from('x')],
])('uploading %s as a sticker returns %i', async (_what, status, bytes) => {
  const pack = await callApi(eva, 'POST /stickers/packs', { title: 'Проба' });
  const body = { image: bytes.toString('base64'), emojis: '😀' };
  expect((await eva.call('POST', `/stickers/packs/${pack.id}/stickers`, body)).status).toBe(status);
});

test('recent stickers belong to one account and are replaced as a whole', async () => {
  const items = [{ id: 'a', url: 'https://media.gifs.example/a.webp', width: 10, height: 10 }];
  await callApi(eva, 'PUT /stickers/recent', { items });
  expect([await callApi(eva, 'GET /stickers/recent'), await callApi(marina, 'GET /stickers/recent')]).toEqual(
    [items, []],
  );
  await callApi(eva, 'PUT /stickers/recent', { items: [] });
  expect(await callApi(eva, 'GET /stickers/recent')).toEqual([]);
});

test('GIFs are found by Russian and English words, page by page, and load without an external host', async () => {
  const first = await callApi(eva, 'GET /gifs/featured?');
  const rest = await callApi(eva, `GET /gifs/featured?pos=${first.next}`);
  expect([new Set([...first.results, ...rest.results].map(({ id }) => id)).size, rest.next]).toEqual([
    20,
    null,
  ]);
  for (const word of ['ПРИВ', 'hello']) {
    const { results } = await callApi(eva, `GET /gifs/search?q=${encodeURIComponent(word)}`);
    expect(results[0]).toMatchObject({ title: 'Привет' });
  }
  expect((await callApi(eva, 'GET /gifs/stickers?q=fire')).results).toHaveLength(1);

  const loadMedia = async (address: string) => {
    const response = await fetch(`${server.url}/gifs/media?u=${encodeURIComponent(address)}`);
    return [response.status, response.headers.get('content-type')?.split(';')[0]];
  };
  expect(await loadMedia(first.results[0].gifUrl)).toEqual([200, 'image/webp']);
  expect(await loadMedia('https://cdn.media.gifs.example/unknown.webp')).toEqual([404, 'application/json']);
  for (const address of [
    'https://tracker.example/a.png',
    'http://media.gifs.example/gifs/1.webp',
    'https://127.0.0.1/',
    'x',
  ]) {
    expect([address, ...(await loadMedia(address))]).toEqual([address, 403, 'application/json']);
  }
  expect((await fetch(`${server.url}/emoji/1f600/512.webp`)).status).toBe(200);
  expect(await (await fetch(`${server.url}/emoji/2764_fe0f/lottie.json`)).json()).toMatchObject({ w: 512 });
  expect((await fetch(`${server.url}/emoji/1f4a9/512.webp`)).status).toBe(404);
});
