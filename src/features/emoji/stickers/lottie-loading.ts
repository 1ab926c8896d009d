import { isServerStickerUrl } from '@/model/contents/sticker';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import { fetchLottie, isLottieAvailable } from './fetch-lottie';

const TGS_MIME = 'application/x-tgsticker';
const LOTTIE_CACHE_MAX = 120;

const cache = new Map<string, LottieAnimation>();
const loading = new Map<string, Promise<LottieAnimation>>();

/**
 * Returns false for anything to be displayed as an image. That includes animations on other servers, because
 * animations are requested directly, which would reveal the user's address.
 */
export const isLottieSticker = (mime: string | null | undefined, url: string) =>
  (mime === TGS_MIME || /\.tgs(\?|$)/i.test(url)) && isServerStickerUrl(url);

export function cachedLottie(url: string): LottieAnimation | undefined {
  const animation = cache.get(url);
  return animation && isLottieAvailable(animation) ? animation : undefined;
}

/** Loads an animation, ready to play. Concurrent callers share one download. */
export async function loadLottie(url: string): Promise<LottieAnimation> {
  const existing = cachedLottie(url) ?? loading.get(url);
  if (existing) return existing;
  const newDownload = fetchLottie(url, download);
  loading.set(url, newDownload);
  try {
    const animation = await newDownload;
    cache.set(url, animation);
    if (cache.size > LOTTIE_CACHE_MAX) cache.delete([...cache.keys()][0]!); // the oldest
    return animation;
  } finally {
    loading.delete(url);
  }
}

async function download(url: string): Promise<Uint8Array> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${url}: status ${response.status}`);
  return new Uint8Array(await response.arrayBuffer());
}
