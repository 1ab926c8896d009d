/** Decodes and encodes images: a photo of 12 megapixels would block the page for over a second. */
import { runImageEditStep, type StepRequest, toBase64 } from './image-edit-steps';
import type { ImageEncodeOptions } from './image-types';
import type { WorkerResponse } from './worker-calls';

export interface ImageWorkerRequest extends ImageEncodeOptions {
  source: Blob;
  asText?: boolean;
  /** Returns the centre of the image and keeps its transparency. */
  asSquarePng?: boolean;
}

export interface ImageWorkerResponse extends WorkerResponse {
  width?: number;
  height?: number;
  blob?: Blob;
  /** The same image in base64. */
  text?: string;
  /** For a step with several results. */
  texts?: string[];
}

async function encode({ source, width, height, quality, asText, asSquarePng }: ImageWorkerRequest) {
  // Decode first, then scale: if both happen in one step, browsers ignore the EXIF orientation.
  let bitmap = await createImageBitmap(source);
  if (width || height) {
    const original = bitmap;
    const shorterSide = Math.min(original.width, original.height);
    const area = asSquarePng ? { width: shorterSide, height: shorterSide } : original;
    const left = Math.floor((original.width - area.width) / 2);
    const top = Math.floor((original.height - area.height) / 2);
    bitmap = await createImageBitmap(original, left, top, area.width, area.height, {
      resizeWidth: width,
      resizeHeight: height,
      resizeQuality: 'high',
    });
    original.close();
  }
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  const context = canvas.getContext('2d')!;
  if (!asSquarePng) {
    context.fillStyle = '#FFFFFF'; // JPEG has no transparency and would turn it black
    context.fillRect(0, 0, canvas.width, canvas.height);
  }
  context.drawImage(bitmap, 0, 0);
  bitmap.close();
  const blob = await canvas.convertToBlob({ type: asSquarePng ? 'image/png' : 'image/jpeg', quality });
  const size = { width: canvas.width, height: canvas.height };
  if (!asText) return { ...size, blob };
  return { ...size, text: await toBase64(blob) };
}

self.onmessage = async ({ data }: MessageEvent<(ImageWorkerRequest | StepRequest) & { id: number }>) => {
  const { id } = data;
  try {
    const result = await ('step' in data ? runImageEditStep(data) : encode(data));
    self.postMessage({ id, ...result } satisfies ImageWorkerResponse);
  } catch (error) {
    const { name, message } = error as Error;
    self.postMessage({ id, error: { name, message } } satisfies ImageWorkerResponse);
  }
};
