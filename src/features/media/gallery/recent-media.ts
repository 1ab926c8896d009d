import type { GalleryItem, PickedMedia } from '@/model/types/media';
import { isGalleryAvailable, readNewestAssets } from '@/platform/gallery';
import type { GalleryAsset } from '@/platform/gallery-types';
import { createDevLogger } from '@/tools/dev-logger';

export { ensureGalleryPermission, isGalleryAvailable } from '@/platform/gallery';

const log = createDevLogger('gallery');

const VIDEO_TYPES: Record<string, string> = {
  mov: 'video/quicktime',
  webm: 'video/webm',
  '3gp': 'video/3gpp',
  mkv: 'video/x-matroska',
};
const IMAGE_TYPES: Record<string, string> = {
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  heic: 'image/heic',
  heif: 'image/heic',
};

function toGalleryItem({ id, uri, name, isVideo, width, height, durationMs }: GalleryAsset): GalleryItem {
  const extension = (name ?? '').split('.').at(-1)!.toLowerCase();
  const photo = {
    mime: IMAGE_TYPES[extension] ?? 'image/jpeg',
    name: name ?? 'photo.jpg',
    durationSeconds: null,
  };
  const video = {
    mime: VIDEO_TYPES[extension] ?? 'video/mp4',
    name: name ?? 'video.mp4',
    durationSeconds: durationMs === null ? null : Math.round(durationMs / 1000),
  };
  return { id, uri, kind: isVideo ? 'video' : 'image', width, height, ...(isVideo ? video : photo) };
}

/**
 * Offsets in the gallery by the number of readable assets before them. Pages skip unreadable assets, so the
 * two differ.
 */
const offsetByReadableCount = new Map<number, number>([[0, 0]]);

async function readPage(limit: number, offset: number): Promise<GalleryItem[]> {
  if (offset === 0) {
    offsetByReadableCount.clear(); // the gallery may have changed since it was last opened
    offsetByReadableCount.set(0, 0);
  }
  // Starts where the closest earlier page ended, and skips the assets between there and `offset`.
  let readableCount = Math.max(...[...offsetByReadableCount.keys()].filter((count) => count <= offset));
  let assetOffset = offsetByReadableCount.get(readableCount)!;
  const page: GalleryItem[] = [];
  while (page.length < limit) {
    const assets = await readNewestAssets(assetOffset, limit);
    for (const asset of assets) {
      if (page.length === limit) break;
      assetOffset += 1;
      if (!asset) continue;
      if (readableCount >= offset) page.push(toGalleryItem(asset));
      readableCount += 1;
    }
    if (assets.length < limit) break;
  }
  offsetByReadableCount.set(readableCount, assetOffset);
  return page;
}

/** Returns photos and videos, newest first. Returns fewer than `limit` only at the end of the gallery. */
export async function loadRecentMedia(limit: number, offset = 0): Promise<GalleryItem[]> {
  if (!isGalleryAvailable()) return [];
  try {
    return await readPage(limit, offset);
  } catch (error) {
    log('reading the gallery failed', { error: String(error) });
    return [];
  }
}

/** Converts a gallery item to what a message needs. */
export const toPickedMedia = ({ uri, mime, name, kind, width, height }: GalleryItem): PickedMedia => ({
  uri,
  mime,
  name,
  kind,
  width,
  height,
});
