import type { Picture, PictureSize, PictureWish } from './pictures-types';

export async function pictureSize(_uri: string): Promise<PictureSize | null> {
  return null;
}

/** Nothing draws pictures in a test. */
export async function encodePicture(_uri: string, _wish: PictureWish): Promise<Picture> {
  throw new Error('no pictures here');
}

export async function encodePictureAsText(_uri: string, _wish: PictureWish): Promise<string | null> {
  return null;
}

export async function encodeSquareAsText(_uri: string, _side: number): Promise<string | null> {
  return null;
}
