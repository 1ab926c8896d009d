/** Tests display no images. */
export async function prefetchPictures(_urls: string[]): Promise<void> {}

export const IMAGE_CACHE_FOLDER = 'image_manager_disk_cache';

export async function clearImageCache(): Promise<void> {}
