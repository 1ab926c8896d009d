import type { VideoPlayer } from 'expo-video';

interface BrowserPlayer extends VideoPlayer {
  _mountedVideos: Set<HTMLVideoElement>;
}

/** Of a video whose pictures a browser does not know it plays the sound alone, and calls that no error. */
export const lacksPicture = (player: VideoPlayer): boolean =>
  [...(player as BrowserPlayer)._mountedVideos].some(
    ({ readyState, videoWidth }) => readyState > 0 && videoWidth === 0,
  );
