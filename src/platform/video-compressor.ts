import { File } from 'expo-file-system';
import { Video } from 'react-native-compressor';
import { takeVideoFrame } from './video-frame';

/** The longer side, in pixels. */
const MAX_SIZE = 1280;
/** Videos with fewer megabytes are not worth the wait. */
const MIN_COMPRESS_MB = 8;

const FRAME_OPTIONS = { atSeconds: 0, maxSide: 16, quality: 0.1 };
const MAX_DURATION_DIFFERENCE_SECONDS = 1;

/** Compares sound and duration. The package drops sound that it cannot copy and still reports success. */
async function isSameVideo(compressed: string, original: string): Promise<boolean> {
  const [compressedFrame, originalFrame] = await Promise.all([
    takeVideoFrame(compressed, FRAME_OPTIONS),
    takeVideoFrame(original, FRAME_OPTIONS),
  ]);
  return (
    compressedFrame !== null &&
    originalFrame !== null &&
    compressedFrame.hasSound !== null &&
    compressedFrame.hasSound === originalFrame.hasSound &&
    Math.abs(compressedFrame.durationSeconds - originalFrame.durationSeconds) <=
      MAX_DURATION_DIFFERENCE_SECONDS
  );
}

/** Returns the URI of the smaller video, or null if the original is to be used. */
export async function compressVideo(
  uri: string,
  onProgress: (fraction: number) => void,
): Promise<string | null> {
  const compressed = await Video.compress(
    uri,
    { compressionMethod: 'auto', maxSize: MAX_SIZE, minimumFileSizeForCompress: MIN_COMPRESS_MB },
    onProgress,
  );
  if (!compressed || compressed === uri) return null;
  // A video that does not open is not sent.
  if (await isSameVideo(compressed, uri).catch(() => false)) return compressed;
  new File(compressed).delete();
  return null;
}
