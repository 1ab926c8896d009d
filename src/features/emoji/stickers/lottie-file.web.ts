import { ownBytes } from '@/platform/worker-calls';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import { openSticker } from './open-sticker';

export const isStillThere = (_animation: LottieAnimation): boolean => true;

/** Browsers cache the download themselves, and the unpacked animation takes no space in the page's memory. */
export async function lottieFile(
  address: string,
  download: (address: string) => Promise<Uint8Array>,
): Promise<LottieAnimation> {
  const bytes = ownBytes(await download(address));
  const { animation } = await openSticker({ kind: 'animation', bytes }, [bytes.buffer]);
  return animation!;
}
