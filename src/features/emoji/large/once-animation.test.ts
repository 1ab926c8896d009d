import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { cachePath, fileExists, listFolder, readBytes, writeText } from '@/platform/files';
import { buildOnceUri } from './once-animation';

const ORIGINAL = readFileSync(path.resolve('server/demo/animated/emoji/1f600.webp'));
const ORIGINAL_URL = 'https://emoji.example/s/e/notoemoji/latest/1f600/512.webp';
const COPY = cachePath('noto-once-v2/1f600_512_webp_1_0.webp');

afterEach(() => vi.unstubAllGlobals());

function serve(body: Uint8Array | string) {
  const fetch = vi.fn(async () => new Response(body as BodyInit));
  vi.stubGlobal('fetch', fetch);
  return fetch;
}

test('a copy is created once, and recreated if damaged', async () => {
  serve('<html>');
  await expect(buildOnceUri(ORIGINAL_URL, 1, 0)).rejects.toThrow('Invalid WebP');
  expect(fileExists(COPY)).toBe(false);

  const fetch = serve(ORIGINAL);
  const copy = await buildOnceUri(ORIGINAL_URL, 1, 0);
  expect(copy.durationMs).toBeGreaterThan(500);
  expect(await buildOnceUri(ORIGINAL_URL, 1, 0)).toEqual(copy);
  expect(fetch).toHaveBeenCalledTimes(1);

  await writeText(COPY, 'half a pic');
  expect(await buildOnceUri(ORIGINAL_URL, 1, 0)).toEqual(copy);
  expect(fetch).toHaveBeenCalledTimes(2);
  expect((await readBytes(COPY))?.length).toBe(ORIGINAL.length);
  expect(listFolder(cachePath('noto-once-v2'))).toEqual(['1f600_512_webp_1_0.webp']);
});
