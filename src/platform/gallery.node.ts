import type { GalleryAsset } from './gallery-types';

/** Tests have no gallery. */
export const isGalleryAvailable = (): boolean => false;

export const hasGalleryPage = isGalleryAvailable;

export const ensureGalleryPermission = async (): Promise<boolean> => false;

export const canSeeWholeGallery = async (): Promise<boolean> => true;

export const readNewestAssets = async (
  _offset: number,
  _limit: number,
): Promise<(GalleryAsset | null)[]> => [];

export async function addToGallery(_uri: string, _albumName?: string): Promise<void> {
  throw new Error('the gallery is not available in tests');
}
