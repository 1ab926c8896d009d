import type { VideoPlayer } from 'expo-video';
import { createStore } from 'zustand/vanilla';
import { lacksPicture } from '@/platform/video-tracks';

const SEEK_STEP_SECONDS = 10;
const TELL_TIME_EVERY_S = 0.25;
/** So close to the end a press plays the video once more. */
const END_SECONDS = 0.25;

export interface PlaybackState {
  isPlaying: boolean;
  isBuffering: boolean;
  position: number;
  /** In seconds; 0 until anybody knows. */
  duration: number;
  /** Where the finger on the track is, from 0 to 1. */
  scrubFraction: number | null;
}

export type VideoPlayback = ReturnType<typeof createVideoPlayback>;

/** What a viewer shows and commands of a video, also before there is a player. */
export function createVideoPlayback(toldSeconds: number) {
  const store = createStore<PlaybackState>()(() => ({
    isPlaying: false,
    isBuffering: false,
    position: 0,
    duration: toldSeconds,
    scrubFraction: null,
  }));
  let player: VideoPlayer | null = null;
  let resumeAt = 0;
  let isWanted = true;

  // A recording of a browser may not know its own length.
  const learnDuration = (seconds: number) => {
    if (Number.isFinite(seconds) && seconds > store.getState().duration)
      store.setState({ duration: seconds });
  };

  function pause() {
    isWanted = false;
    player?.pause();
  }

  return {
    store,
    /** Follows a player until the answer is called. Another one goes on where the last one was. */
    follow(opened: VideoPlayer, onError: () => void): () => void {
      resumeAt = store.getState().position;
      player = opened;
      const listeners = [
        opened.addListener('playingChange', ({ isPlaying }) => store.setState({ isPlaying })),
        opened.addListener('timeUpdate', ({ currentTime }) => store.setState({ position: currentTime })),
        opened.addListener('sourceLoad', ({ duration }) => learnDuration(duration)),
        opened.addListener('statusChange', ({ status }) => {
          store.setState({ isBuffering: status === 'loading' });
          if (status === 'readyToPlay') learnDuration(opened.duration);
          if (status === 'error' || (status === 'readyToPlay' && lacksPicture(opened))) onError();
        }),
        opened.addListener('playToEnd', () => store.setState({ isPlaying: false })),
      ];
      opened.timeUpdateEventInterval = TELL_TIME_EVERY_S;
      return () => {
        for (const listener of listeners) listener.remove();
        opened.timeUpdateEventInterval = 0;
        player = null;
        store.setState({ isPlaying: false, isBuffering: false });
      };
    },
    pause,
    /** In browsers a player plays only once its picture is there. One that was paused meanwhile stays so. */
    start() {
      if (!player) return;
      if (resumeAt > 0) player.currentTime = resumeAt;
      if (isWanted) player.play();
    },
    togglePlayback() {
      if (!player) return;
      if (store.getState().isPlaying) return pause();
      isWanted = true;
      // The sender may have told a little more than there is.
      const end = player.duration > 0 ? player.duration : store.getState().duration;
      if (end > 0 && player.currentTime >= end - END_SECONDS) player.replay();
      player.play();
    },
    scrub: (scrubFraction: number | null) => store.setState({ scrubFraction }),
    seekToFraction(fraction: number) {
      const { duration } = store.getState();
      if (!player || duration === 0) return;
      const position = Math.min(1, Math.max(0, fraction)) * duration;
      player.currentTime = position;
      store.setState({ position }); // the track does not jump back until the player is there
    },
    jump: (direction: 1 | -1) => player?.seekBy(direction * SEEK_STEP_SECONDS),
  };
}

/** How much of the track is played, from 0 to 1. */
export function playedFraction({ scrubFraction, position, duration }: PlaybackState): number {
  return scrubFraction ?? (duration > 0 ? Math.min(1, Math.max(0, position / duration)) : 0);
}

/** In seconds: where the finger is, or else the video. */
export const shownTime = ({ scrubFraction, position, duration }: PlaybackState): number =>
  scrubFraction === null ? position : scrubFraction * duration;
