import { inBase64, runImageEditStep, type StepRequest } from './image-edit-steps';
import type { ImageEncodeOptions } from './image-types';
import type { WorkerResponse } from './worker-calls';

/** Decodes and encodes images: a photo of 12 megapixels would block the page for over a second. */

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
  let picture = await createImageBitmap(source);
  if (width || height) {
    const whole = picture;
    const shorter = Math.min(whole.width, whole.height);
    const part = asSquarePng ? { width: shorter, height: shorter } : whole;
    const left = Math.floor((whole.width - part.width) / 2);
    const top = Math.floor((whole.height - part.height) / 2);
    picture = await createImageBitmap(whole, left, top, part.width, part.height, {
      resizeWidth: width,
      resizeHeight: height,
      resizeQuality: 'high',
    });
    whole.close();
  }
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  const context = canvas.getContext('2d')!;
  if (!asSquarePng) {
    context.fillStyle = '#FFFFFF'; // JPEG has no transparency and would turn it black
    context.fillRect(0, 0, canvas.width, canvas.height);
  }
  context.drawImage(picture, 0, 0);
  picture.close();
  const blob = await canvas.convertToBlob({ type: asSquarePng ? 'image/png' : 'image/jpeg', quality });
  const size = { width: canvas.width, height: canvas.height };
  if (!asText) return { ...size, blob };
  return { ...size, text: await inBase64(blob) };
}

self.onmessage = async ({ data }: MessageEvent<(ImageWorkerRequest | StepRequest) & { id: number }>) => {
  const { id } = data;
  try {
    const answer = await ('step' in data ? runImageEditStep(data) : encode(data));
    self.postMessage({ id, ...answer } satisfies ImageWorkerResponse);
  } catch (error) {
    const { name, message } = error as Error;
    self.postMessage({ id, error: { name, message } } satisfies ImageWorkerResponse);
  }
};
