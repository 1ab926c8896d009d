import { File } from 'expo-file-system';
import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import { Image } from 'react-native';
import type { Picture, PictureSize, PictureWish } from './pictures-types';

/** Null when it is no picture. */
export const pictureSize = (uri: string): Promise<PictureSize | null> => Image.getSize(uri).catch(() => null);

async function save(uri: string, { width, height, quality }: PictureWish, base64: boolean) {
  const context = ImageManipulator.manipulate(uri);
  if (width || height) context.resize({ width, height });
  const image = await context.renderAsync();
  return image.saveAsync({ base64, compress: quality, format: SaveFormat.JPEG });
}

/** A JPEG of the picture in a file of its own. */
export const encodePicture = (uri: string, wish: PictureWish): Promise<Picture> => save(uri, wish, false);

/** For small pictures that travel inside a text. */
export async function encodePictureAsText(uri: string, wish: PictureWish): Promise<string | null> {
  const { uri: file, base64 } = await save(uri, wish, true);
  new File(file).delete();
  return base64 ?? null;
}
