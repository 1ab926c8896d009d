import { createWorkerCalls } from '@/platform/worker-calls';
import type { DecodedSticker, StickerFile } from './sticker-worker';

const callWorker = createWorkerCalls<DecodedSticker>(
  () => new Worker(new URL('./sticker-worker', window.location.href)),
);

export const decodeSticker = (file: StickerFile, transfer?: Transferable[]) => callWorker(file, { transfer });
