import type { VideoFrame } from './video-frame-types';

/** Tests cannot play videos. */
export async function takeVideoFrame(): Promise<VideoFrame | null> {
  return null;
}
