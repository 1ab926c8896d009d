import { File } from 'expo-file-system';
import { Video } from 'react-native-compressor';
import { takeVideoFrame } from './video-frame';

/** The longer side, in pixels. */
const MAX_SIZE = 1280;
/** Videos with fewer megabytes are not worth the wait. */
const SMALLEST_MB = 8;

const LOOK = { atSeconds: 0, maxSide: 16, quality: 0.1 };
const MOST_MISSING_SECONDS = 1;

/** Compares sound and duration. The package drops sound that it cannot copy and still reports success. */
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

/** Returns the URI of the smaller video, or null if the original is to be used. */
export async function compressVideo(uri: string, onProgress: (part: number) => void): Promise<string | null> {
  const smaller = await Video.compress(
    uri,
    { compressionMethod: 'auto', maxSize: MAX_SIZE, minimumFileSizeForCompress: SMALLEST_MB },
    onProgress,
  );
  if (!smaller || smaller === uri) return null;
  if (await isSameFilm(smaller, uri).catch(() => false)) return smaller; // a video that does not open is not sent
  new File(smaller).delete();
  return null;
}
