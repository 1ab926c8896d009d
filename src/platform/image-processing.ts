import { File, Paths } from 'expo-file-system';
import {
  ImageManipulator,
  type ImageManipulatorContext,
  type ImageRef,
  SaveFormat,
} from 'expo-image-manipulator';
import { Image } from 'react-native';
import type { ImageArea, ImageDimensions, ImageEncodeOptions, ImageFile, ImageLayers } from './image-types';
import { randomUuid } from './random';
import { openSource } from './stored-files';

/** Loaded on demand, because its engine is large. */
const loadRenderer = (): typeof import('./image-renderer') => require('./image-renderer');

/** Rejects if the file is not an image. */
export const getImageSize = (uri: string): Promise<ImageDimensions> => Image.getSize(uri);

type Format = 'HEIF' | 'PNG' | 'GIF' | 'WEBP';

/**
 * Detects the format by the first bytes, because other apps may name the file incorrectly. Returns null for
 * any other format, or if the file cannot be read.
 */
async function detectFormat(uri: string): Promise<Format | null> {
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

const mayBeTransparent = async (uri: string) => /PNG|GIF|WEBP/.test((await detectFormat(uri)) ?? '');

/** Saves the image as a separate JPEG file. */
async function saveAsJpeg(image: ImageRef, quality: number, isTransparent: boolean): Promise<ImageFile> {
  if (!isTransparent) return image.saveAsync({ compress: quality, format: SaveFormat.JPEG });
  const png = await image.saveAsync({ format: SaveFormat.PNG });
  try {
    const base64 = await loadRenderer().paintOnWhite(png, quality);
    return { ...png, uri: await saveBase64(base64, 'jpg') };
  } finally {
    deleteImage(png.uri);
  }
}

/** Returns the content of the file and deletes it. */
async function moveToBase64({ uri }: ImageFile): Promise<string> {
  const base64 = await new File(uri).base64();
  deleteImage(uri);
  return base64;
}

async function resize(
  uri: string,
  { width, height }: Omit<ImageEncodeOptions, 'quality'>,
): Promise<ImageRef> {
  // The full image may take more memory than a phone gives a single app.
  const context = ImageManipulator.manipulate(uri, { maxWidth: width, maxHeight: height });
  if (width || height) context.resize({ width, height });
  return context.renderAsync();
}

/** Saves a copy of the image as a JPEG file. */
export const encodeImage = async (uri: string, options: ImageEncodeOptions): Promise<ImageFile> =>
  saveAsJpeg(await resize(uri, options), options.quality, await mayBeTransparent(uri));

/** For small images that are embedded in a text. */
export const encodeImageAsBase64 = async (uri: string, options: ImageEncodeOptions): Promise<string | null> =>
  moveToBase64(await encodeImage(uri, options));

/** Returns the square chosen with `pickSquareImage` as a PNG in base64. */
export const encodeSquareAsBase64 = async (uri: string, side: number): Promise<string | null> =>
  moveToBase64(await (await resize(uri, { width: side })).saveAsync({ format: SaveFormat.PNG }));

/** Returns one part of the image as JPEGs in several sizes, in base64. */
export async function encodeAreaAsBase64(uri: string, area: ImageArea, outputs: ImageEncodeOptions[]) {
  const isTransparent = await mayBeTransparent(uri);
  const part = await ImageManipulator.manipulate(uri).crop(toCropRect(area)).renderAsync();
  const texts: string[] = [];
  for (const { width, height, quality } of outputs) {
    const image = await ImageManipulator.manipulate(part).resize({ width, height }).renderAsync();
    texts.push(await moveToBase64(await saveAsJpeg(image, quality, isTransparent)));
  }
  return texts;
}

/** Converts HEIF photos, which `renderEditedImage` cannot read. */
export async function openForEditing(uri: string): Promise<ImageFile> {
  if ((await detectFormat(uri)) === 'HEIF')
    return saveAsJpeg(await resize(uri, {}), 0.95, /* isTransparent */ false);
  return { uri, ...(await getImageSize(uri)) };
}

const toCropRect = ({ x, y, width, height }: ImageArea) => ({ originX: x, originY: y, width, height });

async function saveAsPng(context: ImageManipulatorContext): Promise<ImageFile> {
  const image = await context.renderAsync();
  return image.saveAsync({ format: SaveFormat.PNG });
}

export const cropImage = (uri: string, area: ImageArea) =>
  saveAsPng(ImageManipulator.manipulate(uri).crop(toCropRect(area)));

/** Rotates the image by 90° to the left. */
export const rotateImage = (uri: string) => saveAsPng(ImageManipulator.manipulate(uri).rotate(-90));

/** Returns a strongly blurred copy with a longer side of 640 pixels, scaled up from a tiny one. */
export async function blurImage(uri: string, { width, height }: ImageDimensions) {
  const context = ImageManipulator.manipulate(uri);
  for (const side of [28, 120, 640]) context.resize(width >= height ? { width: side } : { height: side });
  const image = await context.renderAsync();
  return (await image.saveAsync({ compress: 0.8, format: SaveFormat.JPEG })).uri;
}

/** Returns a PNG of the given size, with everything that is painted over the image. */
export async function renderEditedImage(
  source: ImageFile,
  size: ImageDimensions,
  layers: ImageLayers,
): Promise<ImageFile> {
  return saveBase64Png(await loadRenderer().paintAsBase64(source, size, layers));
}

/** Saves a PNG. `base64` has no data URL prefix. */
export async function saveBase64Png(base64: string): Promise<ImageFile> {
  const uri = await saveBase64(base64, 'png');
  return { uri, ...(await getImageSize(uri)) };
}

async function saveBase64(base64: string, extension: string): Promise<string> {
  const file = new File(Paths.cache, `edited-${randomUuid()}.${extension}`);
  await file.write(base64, { encoding: 'base64' });
  return file.uri;
}

/** For images created here that are no longer displayed. */
export function deleteImage(uri: string) {
  const file = new File(uri);
  if (file.exists) file.delete();
}
