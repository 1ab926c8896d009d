import { File, Paths } from 'expo-file-system';
import {
  ImageManipulator,
  type ImageManipulatorContext,
  type ImageRef,
  SaveFormat,
} from 'expo-image-manipulator';
import { Image } from 'react-native';
import type { Painting, Picture, PictureArea, PictureSize, PictureWish } from './pictures-types';
import { randomUuid } from './random';
import { openSource } from './stored-files';

/** Loaded on demand, because its engine is large. */
const painter = (): typeof import('./picture-painter') => require('./picture-painter');

/** Rejects if the file is not an image. */
export const getImageSize = (uri: string): Promise<PictureSize> => Image.getSize(uri);

type Format = 'HEIF' | 'PNG' | 'GIF' | 'WEBP';

/**
 * Detects the format by the first bytes, because other apps may name the file incorrectly. Returns null for
 * any other format, or if the file cannot be read.
 */
async function formatOf(uri: string): Promise<Format | null> {
  if (!/^(?:file|content):/.test(uri)) return null;
  const source = await openSource(uri).catch(() => null);
  if (!source) return null;
  try {
    const start = String.fromCharCode(...(await source.read(0, 12)));
    if (start.startsWith('\x89PNG')) return 'PNG';
    if (start.startsWith('GIF8')) return 'GIF';
    if (/^RIFF.{4}WEBP$/s.test(start)) return 'WEBP';
    return /^.{4}ftyp(?:hei|hev|mif|msf|avi)/s.test(start) ? 'HEIF' : null;
  } catch {
    return null; // some apps only let their files be read sequentially
  } finally {
    await source.close();
  }
}

const mayBeTransparent = async (uri: string) => /PNG|GIF|WEBP/.test((await formatOf(uri)) ?? '');

/** Saves the image as a separate JPEG file. */
async function saveAsJpeg(image: ImageRef, quality: number, isTransparent: boolean): Promise<Picture> {
  if (!isTransparent) return image.saveAsync({ compress: quality, format: SaveFormat.JPEG });
  const picture = await image.saveAsync({ format: SaveFormat.PNG });
  try {
    const text = await painter().paintOnWhite(picture, quality);
    return { ...picture, uri: await saveBase64(text, 'jpg') };
  } finally {
    deletePicture(picture.uri);
  }
}

async function textOf({ uri }: Picture): Promise<string> {
  const text = await new File(uri).base64();
  deletePicture(uri);
  return text;
}

async function resized(uri: string, { width, height }: Omit<PictureWish, 'quality'>): Promise<ImageRef> {
  // The full image may take more memory than a phone gives a single app.
  const context = ImageManipulator.manipulate(uri, { maxWidth: width, maxHeight: height });
  if (width || height) context.resize({ width, height });
  return context.renderAsync();
}

/** Saves a copy of the image as a JPEG file. */
export const encodePicture = async (uri: string, wish: PictureWish): Promise<Picture> =>
  saveAsJpeg(await resized(uri, wish), wish.quality, await mayBeTransparent(uri));

/** For small images that are embedded in a text. */
export const encodePictureAsText = async (uri: string, wish: PictureWish): Promise<string | null> =>
  textOf(await encodePicture(uri, wish));

/** Returns the square chosen with `pickSquarePicture` as a PNG in base64. */
export const encodeSquareAsText = async (uri: string, side: number): Promise<string | null> =>
  textOf(await (await resized(uri, { width: side })).saveAsync({ format: SaveFormat.PNG }));

/** Returns one part of the image as JPEGs in several sizes, in base64. */
export async function encodePartAsTexts(uri: string, area: PictureArea, wishes: PictureWish[]) {
  const isTransparent = await mayBeTransparent(uri);
  const part = await ImageManipulator.manipulate(uri).crop(originOf(area)).renderAsync();
  const texts: string[] = [];
  for (const { width, height, quality } of wishes) {
    const image = await ImageManipulator.manipulate(part).resize({ width, height }).renderAsync();
    texts.push(await textOf(await saveAsJpeg(image, quality, isTransparent)));
  }
  return texts;
}

/** Converts HEIF photos, which the painter cannot read. */
export async function openForEditing(uri: string): Promise<Picture> {
  if ((await formatOf(uri)) === 'HEIF') return saveAsJpeg(await resized(uri, {}), 0.95, false);
  return { uri, ...(await getImageSize(uri)) };
}

const originOf = ({ x, y, width, height }: PictureArea) => ({ originX: x, originY: y, width, height });

async function saveAsPng(context: ImageManipulatorContext): Promise<Picture> {
  const image = await context.renderAsync();
  return image.saveAsync({ format: SaveFormat.PNG });
}

export const cutPicture = (uri: string, area: PictureArea) =>
  saveAsPng(ImageManipulator.manipulate(uri).crop(originOf(area)));

/** Rotates the image by 90° to the left. */
export const turnPicture = (uri: string) => saveAsPng(ImageManipulator.manipulate(uri).rotate(-90));

/** Returns a strongly blurred copy with a longer side of 640 pixels, scaled up from a tiny one. */
export async function blurPicture(uri: string, { width, height }: PictureSize) {
  const context = ImageManipulator.manipulate(uri);
  for (const side of [28, 120, 640]) context.resize(width >= height ? { width: side } : { height: side });
  const image = await context.renderAsync();
  return (await image.saveAsync({ compress: 0.8, format: SaveFormat.JPEG })).uri;
}

/** Returns a PNG of the given size, with everything that is painted over the image. */
export async function paintPicture(
  picture: Picture,
  size: PictureSize,
  painting: Painting,
): Promise<Picture> {
  return saveBase64Png(await painter().paintAsBase64(picture, size, painting));
}

/** `text` is a PNG in base64, without the prefix of a data URL. */
export async function saveBase64Png(text: string): Promise<Picture> {
  const uri = await saveBase64(text, 'png');
  return { uri, ...(await getImageSize(uri)) };
}

async function saveBase64(text: string, ending: string): Promise<string> {
  const file = new File(Paths.cache, `edited-${randomUuid()}.${ending}`);
  await file.write(text, { encoding: 'base64' });
  return file.uri;
}

/** For images created here that are no longer displayed. */
export function deletePicture(uri: string) {
  const file = new File(uri);
  if (file.exists) file.delete();
}
