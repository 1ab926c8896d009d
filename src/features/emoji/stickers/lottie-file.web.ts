import { ownBytes } from '@/platform/worker-calls';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import { openSticker } from './open-sticker';

export const isStillThere = (_animation: LottieAnimation): boolean => true;

/** Browsers keep the download by themselves; what is made of it takes no room in the page's memory. */
export async function lottieFile(
  address: string,
  download: (address: string) => Promise<Uint8Array>,
): Promise<LottieAnimation> {
  const bytes = ownBytes(await download(address));
  const { animation } = await openSticker({ kind: 'animation', bytes }, [bytes.buffer]);
  return animation!;
}
