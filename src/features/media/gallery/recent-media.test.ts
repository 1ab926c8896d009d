import { expect, test, vi } from 'vitest';
import type { GalleryAsset } from '@/platform/gallery-types';
import { loadRecentMedia } from './recent-media';

let gallery: (GalleryAsset | null)[] = [];
const onRead = vi.fn();
vi.mock('@/platform/gallery', () => ({
  isGalleryAvailable: () => true,
  ensureGalleryPermission: async () => true,
  readNewestAssets: async (offset: number, limit: number) => {
    onRead(offset);
    return gallery.slice(offset, offset + limit);
  },
}));

const asset = (fields: Partial<GalleryAsset>): GalleryAsset => ({
  id: '1',
  uri: 'file:///1',
  name: null,
  isVideo: false,
  width: null,
  height: null,
  durationMs: null,
  ...fields,
});

test('unreadable photos do not hide others or shorten a page', async () => {
  // Every third photo cannot be read.
  gallery = Array.from({ length: 30 }, (_, index) => (index % 3 ? asset({ id: String(index) }) : null));
  const ids: string[] = [];
  for (;;) {
    const page = await loadRecentMedia(6, ids.length);
    ids.push(...page.map(({ id }) => id));
    if (page.length < 6) break;
  }
  expect(ids).toEqual(gallery.flatMap((item) => item?.id ?? []));
  // Continues from the last offset instead of scanning from the start again.
  expect(onRead.mock.lastCall).toEqual([27]);
});

test.each<[Partial<GalleryAsset>, object]>([
  [
    { isVideo: true, name: 'clip.MOV', durationMs: 1499 },
    { mime: 'video/quicktime', durationSeconds: 1 },
  ],
  [
    { isVideo: true, name: 'png', durationMs: 1500 },
    { mime: 'video/mp4', durationSeconds: 2 },
  ],
  [{ isVideo: true }, { mime: 'video/mp4', name: 'video.mp4', durationSeconds: null }],
  [
    { name: 'scan.HEIF', durationMs: 0 },
    { mime: 'image/heic', durationSeconds: null },
  ],
  [{ name: 'png' }, { mime: 'image/png' }],
  [{}, { mime: 'image/jpeg', name: 'photo.jpg', kind: 'image' }],
])('%j is listed as %j', async (fields, item) => {
  gallery = [asset(fields)];
  expect(await loadRecentMedia(1)).toEqual([expect.objectContaining(item)]);
});
