import type { VideoPlayer } from 'expo-video';
import { beforeEach, expect, test, vi } from 'vitest';
import { createVideoPlayback, getDisplayedTime, playedFraction, type VideoPlayback } from './video-playback';

vi.mock('@/platform/video-tracks', () => import('@/platform/video-tracks.web'));

function makePlayer(duration: number) {
  const listeners = new Map<string, (event: object) => void>();
  const player = {
    duration,
    _mountedVideos: new Set([{ readyState: 4, videoWidth: 640 }]),
    currentTime: 0,
    play: vi.fn(),
    pause: vi.fn(),
    replay: vi.fn(),
    seekBy: vi.fn(),
    addListener(name: string, listener: (event: object) => void) {
      listeners.set(name, listener);
      return { remove: () => listeners.delete(name) };
    },
  };
  return { player, tell: (name: string, event: object) => listeners.get(name)?.(event), listeners };
}

const follow = (playback: VideoPlayback, { player }: ReturnType<typeof makePlayer>, onError = () => {}) =>
  playback.attachPlayer(player as unknown as VideoPlayer, onError);

let made: ReturnType<typeof makePlayer>;
beforeEach(() => {
  made = makePlayer(60);
});

test.each([
  [30, 60, 0],
  [59.8, 60, 1],
  [60, 61, 1], // the sender has rounded up
])('a tap at %d of 60 s, sent as %d s, plays the video from the start: %d', (position, told, replays) => {
  const playback = createVideoPlayback(told);
  follow(playback, made);
  made.player.currentTime = position;
  playback.togglePlayback();
  expect([made.player.replay.mock.calls.length, made.player.play.mock.calls.length]).toEqual([replays, 1]);
  made.tell('playingChange', { isPlaying: true });
  playback.togglePlayback();
  expect(made.player.pause).toHaveBeenCalledOnce();
});

test('dragging on the track shows the target time, and the video seeks when the finger is lifted', () => {
  const playback = createVideoPlayback(0);
  follow(playback, made);
  playback.scrub(0.5);
  playback.seekToFraction(0.5);
  expect([made.player.currentTime, getDisplayedTime(playback.store.getState())]).toEqual([0, 0]); // the duration is not known yet
  made.tell('statusChange', { status: 'readyToPlay' });
  expect([getDisplayedTime(playback.store.getState()), playback.store.getState().position]).toEqual([30, 0]);
  playback.scrub(null);
  playback.seekToFraction(1.2);
  expect([made.player.currentTime, playedFraction(playback.store.getState())]).toEqual([60, 1]);
});

test('a recording without a known end keeps the duration it was sent with', () => {
  const playback = createVideoPlayback(12);
  made.player.duration = Number.POSITIVE_INFINITY;
  follow(playback, made);
  made.tell('statusChange', { status: 'readyToPlay' });
  expect(playback.store.getState().duration).toBe(12);
});

test('after a stream breaks off, the file continues from the same position', () => {
  const playback = createVideoPlayback(60);
  const onError = vi.fn();
  const leave = follow(playback, made, onError);
  playback.start();
  made.tell('timeUpdate', { currentTime: 25 });
  made.tell('statusChange', { status: 'error' });
  expect(onError).toHaveBeenCalledOnce();
  leave();
  expect(made.listeners.size).toBe(0);

  const file = makePlayer(60);
  follow(playback, file);
  playback.start();
  expect([file.player.currentTime, file.player.play.mock.calls.length]).toEqual([25, 1]);
});

test('a video of which the browser plays only the sound counts as unplayable', () => {
  const onError = vi.fn();
  follow(createVideoPlayback(60), made, onError);
  made.tell('statusChange', { status: 'readyToPlay' });
  expect(onError).not.toHaveBeenCalled();
  made.player._mountedVideos = new Set([{ readyState: 4, videoWidth: 0 }]);
  made.tell('statusChange', { status: 'readyToPlay' });
  expect(onError).toHaveBeenCalledOnce();
});
