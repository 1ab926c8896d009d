import { isOwnStickerFile } from '@/model/contents/sticker';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import { fetchLottie, isLottieAvailable } from './fetch-lottie';

const TGS_MIME = 'application/x-tgsticker';
const LOTTIE_CACHE_MAX = 120;

const known = new Map<string, LottieAnimation>();
const loading = new Map<string, Promise<LottieAnimation>>();

/** Anything else counts as an image. Animations are requested directly, which only our own server may see. */
export const isLottieSticker = (mime: string | null | undefined, address: string) =>
  (mime === TGS_MIME || /\.tgs(\?|$)/i.test(address)) && isOwnStickerFile(address);

export function cachedLottie(address: string): LottieAnimation | undefined {
  const animation = known.get(address);
  return animation && isLottieAvailable(animation) ? animation : undefined;
}

/** Loads an animation, ready to play. Concurrent callers share one download. */
export async function loadLottie(address: string): Promise<LottieAnimation> {
  const there = cachedLottie(address) ?? loading.get(address);
  if (there) return there;
  const load = fetchLottie(address, download);
  loading.set(address, load);
  try {
    const animation = await load;
    known.set(address, animation);
    if (known.size > LOTTIE_CACHE_MAX) known.delete([...known.keys()][0]!);
    return animation;
  } finally {
    loading.delete(address);
  }
}

async function download(address: string): Promise<Uint8Array> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address}: status ${response.status}`);
  return new Uint8Array(await response.arrayBuffer());
}
