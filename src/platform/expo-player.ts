import {
  type AudioStatus,
  createAudioPlayer as createPlayer,
  type AudioPlayer as ExpoPlayer,
} from 'expo-audio';
import type { AudioPlayer, AudioPlayerListener } from './audio-player-types';

const STATUS_INTERVAL_MS = 250;

export const openPlayer = (uri: string | number): ExpoPlayer =>
  createPlayer(uri, { updateInterval: STATUS_INTERVAL_MS });

/** The commands alone: what the player does is told to the listener. */
export function commandsOf(
  player: ExpoPlayer,
  { onStatus, onSkip }: AudioPlayerListener,
  hasFailed: (status: AudioStatus) => boolean,
): AudioPlayer {
  player.addListener('playbackStatusUpdate', (status) => {
    const { playing, currentTime, duration, didJustFinish } = status;
    // A browser's status says no until the first sound is out.
    const isPlaying = playing || player.playing;
    onStatus({ isPlaying, currentTime, duration, hasEnded: didJustFinish, hasFailed: hasFailed(status) });
  });
  // The keys of a browser call these two. A phone's lock screen jumps by ten seconds in their place.
  Object.assign(player, { next: () => onSkip?.(1), previous: () => onSkip?.(-1) });

  return {
    replace: (next) => quietly(() => player.replace(next)),
    play: () => quietly(() => player.play()),
    pause: () => quietly(() => player.pause()),
    seekTo: (seconds) => quietly(() => player.seekTo(Math.max(0, seconds))),
    setLoop: (isOn) =>
      quietly(() => {
        player.loop = isOn;
      }),
    setRate: (rate) =>
      quietly(() => {
        player.shouldCorrectPitch = true;
        player.setPlaybackRate(rate, 'high');
      }),
    showOnLockScreen: (texts, hasTracks) =>
      quietly(() => player.setActiveForLockScreen(true, texts, hasTracks ? TRACK_CONTROLS : undefined)),
    updateLockScreen: (texts) => quietly(() => player.updateLockScreenMetadata(texts)),
    release() {
      quietly(() => player.pause());
      quietly(() => player.clearLockScreenControls());
      quietly(() => player.remove());
      quietly(() => player.release());
    },
  };
}

const TRACK_CONTROLS = {
  showSeekBackward: true,
  showSeekForward: true,
  showPreviousTrack: true,
  showNextTrack: true,
};

async function quietly(step: () => unknown) {
  try {
    await step();
  } catch {} // the status tells that nothing plays
}
