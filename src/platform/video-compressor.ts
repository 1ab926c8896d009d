import { Video } from 'react-native-compressor';

/** Longer side in pixels. */
const MAX_SIZE = 1280;
/** Smaller videos, in megabytes, are not worth the wait. */
const SMALLEST_MB = 8;

/** The address of the smaller video, or null when it stays as it is. */
export async function compressVideo(uri: string, onProgress: (part: number) => void): Promise<string | null> {
  const smaller = await Video.compress(
    uri,
    { compressionMethod: 'auto', maxSize: MAX_SIZE, minimumFileSizeForCompress: SMALLEST_MB },
    onProgress,
  );
  return smaller && smaller !== uri ? smaller : null;
}
