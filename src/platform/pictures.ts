import { File } from 'expo-file-system';
import { ImageManipulator, SaveFormat, type SaveOptions } from 'expo-image-manipulator';
import { Image } from 'react-native';
import type { Picture, PictureSize, PictureWish } from './pictures-types';

/** Null when it is no picture. */
export const pictureSize = (uri: string): Promise<PictureSize | null> => Image.getSize(uri).catch(() => null);

async function save(uri: string, { width, height, quality }: PictureWish, options: SaveOptions) {
  const context = ImageManipulator.manipulate(uri);
  if (width || height) context.resize({ width, height });
  const image = await context.renderAsync();
  return image.saveAsync({ compress: quality, format: SaveFormat.JPEG, ...options });
}

async function saveAsText(uri: string, wish: PictureWish, format: SaveFormat): Promise<string | null> {
  const { uri: file, base64 } = await save(uri, wish, { base64: true, format });
  new File(file).delete();
  return base64 ?? null;
}

/** A JPEG of the picture in a file of its own. */
export const encodePicture = (uri: string, wish: PictureWish): Promise<Picture> => save(uri, wish, {});

/** For small pictures that travel inside a text. */
export const encodePictureAsText = (uri: string, wish: PictureWish): Promise<string | null> =>
  saveAsText(uri, wish, SaveFormat.JPEG);

/** A PNG of the square that was chosen with `pickSquarePicture`, in base64. */
export const encodeSquareAsText = (uri: string, side: number): Promise<string | null> =>
  saveAsText(uri, { width: side, quality: 1 }, SaveFormat.PNG);
