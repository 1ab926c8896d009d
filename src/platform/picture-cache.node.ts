/** Tests display no images. */
export async function prefetchPictures(_addresses: string[]): Promise<void> {}

export const PICTURE_CACHE_FOLDER = 'image_manager_disk_cache';

export async function clearPictureCache(): Promise<void> {}
