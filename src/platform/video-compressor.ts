import { File } from 'expo-file-system';
import { Video } from 'react-native-compressor';
import { takeVideoFrame } from './video-frame';

/** Longer side in pixels. */
const MAX_SIZE = 1280;
/** Smaller videos, in megabytes, are not worth the wait. */
const SMALLEST_MB = 8;

const LOOK = { atSeconds: 0, maxSide: 16, quality: 0.1 };
const MOST_MISSING_SECONDS = 1;

/** The package drops sound that it cannot copy, and calls that done. */
async function isSameFilm(smaller: string, original: string): Promise<boolean> {
  const [made, given] = await Promise.all([takeVideoFrame(smaller, LOOK), takeVideoFrame(original, LOOK)]);
  return (
    made !== null &&
    given !== null &&
    made.hasSound !== null &&
    made.hasSound === given.hasSound &&
    Math.abs(made.durationSeconds - given.durationSeconds) <= MOST_MISSING_SECONDS
  );
}

/** The address of the smaller video, or null when it stays as it is. */
export async function compressVideo(uri: string, onProgress: (part: number) => void): Promise<string | null> {
  const smaller = await Video.compress(
    uri,
    { compressionMethod: 'auto', maxSize: MAX_SIZE, minimumFileSizeForCompress: SMALLEST_MB },
    onProgress,
  );
  if (!smaller || smaller === uri) return null;
  if (await isSameFilm(smaller, uri).catch(() => false)) return smaller; // one that does not open is not sent
  new File(smaller).delete();
  return null;
}
