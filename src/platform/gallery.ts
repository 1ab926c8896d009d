import { createDevLogger } from '@/tools/dev-logger';
import type { GalleryAsset } from './gallery-types';

type MediaLibrary = typeof import('expo-media-library');

const log = createDevLogger('gallery');

/** Loaded on demand, because it fails in a build without a media library. */
function loadLibrary(): MediaLibrary | null {
  try {
    return require('expo-media-library');
  } catch {
    return null;
  }
}

export const isGalleryAvailable = (): boolean => loadLibrary() !== null;

/** Phones always offer a gallery page, even if only to say that the gallery cannot be read. */
export const hasGalleryPage = (): boolean => true;

/** Returns whether the app may read photos and videos. Asks the user if the system allows it. */
export async function ensureGalleryPermission(): Promise<boolean> {
  const library = loadLibrary();
  if (!library) return false;
  try {
    const permission = await library.getPermissionsAsync(false, ['photo', 'video']);
    if (permission.granted || !permission.canAskAgain) return permission.granted;
    return (await library.requestPermissionsAsync(false, ['photo', 'video'])).granted;
  } catch (error) {
    log('requesting the gallery permission failed', { error: String(error) });
    return false;
  }
}

/**
 * Returns whether the app can see the whole gallery. Android lets users grant access to individual photos and
 * videos, and then does not offer to add more on its own.
 */
export async function canSeeWholeGallery(): Promise<boolean> {
  const permission = await loadLibrary()?.getPermissionsAsync(false, ['photo', 'video']);
  return permission?.accessPrivileges !== 'limited';
}

/** Returns the newest photos and videos first, with null for each one that cannot be read. */
export async function readNewestAssets(offset: number, limit: number): Promise<(GalleryAsset | null)[]> {
  const library = loadLibrary();
  if (!library) return [];
  const { AssetField, MediaType, Query } = library;
  const query = () =>
    new Query().within(AssetField.MEDIA_TYPE, [MediaType.IMAGE, MediaType.VIDEO]).offset(offset).limit(limit);
  const assets = await query()
    .orderBy({ key: AssetField.MODIFICATION_TIME, ascending: false })
    .exe()
    .catch(() => query().exe()); // some galleries cannot sort
  return Promise.all(
    assets.map(async (asset) => {
      const info = await asset.getInfo().catch(() => null); // damaged, or just deleted
      if (!info?.uri) return null;
      return {
        id: info.id,
        uri: info.uri,
        name: info.filename || null,
        isVideo: info.mediaType === MediaType.VIDEO,
        width: info.width || null,
        height: info.height || null,
        durationMs: info.duration,
      };
    }),
  );
}

/** Adds a copy of a file to the gallery, and to an album if a name is given. */
export async function addToGallery(uri: string, albumName?: string): Promise<void> {
  const library = loadLibrary();
  if (!library) throw new Error('this build has no gallery module');
  const asset = await library.Asset.create(uri);
  if (!albumName) return;
  try {
    const album = await library.Album.get(albumName);
    if (album) await album.add(asset);
    else await library.Album.create(albumName, [asset]);
  } catch (error) {
    log('saved, but not added to the album', { error: String(error) });
  }
}
