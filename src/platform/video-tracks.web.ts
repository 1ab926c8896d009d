import type { VideoPlayer } from 'expo-video';

interface BrowserPlayer extends VideoPlayer {
  _mountedVideos: Set<HTMLVideoElement>;
}

/** If a browser does not support the format of the images, it plays only the sound and reports no error. */
export const isAudioOnly = (player: VideoPlayer): boolean =>
  [...(player as BrowserPlayer)._mountedVideos].some(
    ({ readyState, videoWidth }) => readyState > 0 && videoWidth === 0,
  );
