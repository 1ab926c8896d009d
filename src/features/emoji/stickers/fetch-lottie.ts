import { cachePath, fileExists, moveFile, writeText } from '@/platform/files';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import { unpackLottie } from './unpack-lottie';

/** The system clears the cache when it needs space. */
export const isLottieAvailable = (animation: LottieAnimation): boolean => fileExists(String(animation));

/** Returns a cached file, which the player reads itself. An existing file needs no network. */
export async function fetchLottie(
  url: string,
  download: (url: string) => Promise<Uint8Array>,
): Promise<LottieAnimation> {
  const path = cachePath(`stickers/${url.replace(/\W+/g, '_')}.json`);
  if (!fileExists(path)) {
    const partialPath = `${path}.part`;
    await writeText(partialPath, unpackLottie(await download(url)));
    await moveFile(partialPath, path);
  }
  return path;
}
