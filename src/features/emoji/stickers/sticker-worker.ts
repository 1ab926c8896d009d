/** Decodes sticker files in a worker: a screen full of them would block the page. */
import type { WorkerResponse } from '@/platform/worker-calls';
import { unpackLottie } from './unpack-lottie';

export interface DecodedSticker extends WorkerResponse {
  animation?: Blob;
  /** The still image; missing for an animation. */
  picture?: ImageBitmap;
}

export type StickerFile =
  | { kind: 'animation'; bytes: Uint8Array }
  /** `side` is the length of the image's longer side in pixels, unless the original is smaller. */
  | { kind: 'picture'; file: Blob; side: number };

/** Matches GIFs, and the markers of animated WebP and PNG files. */
const ANIMATION_MARKERS = /^GIF|ANIM|acTL/;

async function decodeStill(file: Blob, side: number): Promise<ImageBitmap | undefined> {
  if (ANIMATION_MARKERS.test(new TextDecoder('latin1').decode(await file.arrayBuffer()))) return undefined;
  const original = await createImageBitmap(file);
  const scale = side / Math.max(original.width, original.height);
  if (scale >= 1) return original;
  const picture = await createImageBitmap(original, {
    resizeWidth: Math.ceil(original.width * scale),
    resizeHeight: Math.ceil(original.height * scale),
    resizeQuality: 'high',
  });
  original.close();
  return picture;
}

self.onmessage = async ({ data }: MessageEvent<StickerFile & { id: number }>) => {
  const { id } = data;
  try {
    if (data.kind === 'animation') {
      const animation = new Blob([unpackLottie(data.bytes)]);
      return self.postMessage({ id, animation } satisfies DecodedSticker);
    }
    const picture = await decodeStill(data.file, data.side);
    self.postMessage({ id, picture } satisfies DecodedSticker, { transfer: picture ? [picture] : [] });
  } catch (error) {
    const { name, message } = error as Error;
    self.postMessage({ id, error: { name, message } } satisfies DecodedSticker);
  }
};
