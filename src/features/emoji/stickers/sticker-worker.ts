import type { WorkerResponse } from '@/platform/worker-calls';
import { unpackLottie } from './unpack-lottie';

/** Decodes sticker files in a worker: a screen full of them would block the page. */

export interface DecodedSticker extends WorkerResponse {
  animation?: Blob;
  /** The still image; missing for an animation. */
  picture?: ImageBitmap;
}

export type StickerFile =
  | { kind: 'animation'; bytes: Uint8Array }
  /** Length of the longer side in pixels, unless the original is smaller. */
  | { kind: 'picture'; file: Blob; side: number };

/** Matches GIFs, and the markers of animated WebP and PNG files. */
const MOVES = /^GIF|ANIM|acTL/;

async function drawStill(file: Blob, side: number): Promise<ImageBitmap | undefined> {
  if (MOVES.test(new TextDecoder('latin1').decode(await file.arrayBuffer()))) return undefined;
  const whole = await createImageBitmap(file);
  const scale = side / Math.max(whole.width, whole.height);
  if (scale >= 1) return whole;
  const picture = await createImageBitmap(whole, {
    resizeWidth: Math.ceil(whole.width * scale),
    resizeHeight: Math.ceil(whole.height * scale),
    resizeQuality: 'high',
  });
  whole.close();
  return picture;
}

self.onmessage = async ({ data }: MessageEvent<StickerFile & { id: number }>) => {
  const { id } = data;
  try {
    if (data.kind === 'animation') {
      const animation = new Blob([unpackLottie(data.bytes)]);
      return self.postMessage({ id, animation } satisfies DecodedSticker);
    }
    const picture = await drawStill(data.file, data.side);
    self.postMessage({ id, picture } satisfies DecodedSticker, { transfer: picture ? [picture] : [] });
  } catch (error) {
    const { name, message } = error as Error;
    self.postMessage({ id, error: { name, message } } satisfies DecodedSticker);
  }
};
