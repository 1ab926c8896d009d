import { afterEach, expect, test, vi } from 'vitest';
import { deleteFile } from '@/platform/files';
import { settings } from '@/settings';
import { cachedLottie, isLottieSticker, loadLottie } from './lottie-loading';

const TGS = 'application/x-tgsticker';
const file = (id: string) => `${settings.apiBaseUrl}/stickers/file/${id}`;

afterEach(() => vi.unstubAllGlobals());

function serve(respond: () => Response) {
  const fetch = vi.fn(async () => respond());
  vi.stubGlobal('fetch', fetch);
  return fetch;
}

test.each([
  [TGS, file('1'), true],
  [null, file('1.TGS?v=2'), true],
  [null, file('1.tgs#top'), false],
  ['image/webp', file('1'), false],
  [TGS, 'https://elsewhere.example/stickers/file/1.tgs', false],
  [TGS, `${settings.apiBaseUrl}/gifs/media?u=1.tgs`, false],
])('%s at %s is an animation: %s', (mime, url, isAnimation) => {
  expect(isLottieSticker(mime, url)).toBe(isAnimation);
});

test('stickers with the same URL share one download, and a failed download is retried', async () => {
  const failing = serve(() => new Response('', { status: 404 }));
  await expect(Promise.all([loadLottie(file('a')), loadLottie(file('a'))])).rejects.toThrow('404');
  expect(failing).toHaveBeenCalledTimes(1);
  const fetch = serve(() => new Response('{"layers":[]}'));
  const [one, other] = await Promise.all([loadLottie(file('a')), loadLottie(file('a'))]);
  expect(one).toBe(other);
  expect(fetch).toHaveBeenCalledTimes(1);
});

test('an animation whose file was cleared is loaded again', async () => {
  const fetch = serve(() => new Response('{"layers":[]}'));
  const animation = await loadLottie(file('cleared'));
  await deleteFile(String(animation));
  expect(cachedLottie(file('cleared'))).toBeUndefined();
  expect(await loadLottie(file('cleared'))).toBe(animation);
  expect(cachedLottie(file('cleared'))).toBe(animation);
  expect(fetch).toHaveBeenCalledTimes(2);
});

test('the cache drops the animation that was loaded first', async () => {
  serve(() => new Response('{"layers":[]}'));
  for (let index = 0; index <= 120; index += 1) await loadLottie(file(`many-${index}`));
  expect(cachedLottie(file('many-0'))).toBeUndefined();
  expect(cachedLottie(file('many-1'))).toBeDefined();
  expect(cachedLottie(file('many-120'))).toBeDefined();
});
