import type { AudioPlayer, AudioPlayerListener } from './audio-player-types';
import { commandsOf, openPlayer } from './expo-player';

/** `release` it in the end. */
export const createAudioPlayer = (uri: string | number, listener: AudioPlayerListener): AudioPlayer =>
  commandsOf(openPlayer(uri), listener, ({ error }) => Boolean(error));

/** For the one sound that plays over all screens. */
export const createMainPlayer = createAudioPlayer;
