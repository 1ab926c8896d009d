import type { AudioPlayer, AudioPlayerListener, LockScreenMetadata } from './audio-player-types';

/** A silent player for tests: it records its commands, and the test reports the status to its listener. */
export interface SilentPlayer {
  uri: string;
  isPlaying: boolean;
  position: number;
  loop: boolean;
  rate: number;
  lockScreen: { metadata: LockScreenMetadata; hasSkipButtons: boolean } | null;
  isReleased: boolean;
  listener: AudioPlayerListener;
}

export const silentPlayers: SilentPlayer[] = [];

export function createAudioPlayer(uri: string | number, listener: AudioPlayerListener): AudioPlayer {
  const state: SilentPlayer = {
    uri: String(uri),
    isPlaying: false,
    position: 0,
    loop: false,
    rate: 1,
    lockScreen: null,
    isReleased: false,
    listener,
  };
  silentPlayers.push(state);
  const change = (next: Partial<SilentPlayer>) => void Object.assign(state, next);
  return {
    replace: (next) => change({ uri: next, position: 0 }),
    play: () => change({ isPlaying: true }),
    pause: () => change({ isPlaying: false }),
    seekTo: (seconds) => change({ position: Math.max(0, seconds) }),
    setLoop: (loop) => change({ loop }),
    setRate: (rate) => change({ rate }),
    showOnLockScreen: (metadata, hasSkipButtons) => change({ lockScreen: { metadata, hasSkipButtons } }),
    updateLockScreen: (metadata) => {
      if (state.lockScreen) state.lockScreen.metadata = metadata;
    },
    release: () => change({ isReleased: true, isPlaying: false, lockScreen: null }),
  };
}

export const createMainPlayer = createAudioPlayer;
