import {
  type AudioStatus,
  createAudioPlayer as createPlayer,
  type AudioPlayer as ExpoPlayer,
} from 'expo-audio';
import type { AudioPlayer, AudioPlayerListener } from './audio-player-types';

const STATUS_INTERVAL_MS = 250;

export const openPlayer = (uri: string | number): ExpoPlayer =>
  createPlayer(uri, { updateInterval: STATUS_INTERVAL_MS });

/** Returns only the commands of a player. Its status is reported to the listener. */
export function wrapExpoPlayer(
  player: ExpoPlayer,
  { onStatus, onSkip }: AudioPlayerListener,
  hasFailed: (status: AudioStatus) => boolean,
): AudioPlayer {
  player.addListener('playbackStatusUpdate', (status) => {
    const { playing, currentTime, duration, didJustFinish } = status;
    // In browsers, the status reports false until the first sound is audible.
    const isPlaying = playing || player.playing;
    onStatus({ isPlaying, currentTime, duration, hasEnded: didJustFinish, hasFailed: hasFailed(status) });
  });
  // Browsers call these methods for media keys. The lock screen of a phone skips ten seconds instead.
  Object.assign(player, { next: () => onSkip?.(1), previous: () => onSkip?.(-1) });

  return {
    replace: (next) => ignoreErrors(() => player.replace(next)),
    play: () => ignoreErrors(() => player.play()),
    pause: () => ignoreErrors(() => player.pause()),
    seekTo: (seconds) => ignoreErrors(() => player.seekTo(Math.max(0, seconds))),
    setLoop: (isOn) =>
      ignoreErrors(() => {
        player.loop = isOn;
      }),
    setRate: (rate) =>
      ignoreErrors(() => {
        player.shouldCorrectPitch = true;
        player.setPlaybackRate(rate, 'high');
      }),
    showOnLockScreen: (metadata, hasSkipButtons) =>
      ignoreErrors(() =>
        player.setActiveForLockScreen(true, metadata, hasSkipButtons ? TRACK_CONTROLS : undefined),
      ),
    updateLockScreen: (metadata) => ignoreErrors(() => player.updateLockScreenMetadata(metadata)),
    release() {
      ignoreErrors(() => player.pause());
      ignoreErrors(() => player.clearLockScreenControls());
      ignoreErrors(() => player.remove());
      ignoreErrors(() => player.release());
    },
  };
}

const TRACK_CONTROLS = {
  showSeekBackward: true,
  showSeekForward: true,
  showPreviousTrack: true,
  showNextTrack: true,
};

async function ignoreErrors(action: () => unknown) {
  try {
    await action();
  } catch {} // the status reports that nothing is playing
}
