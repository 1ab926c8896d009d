import { addressOfFile, fileBehind } from './picked-files';
import type { Picture, PictureSize, PictureWish } from './pictures-types';
import type { PictureAnswer, PictureRequest } from './pictures-worker';
import { createWorkerCalls } from './worker-calls';

const ask = createWorkerCalls<PictureAnswer>(
  () => new Worker(new URL('./pictures-worker', window.location.href)),
);

/** Null when it is no picture. */
export function pictureSize(uri: string): Promise<PictureSize | null> {
  const image = new Image();
  return new Promise((resolve) => {
    image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight });
    image.onerror = () => resolve(null);
    image.src = uri;
  });
}

async function encode(uri: string, wish: Omit<PictureRequest, 'source'>) {
  return ask({ ...wish, source: await fileBehind(uri) } satisfies PictureRequest);
}

/** A JPEG of the picture in a file of its own. */
export async function encodePicture(uri: string, wish: PictureWish): Promise<Picture> {
  const { blob, width = 0, height = 0 } = await encode(uri, wish);
  return { uri: addressOfFile(blob!), width, height };
}

/** For small pictures that travel inside a text. */
export async function encodePictureAsText(uri: string, wish: PictureWish): Promise<string | null> {
  return (await encode(uri, { ...wish, asText: true })).text ?? null;
}

/** A PNG of the middle of the picture, in base64. */
export async function encodeSquareAsText(uri: string, side: number): Promise<string | null> {
  return (await encode(uri, { width: side, quality: 1, asText: true, asSquarePng: true })).text ?? null;
}
