import { cachePath, fileExists, moveFile, writeText } from '@/platform/files';
import type { LottieAnimation } from '@/ui/lottie-player-props';
import { unpackLottie } from './unpack-lottie';

/** The system clears the cache when it needs space. */
export const isLottieAvailable = (animation: LottieAnimation): boolean => fileExists(String(animation));

/** Returns a cached file, which the player reads itself. An existing file needs no network. */
export async function fetchLottie(
  address: string,
  download: (address: string) => Promise<Uint8Array>,
): Promise<LottieAnimation> {
  const path = cachePath(`stickers/${address.replace(/\W+/g, '_')}.json`);
  if (!fileExists(path)) {
    const unfinished = `${path}.part`;
    await writeText(unfinished, unpackLottie(await download(address)));
    await moveFile(unfinished, path);
  }
  return path;
}
