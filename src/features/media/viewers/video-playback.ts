import type { VideoPlayer } from 'expo-video';
import { createStore } from 'zustand/vanilla';
import { isAudioOnly } from '@/platform/video-tracks';

const SEEK_STEP_SECONDS = 10;
const TIME_UPDATE_INTERVAL_SECONDS = 0.25;
/** This close to the end, a tap restarts the video. */
const END_TOLERANCE_SECONDS = 0.25;

export interface PlaybackState {
  isPlaying: boolean;
  isBuffering: boolean;
  position: number;
  /** In seconds; 0 until known. */
  duration: number;
  /** Position of the finger on the track, from 0 to 1; null while there is none. */
  scrubFraction: number | null;
}

export type VideoPlayback = ReturnType<typeof createVideoPlayback>;

/** Creates the playback state and controls of a viewer, which also work before there is a player. */
export function createVideoPlayback(initialDuration: number) {
  const store = createStore<PlaybackState>()(() => ({
    isPlaying: false,
    isBuffering: false,
    position: 0,
    duration: initialDuration,
    scrubFraction: null,
  }));
  let player: VideoPlayer | null = null;
  let resumePosition = 0;
  let shouldPlay = true;

  // A recording made in a browser may not know its own duration.
  const updateDuration = (seconds: number) => {
    if (Number.isFinite(seconds) && seconds > store.getState().duration)
      store.setState({ duration: seconds });
  };

  function pause() {
    shouldPlay = false;
    player?.pause();
  }

  return {
    store,
    /** Follows a player until the returned function is called. The next one continues where it stopped. */
    attachPlayer(newPlayer: VideoPlayer, onError: () => void): () => void {
      resumePosition = store.getState().position;
      player = newPlayer;
      const listeners = [
        newPlayer.addListener('playingChange', ({ isPlaying }) => store.setState({ isPlaying })),
        newPlayer.addListener('timeUpdate', ({ currentTime }) => store.setState({ position: currentTime })),
        newPlayer.addListener('sourceLoad', ({ duration }) => updateDuration(duration)),
        newPlayer.addListener('statusChange', ({ status }) => {
          store.setState({ isBuffering: status === 'loading' });
          if (status === 'readyToPlay') updateDuration(newPlayer.duration);
          if (status === 'error' || (status === 'readyToPlay' && isAudioOnly(newPlayer))) onError();
        }),
        newPlayer.addListener('playToEnd', () => store.setState({ isPlaying: false })),
      ];
      newPlayer.timeUpdateEventInterval = TIME_UPDATE_INTERVAL_SECONDS;
      return () => {
        for (const listener of listeners) listener.remove();
        newPlayer.timeUpdateEventInterval = 0;
        player = null;
        store.setState({ isPlaying: false, isBuffering: false });
      };
    },
    pause,
    /** Called once the player's view is mounted, as browsers require. Does not resume a paused video. */
    start() {
      if (!player) return;
      if (resumePosition > 0) player.currentTime = resumePosition;
      if (shouldPlay) player.play();
    },
    togglePlayback() {
      if (!player) return;
      if (store.getState().isPlaying) return pause();
      shouldPlay = true;
      // The sender may have stated slightly more than the real duration.
      const end = player.duration > 0 ? player.duration : store.getState().duration;
      if (end > 0 && player.currentTime >= end - END_TOLERANCE_SECONDS) player.replay();
      player.play();
    },
    scrub: (scrubFraction: number | null) => store.setState({ scrubFraction }),
    seekToFraction(fraction: number) {
      const { duration } = store.getState();
      if (!player || duration === 0) return;
      const position = Math.min(1, Math.max(0, fraction)) * duration;
      player.currentTime = position;
      store.setState({ position }); // keeps the track from jumping back until the player has caught up
    },
    jump: (direction: 1 | -1) => player?.seekBy(direction * SEEK_STEP_SECONDS),
  };
}

/** Returns how much of the track is played, from 0 to 1. */
export function getPlayedFraction({ scrubFraction, position, duration }: PlaybackState): number {
  return scrubFraction ?? (duration > 0 ? Math.min(1, Math.max(0, position / duration)) : 0);
}

/** Returns the time to display, in seconds: the position of the finger, or else of the video. */
export const getDisplayedTime = ({ scrubFraction, position, duration }: PlaybackState): number =>
  scrubFraction === null ? position : scrubFraction * duration;
