import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { bytesToBase64 } from '@/crypto/encoding';
import { cachePath, deleteFile, fileExists, listFolder, readText, writeText } from '@/platform/files';
import type { VideoFrame } from '@/platform/video-frame-types';
import { ensureVideoPoster, getCachedVideoPosterSync } from './video-posters';

const takeVideoFrame = vi.hoisted(() => vi.fn<(uri: string) => Promise<VideoFrame | null>>());
vi.mock('@/platform/video-frame', () => ({ takeVideoFrame }));

const FRAME: VideoFrame = {
  jpegB64: bytesToBase64(new Uint8Array([1, 2, 3])),
  width: 720,
  height: 405,
  durationSeconds: 12.5,
  hasSound: true,
};

const restart = () => setActiveAccountScope(`anna ${Math.random()}`);
const imagePath = (key: string) => cachePath(`video-posters/${key}.jpg`);
const detailsPath = (key: string) => cachePath(`video-posters/${key}.json`);

beforeEach(() => {
  takeVideoFrame.mockReset().mockResolvedValue(FRAME);
  restart();
});

test('a poster is created once, and found again after a restart', async () => {
  const [first, second] = await Promise.all([
    ensureVideoPoster('a', 'v', 1),
    ensureVideoPoster('a', 'v', 1.2),
  ]);
  expect(first).toMatchObject({ durationSeconds: 12.5, aspect: 720 / 405 });
  expect(second).toBe(first);
  expect(getCachedVideoPosterSync('a')).toBe(first);
  expect(await readText(detailsPath('a'))).toBe(`{"durationSeconds":12.5,"aspect":${720 / 405}}`);

  restart();
  expect(getCachedVideoPosterSync('a')).toEqual(first);
  expect(await ensureVideoPoster('a', 'v', 1)).toEqual(first);
  expect(takeVideoFrame).toHaveBeenCalledTimes(1);
});

test('a poster with a missing file or damaged details is created again', async () => {
  await ensureVideoPoster('b', 'v', 1);
  await deleteFile(imagePath('b'));
  expect(getCachedVideoPosterSync('b')).toBeNull();
  await ensureVideoPoster('b', 'v', 1);
  restart();
  await writeText(detailsPath('b'), '{"durationSe');
  await ensureVideoPoster('b', 'v', 1);
  expect(takeVideoFrame).toHaveBeenCalledTimes(3);
});

test('posters are created one at a time, and one that fails does not block the others', async () => {
  const order: string[] = [];
  takeVideoFrame.mockImplementation(async (uri) => {
    order.push(`${uri} starts`);
    await new Promise((resolve) => setTimeout(resolve, 5));
    order.push(`${uri} finishes`);
    if (uri === 'broken') throw new Error('video frame timed out');
    return FRAME;
  });
  const posters = await Promise.all([
    ensureVideoPoster('c', 'broken', 1),
    ensureVideoPoster('d', 'whole', 1),
  ]);
  expect(posters).toEqual([null, expect.objectContaining({ durationSeconds: 12.5 })]);
  expect(order).toEqual(['broken starts', 'broken finishes', 'whole starts', 'whole finishes']);
});

test.each(['../../account', 'a/b', '', 'recent-../x'])('the key %j is rejected', async (key) => {
  const filesBefore = listFolder(cachePath(''));
  expect(await ensureVideoPoster(key, 'v', 1)).toBeNull();
  expect(listFolder(cachePath(''))).toEqual(filesBefore);
  expect(takeVideoFrame).not.toHaveBeenCalled();
});

test('recent files with any name have posters', async () => {
  expect(await ensureVideoPoster('recent-Море 100%.mp4', 'v', 1)).not.toBeNull();
  expect(fileExists(imagePath('recent-Море 100%.mp4'))).toBe(true);
});
