import { Image } from 'expo-image';

/** Fetches pictures before they are shown. */
export async function prefetchPictures(addresses: string[]): Promise<void> {
  await Image.prefetch(addresses, 'disk');
}
