import { Image } from 'expo-image';

export async function prefetchPictures(urls: string[]): Promise<void> {
  await Image.prefetch(urls, 'disk');
}

/** The folder in which the system's image library keeps downloaded images. */
export const IMAGE_CACHE_FOLDER = 'image_manager_disk_cache';

export async function clearImageCache(): Promise<void> {
  await Image.clearDiskCache();
}
