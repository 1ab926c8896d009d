import type { WorkerAnswer } from '@/platform/worker-calls';
import { openLottie } from './lottie-repair';

/** Unpacks and repairs animations: a screen full of them would hold up the page. */

export interface LottieAnswer extends WorkerAnswer {
  animation?: Blob;
}

self.onmessage = ({ data: { id, bytes } }: MessageEvent<{ id: number; bytes: Uint8Array }>) => {
  try {
    self.postMessage({ id, animation: new Blob([openLottie(bytes)]) } satisfies LottieAnswer);
  } catch (error) {
    const { name, message } = error as Error;
    self.postMessage({ id, error: { name, message } } satisfies LottieAnswer);
  }
};
