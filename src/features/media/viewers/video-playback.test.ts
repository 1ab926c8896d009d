import type { VideoPlayer } from 'expo-video';
import { beforeEach, expect, test, vi } from 'vitest';
import {
  createVideoPlayback,
  getDisplayedTime,
  getPlayedFraction,
  type VideoPlayback,
} from './video-playback';

vi.mock('@/platform/video-tracks', () => import('@/platform/video-tracks.web'));

function createMockPlayer(duration: number) {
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
  return { player, emit: (name: string, event: object) => listeners.get(name)?.(event), listeners };
}

const attach = (
  playback: VideoPlayback,
  { player }: ReturnType<typeof createMockPlayer>,
  onError = () => {},
) => playback.attachPlayer(player as unknown as VideoPlayer, onError);

let video: ReturnType<typeof createMockPlayer>;
beforeEach(() => {
  video = createMockPlayer(60);
});

test.each([
  [30, 60, 0],
  [59.8, 60, 1],
  [60, 61, 1], // rounded up by the sender
])(
  'a tap at %d s of a 60 s video, sent as %d s long, restarts it %d times',
  (position, statedDuration, replays) => {
    const playback = createVideoPlayback(statedDuration);
    attach(playback, video);
    video.player.currentTime = position;
    playback.togglePlayback();
    expect([video.player.replay.mock.calls.length, video.player.play.mock.calls.length]).toEqual([
      replays,
      1,
    ]);
    video.emit('playingChange', { isPlaying: true });
    playback.togglePlayback();
    expect(video.player.pause).toHaveBeenCalledOnce();
  },
);

test('dragging on the track shows the target time, and the video seeks when the finger is lifted', () => {
  const playback = createVideoPlayback(0);
  attach(playback, video);
  playback.scrub(0.5);
  playback.seekToFraction(0.5);
  // The duration is not known yet.
  expect([video.player.currentTime, getDisplayedTime(playback.store.getState())]).toEqual([0, 0]);
  video.emit('statusChange', { status: 'readyToPlay' });
  expect([getDisplayedTime(playback.store.getState()), playback.store.getState().position]).toEqual([30, 0]);
  playback.scrub(null);
  playback.seekToFraction(1.2);
  expect([video.player.currentTime, getPlayedFraction(playback.store.getState())]).toEqual([60, 1]);
});

test('a recording without a known end keeps the duration it was sent with', () => {
  const playback = createVideoPlayback(12);
  video.player.duration = Number.POSITIVE_INFINITY;
  attach(playback, video);
  video.emit('statusChange', { status: 'readyToPlay' });
  expect(playback.store.getState().duration).toBe(12);
});

test('after a stream fails, the file continues from the same position', () => {
  const playback = createVideoPlayback(60);
  const onError = vi.fn();
  const detach = attach(playback, video, onError);
  playback.start();
  video.emit('timeUpdate', { currentTime: 25 });
  video.emit('statusChange', { status: 'error' });
  expect(onError).toHaveBeenCalledOnce();
  detach();
  expect(video.listeners.size).toBe(0);

  const file = createMockPlayer(60);
  attach(playback, file);
  playback.start();
  expect([file.player.currentTime, file.player.play.mock.calls.length]).toEqual([25, 1]);
});

test('a video counts as unplayable if the browser plays only its sound', () => {
  const onError = vi.fn();
  attach(createVideoPlayback(60), video, onError);
  video.emit('statusChange', { status: 'readyToPlay' });
  expect(onError).not.toHaveBeenCalled();
  video.player._mountedVideos = new Set([{ readyState: 4, videoWidth: 0 }]);
  video.emit('statusChange', { status: 'readyToPlay' });
  expect(onError).toHaveBeenCalledOnce();
});
