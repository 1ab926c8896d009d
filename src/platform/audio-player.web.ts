import type { AudioPlayer as ExpoPlayer } from 'expo-audio';
import type { AudioPlayer, AudioPlayerListener } from './audio-player-types';
import { openPlayer, wrapExpoPlayer } from './expo-player';

type BrowserPlayer = ExpoPlayer & { media: HTMLAudioElement };

const open = (uri: string | number) => openPlayer(uri) as BrowserPlayer;

/**
 * Only a file that cannot be played sets `media.error`. Other errors are also reported when the browser
 * blocks playback, which the user's next tap allows.
 */
const wrapPlayer = (player: BrowserPlayer, listener: AudioPlayerListener) =>
  wrapExpoPlayer(player, listener, () => player.media.error !== null);

/** Call `release` when the player is no longer needed. */
export const createAudioPlayer = (uri: string | number, listener: AudioPlayerListener): AudioPlayer =>
  wrapPlayer(open(uri), listener);

let mainPlayer: { player: BrowserPlayer; commands: AudioPlayer } | null = null;
let mainListener: AudioPlayerListener | null = null;

function openMainPlayer(uri: string) {
  const player = open(uri);
  const commands = wrapPlayer(player, {
    onStatus: (status) => mainListener?.onStatus(status),
    onSkip: (direction) => mainListener?.onSkip?.(direction),
  });
  return { player, commands };
}

/**
 * For the audio that keeps playing across all screens. Some browsers autoplay only in an element that a tap
 * has started before. All files share one element, so that the next message starts automatically.
 */
export function createMainPlayer(uri: string, listener: AudioPlayerListener): AudioPlayer {
  mainListener = listener;
  const isNew = mainPlayer === null;
  mainPlayer ??= openMainPlayer(uri);
  const { player, commands } = mainPlayer;
  const replace = (next: string) => {
    player.media.src = next;
  };
  if (!isNew) replace(uri);
  return {
    ...commands,
    replace,
    release() {
      if (mainListener !== listener) return;
      mainListener = null;
      player.pause();
      player.clearLockScreenControls();
      player.media.removeAttribute('src');
      player.media.load(); // releases the file
    },
  };
}
