import { createFileUrl, getBlobByUrl, revokeFileUrl } from './file-urls';
import type { ImageEditStep, StepRequest } from './image-edit-steps';
import type { ImageArea, ImageDimensions, ImageEncodeOptions, ImageFile, ImageLayers } from './image-types';
import type { ImageWorkerRequest, ImageWorkerResponse } from './image-worker';
import { createWorkerCalls } from './worker-calls';

const callWorker = createWorkerCalls<ImageWorkerResponse>(
  () => new Worker(new URL('./image-worker', window.location.href)),
);

/** Returns the size after applying the EXIF orientation. Rejects if the file is not an image. */
export function getImageSize(uri: string): Promise<ImageDimensions> {
  const image = new Image();
  return new Promise((resolve, reject) => {
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight });
    image.onerror = () => reject(new Error('not an image'));
    image.src = uri;
  });
}

export const openForEditing = async (uri: string): Promise<ImageFile> => ({
  uri,
  ...(await getImageSize(uri)),
});

async function encode(uri: string, options: Omit<ImageWorkerRequest, 'source'>) {
  return callWorker({ ...options, source: await getBlobByUrl(uri) } satisfies ImageWorkerRequest);
}

/** Saves a copy of the image as a JPEG file. */
export async function encodeImage(uri: string, options: ImageEncodeOptions): Promise<ImageFile> {
  const { blob, width = 0, height = 0 } = await encode(uri, options);
  return { uri: createFileUrl(blob!, uri), width, height };
}

/** For small images that are embedded in a text. */
export async function encodeImageAsBase64(uri: string, options: ImageEncodeOptions): Promise<string | null> {
  return (await encode(uri, { ...options, asText: true })).text ?? null;
}

/** Returns the centre of the image as a PNG in base64. */
export async function encodeSquareAsBase64(uri: string, side: number): Promise<string | null> {
  return (await encode(uri, { width: side, quality: 1, asText: true, asSquarePng: true })).text ?? null;
}

/** The keys under which the worker caches decoded images. */
const keys = new WeakMap<Blob, number>();
let lastKey = 0;

function getKey(file: Blob) {
  const key = keys.get(file) ?? ++lastKey;
  keys.set(file, key);
  return key;
}

async function runStep(uri: string, step: ImageEditStep) {
  const source = await getBlobByUrl(uri);
  const resultKey = ++lastKey;
  const response = await callWorker({
    source,
    sourceKey: getKey(source),
    resultKey,
    step,
  } satisfies StepRequest);
  if (response.blob) keys.set(response.blob, resultKey);
  return response;
}

async function editImage(uri: string, step: ImageEditStep): Promise<ImageFile> {
  const { blob, width = 0, height = 0 } = await runStep(uri, step);
  const url = createFileUrl(blob!);
  // Decoded in advance, because the image is displayed next and would delay that frame.
  const image = new Image();
  image.src = url;
  await image.decode().catch(() => {}); // then it is decoded when it is displayed
  return { uri: url, width, height };
}

export const cropImage = (uri: string, area: ImageArea) => editImage(uri, { type: 'crop', area });

/** Rotates the image by 90° to the left. */
export const rotateImage = (uri: string) => editImage(uri, { type: 'rotate' });

/** Returns a strongly blurred copy with a longer side of 640 pixels. */
export const blurImage = async (uri: string, _size: ImageDimensions) =>
  createFileUrl((await runStep(uri, { type: 'blur' })).blob!);

/** Returns a PNG of the given size, with everything that is painted over the image. */
export async function renderEditedImage(
  { uri, width, height }: ImageFile,
  size: ImageDimensions,
  layers: ImageLayers,
): Promise<ImageFile> {
  const revealed = layers.revealed && (await getBlobByUrl(layers.revealed.uri));
  return editImage(uri, { type: 'paint', sourceSize: { width, height }, size, layers, revealed });
}

/** Returns one part of the image as JPEGs in several sizes, in base64. */
export const encodeAreaAsBase64 = async (uri: string, area: ImageArea, outputs: ImageEncodeOptions[]) =>
  (await runStep(uri, { type: 'encode', area, outputs })).texts!;

/** Saves a PNG. `base64` has no data URL prefix. */
export async function saveBase64Png(base64: string): Promise<ImageFile> {
  const uri = createFileUrl(await (await fetch(`data:image/png;base64,${base64}`)).blob());
  return { uri, ...(await getImageSize(uri)) };
}

/** For images created here that are no longer displayed. */
export const deleteImage = revokeFileUrl;
