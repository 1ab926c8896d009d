import { createAudioPlayer as createPlayer } from 'expo-audio';
import type { AudioPlayer, AudioPlayerListener } from './audio-player-types';

const STATUS_INTERVAL_MS = 250;

/** Phones and browsers. Nobody but the listener hears of what it plays; `release` it in the end. */
export function createAudioPlayer(
  uri: string | number,
  { onStatus, onSkip }: AudioPlayerListener,
): AudioPlayer {
  const player = createPlayer(uri, { updateInterval: STATUS_INTERVAL_MS });
  player.addListener('playbackStatusUpdate', ({ playing, currentTime, duration, didJustFinish }) => {
    // A browser's status says no until the first sound is out.
    const isPlaying = playing || player.playing;
    onStatus({ isPlaying, currentTime, duration, hasEnded: didJustFinish });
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
