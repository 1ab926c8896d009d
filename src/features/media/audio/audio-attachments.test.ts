import { beforeEach, expect, test, vi } from 'vitest';
import { startStreaming, stopStreaming } from '@/messaging/attachments/streaming';
import type { MessageAttachment } from '@/model/contents/attachments';
import { registerAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import type { FileStatus } from '../use-attachment-file';
import { formatSongTime, formatVoiceTime } from './format-audio-time';
import { playOrPause } from './play-or-pause';
import { resampleWaveform } from './resample-waveform';

const streaming = vi.hoisted(() => ({ isPossible: true }));
vi.mock('@/messaging/attachments/streaming', () => ({
  canStreamAttachment: () => streaming.isPossible,
  startStreaming: vi.fn(),
  stopStreaming: vi.fn(),
}));

test.each([
  [200, 40],
  [40, 12],
  [1000, 160],
])('a waveform %d points wide has %d bars, stretched to the full height', (width, count) => {
  const waveform = Array.from({ length: 32 }, (_, index) => index / 64);
  const bars = resampleWaveform(waveform, width);
  expect(bars).toHaveLength(count);
  expect([Math.min(...bars), Math.max(...bars)]).toEqual([0.12, 1]);
});

test('the waveform of a constant volume stays flat, and each bar is the peak of its section', () => {
  expect(resampleWaveform([0.5, 0.51], 60)).toEqual([...Array(6).fill(0.5), ...Array(6).fill(0.51)]);
  const peaks = Array.from({ length: 24 }, (_, index) => (index === 5 ? 1 : index % 2 === 0 ? 0 : 0.5));
  expect(resampleWaveform(peaks, 60).indexOf(1)).toBe(2);
});

const playbackAt = (position: number, isPlaying: boolean) => ({ position, isPlaying, duration: 42 });
const STOPPED = { position: 0, isPlaying: false, duration: 0 };
const file = { plainSize: 1536 };

test.each([
  ['not started', '0:42', '0:42, 2 КБ', STOPPED, 42],
  ['at its start', '0:00', '0:00 / 0:42, 2 КБ', playbackAt(0, true), 42],
  ['paused at its start', '0:42', '0:42, 2 КБ', playbackAt(0, false), 42],
  ['paused later', '0:07', '0:07 / 0:42, 2 КБ', playbackAt(6.6, false), 42],
  ['of unknown length', '2 КБ', '2 КБ', STOPPED, 0],
])(
  'audio that is %s displays "%s" as a voice message and "%s" as a song',
  (_, voiceText, songText, playback, total) => {
    expect(formatVoiceTime(playback, total, file)).toBe(voiceText);
    expect(formatSongTime(playback, total, file)).toBe(songText);
  },
);

const attachment = { attachmentId: 'song' } as MessageAttachment;
const nowPlaying = { title: 'Мост', subtitle: '', artworkUrl: null, isVoice: false };
const download = vi.fn();
const toggle = vi.fn();
const tap = (status: FileStatus) => {
  const isStopped = status === 'failed' || status === 'cancelled';
  const uri = status === 'available' ? 'file:///song' : null;
  return playOrPause(attachment, { status, isStopped, uri, download }, nowPlaying);
};
const getPlayingUri = () => useAudioPlaybackStore.getState().session?.uri;

beforeEach(() => {
  vi.clearAllMocks();
  vi.mocked(startStreaming).mockResolvedValue('/m/song');
  streaming.isPossible = true;
  registerAudioController({ toggle } as never);
  useAudioPlaybackStore.getState().dismiss();
});

test.each<[FileStatus, string, object]>([
  ['available', 'plays', { uri: 'file:///song', downloads: 0 }],
  ['missing', 'plays while downloading', { uri: '/m/song', downloads: 0 }],
  ['downloading', 'plays while downloading', { uri: '/m/song', downloads: 0 }],
  ['failed', 'is downloaded', { uri: undefined, downloads: 1 }],
  ['cancelled', 'is downloaded', { uri: undefined, downloads: 1 }],
])('after a tap, %s audio %s', async (status, _, expected) => {
  await tap(status);
  expect({ uri: getPlayingUri(), downloads: download.mock.calls.length }).toEqual(expected);
  await tap(status); // pauses what is playing
  expect(toggle).toHaveBeenCalledTimes(getPlayingUri() ? 1 : 0);
});

test.each([
  ['cannot be streamed', false],
  ['has no stream URL at the moment', true],
])('audio that %s is downloaded only once', async (_, isPossible) => {
  streaming.isPossible = isPossible;
  vi.mocked(startStreaming).mockResolvedValue(null);
  await tap('missing');
  await tap('downloading');
  expect(download).toHaveBeenCalledTimes(1);
});

test('audio whose stream starts late does not replace audio that was started in the meantime', async () => {
  const pendingTap = tap('missing');
  useAudioPlaybackStore
    .getState()
    .startSession({ ...nowPlaying, attachmentId: 'other', uri: 'file:///other' });
  await pendingTap;
  expect(getPlayingUri()).toBe('file:///other');
  expect(stopStreaming).toHaveBeenCalledWith('song');
});
