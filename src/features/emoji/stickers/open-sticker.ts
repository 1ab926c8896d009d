import { createWorkerCalls } from '@/platform/worker-calls';
import type { OpenedSticker, StickerFile } from './opening-worker';

const ask = createWorkerCalls<OpenedSticker>(
  () => new Worker(new URL('./opening-worker', window.location.href)),
);

export const openSticker = (file: StickerFile, given?: Transferable[]) => ask(file, { given });
