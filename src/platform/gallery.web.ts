import type { GalleryAsset } from './gallery-types';

/**
 * Browsers have no gallery. The page that displays all controls provides one, to show what phones display.
 */
let demoAssets: GalleryAsset[] = [];

export function setDemoGallery(assets: GalleryAsset[]) {
  demoAssets = assets;
}

export const isGalleryAvailable = (): boolean => demoAssets.length > 0;

export const hasGalleryPage = isGalleryAvailable;

export const ensureGalleryPermission = async (): Promise<boolean> => isGalleryAvailable();

export const canSeeWholeGallery = async (): Promise<boolean> => true;

export const readNewestAssets = async (offset: number, limit: number): Promise<(GalleryAsset | null)[]> =>
  demoAssets.slice(offset, offset + limit);

export async function addToGallery(_uri: string, _albumName?: string): Promise<void> {
  throw new Error('browsers have no gallery');
}
