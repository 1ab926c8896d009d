import { toTransferableBytes } from '@/platform/worker-calls';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import { decodeSticker } from './decode-sticker';

export const isLottieAvailable = (_animation: LottieAnimation): boolean => true;

/** Browsers cache the download themselves, and the unpacked animation takes no space in the page's memory. */
export async function fetchLottie(
  url: string,
  download: (url: string) => Promise<Uint8Array>,
): Promise<LottieAnimation> {
  const bytes = toTransferableBytes(await download(url));
  const { animation } = await decodeSticker({ kind: 'animation', bytes }, [bytes.buffer]);
  return animation!;
}
