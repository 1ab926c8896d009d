import type { Painting, Picture, PictureArea, PictureSize, PictureWish } from './pictures-types';

/** Tests cannot process images. */
const fail = async (): Promise<never> => {
  throw new Error('images cannot be processed in tests');
};

export const getImageSize: (uri: string) => Promise<PictureSize> = fail;
export const openForEditing: (uri: string) => Promise<Picture> = fail;
export const encodePicture: (uri: string, wish: PictureWish) => Promise<Picture> = fail;
export const encodePictureAsText = async (_uri: string, _wish: PictureWish): Promise<string | null> => null;
export const encodeSquareAsText = async (_uri: string, _side: number): Promise<string | null> => null;
export const encodePartAsTexts: (uri: string, area: PictureArea, wishes: PictureWish[]) => Promise<string[]> =
  fail;
export const cutPicture: (uri: string, area: PictureArea) => Promise<Picture> = fail;
export const turnPicture: (uri: string) => Promise<Picture> = fail;
export const blurPicture: (uri: string, size: PictureSize) => Promise<string> = fail;
export const paintPicture: (picture: Picture, size: PictureSize, painting: Painting) => Promise<Picture> =
  fail;
export const saveBase64Png: (text: string) => Promise<Picture> = fail;
export function deletePicture(_uri: string) {}
