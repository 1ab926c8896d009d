import type { AudioPlayer as ExpoPlayer } from 'expo-audio';
import type { AudioPlayer, AudioPlayerListener } from './audio-player-types';
import { commandsOf, openPlayer } from './expo-player';

type BrowserPlayer = ExpoPlayer & { media: HTMLAudioElement };

const open = (uri: string | number) => openPlayer(uri) as BrowserPlayer;

/** A browser that refuses to begin without a press tells of an error, too: the next press helps. */
const follow = (player: BrowserPlayer, listener: AudioPlayerListener) =>
  commandsOf(player, listener, () => player.media.error !== null);

/** `release` it in the end. */
export const createAudioPlayer = (uri: string | number, listener: AudioPlayerListener): AudioPlayer =>
  follow(open(uri), listener);

let main: { player: BrowserPlayer; commands: AudioPlayer } | null = null;
let mainListener: AudioPlayerListener | null = null;

function openMain(uri: string) {
  const player = open(uri);
  const commands = follow(player, {
    onStatus: (status) => mainListener?.onStatus(status),
    onSkip: (direction) => mainListener?.onSkip?.(direction),
  });
  return { player, commands };
}

/**
 * For the one sound that plays over all screens. Some browsers begin a sound without a press only in an element that a
 * press has started before: there is one for all of them, and the next message begins by itself.
 */
export function createMainPlayer(uri: string, listener: AudioPlayerListener): AudioPlayer {
  mainListener = listener;
  const isNew = main === null;
  main ??= openMain(uri);
  const { player, commands } = main;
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
      player.media.load(); // lets go of the file
    },
  };
}
