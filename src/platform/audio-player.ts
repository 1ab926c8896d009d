import type { AudioPlayer, AudioPlayerListener } from './audio-player-types';
import { openPlayer, wrapExpoPlayer } from './expo-player';

/** Call `release` when the player is no longer needed. */
export const createAudioPlayer = (uri: string | number, listener: AudioPlayerListener): AudioPlayer =>
  wrapExpoPlayer(openPlayer(uri), listener, ({ error }) => Boolean(error));

/** For the audio that keeps playing across all screens. */
export const createMainPlayer = createAudioPlayer;
