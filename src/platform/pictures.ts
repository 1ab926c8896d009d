import { File, Paths } from 'expo-file-system';
import {
  ImageManipulator,
  type ImageManipulatorContext,
  SaveFormat,
  type SaveOptions,
} from 'expo-image-manipulator';
import { Image } from 'react-native';
import type { Painting, Picture, PictureArea, PictureSize, PictureWish } from './pictures-types';

/** Fails when it is no picture. */
export const getImageSize = (uri: string): Promise<PictureSize> => Image.getSize(uri);

async function save(uri: string, { width, height, quality }: PictureWish, options: SaveOptions) {
  const context = ImageManipulator.manipulate(uri);
  if (width || height) context.resize({ width, height });
  const image = await context.renderAsync();
  return image.saveAsync({ compress: quality, format: SaveFormat.JPEG, ...options });
}

async function saveAsText(uri: string, wish: PictureWish, format: SaveFormat): Promise<string | null> {
  const { uri: file, base64 } = await save(uri, wish, { base64: true, format });
  deletePicture(file);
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

/** JPEGs of one part of the picture in several sizes, in base64. */
export async function encodePartAsTexts(uri: string, area: PictureArea, wishes: PictureWish[]) {
  const part = await ImageManipulator.manipulate(uri).crop(originOf(area)).renderAsync();
  const texts: string[] = [];
  for (const { width, height, quality } of wishes) {
    const image = await ImageManipulator.manipulate(part).resize({ width, height }).renderAsync();
    const options = { compress: quality, format: SaveFormat.JPEG, base64: true };
    const { uri: file, base64 } = await image.saveAsync(options);
    deletePicture(file);
    if (!base64) throw new Error('the picture could not be encoded');
    texts.push(base64);
  }
  return texts;
}

const originOf = ({ x, y, width, height }: PictureArea) => ({ originX: x, originY: y, width, height });

async function saveAsPng(context: ImageManipulatorContext): Promise<Picture> {
  const image = await context.renderAsync();
  return image.saveAsync({ format: SaveFormat.PNG });
}

export const cutPicture = (uri: string, area: PictureArea) =>
  saveAsPng(ImageManipulator.manipulate(uri).crop(originOf(area)));

/** A quarter to the left. */
export const turnPicture = (uri: string) => saveAsPng(ImageManipulator.manipulate(uri).rotate(-90));

/** A strongly blurred copy with a longer side of 640 pixels: a tiny one, blown up again. */
export async function blurPicture(uri: string, { width, height }: PictureSize) {
  const context = ImageManipulator.manipulate(uri);
  for (const side of [28, 120, 640]) context.resize(width >= height ? { width: side } : { height: side });
  const image = await context.renderAsync();
  return (await image.saveAsync({ compress: 0.8, format: SaveFormat.JPEG })).uri;
}

/** A PNG of the given size with all that lies over the picture. */
export async function paintPicture(
  picture: Picture,
  size: PictureSize,
  painting: Painting,
): Promise<Picture> {
  const { paintAsBase64 } = await import('./picture-painter');
  return saveBase64Png(await paintAsBase64(picture, size, painting));
}

/** Of a PNG in base64, without the words before it. */
export async function saveBase64Png(text: string): Promise<Picture> {
  const file = new File(Paths.cache, `edited-${Date.now()}.png`);
  await file.write(text, { encoding: 'base64' });
  return { uri: file.uri, ...(await getImageSize(file.uri)) };
}

/** For pictures made here that nobody will see again. */
export function deletePicture(uri: string) {
  const file = new File(uri);
  if (file.exists) file.delete();
}
