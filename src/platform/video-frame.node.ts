import type { VideoFrame } from './video-frame-types';

/** Nothing plays videos in a test. */
export async function takeVideoFrame(): Promise<VideoFrame | null> {
  return null;
}
