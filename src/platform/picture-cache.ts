import { Image } from 'expo-image';

/** Fetches pictures before they are shown. */
export async function prefetchPictures(addresses: string[]): Promise<void> {
  await Image.prefetch(addresses, 'disk');
}

/** Where the system's library keeps what pictures it has fetched. */
export const PICTURE_CACHE_FOLDER = 'image_manager_disk_cache';

export async function clearPictureCache(): Promise<void> {
  await Image.clearDiskCache();
}
