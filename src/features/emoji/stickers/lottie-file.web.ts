import { createWorkerCalls, ownBytes } from '@/platform/worker-calls';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import type { LottieAnswer } from './lottie-worker';

const ask = createWorkerCalls<LottieAnswer>(
  () => new Worker(new URL('./lottie-worker', window.location.href)),
);

/** Browsers keep the download by themselves; what is made of it takes no room in the page's memory. */
export async function lottieFile(
  address: string,
  download: (address: string) => Promise<Uint8Array>,
): Promise<LottieAnimation> {
  const bytes = ownBytes(await download(address));
  const { animation } = await ask({ bytes }, { given: [bytes.buffer] });
  return animation!;
}
