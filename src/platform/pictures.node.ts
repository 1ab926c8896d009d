import type { Picture, PictureWish } from './pictures-types';

/** Nothing draws pictures in a test. */
export async function encodePicture(_uri: string, _wish: PictureWish): Promise<Picture> {
  throw new Error('no pictures here');
}

export async function encodePictureAsText(_uri: string, _wish: PictureWish): Promise<string | null> {
  return null;
}
