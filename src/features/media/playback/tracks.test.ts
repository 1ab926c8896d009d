import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import type { MessageAttachment } from '@/model/contents/attachments';
import { type AttachmentTransfer, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { registerAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { canSkipAhead, canSkipBack, pickShuffleNext, playTrack, skipTrack, songTitleOf } from './tracks';

vi.mock('@/messaging/attachments/cache', () => ({ getFinalAttachmentPathIfCached: vi.fn() }));

const downloadedIds = new Set<string>();
const state = useAudioPlaybackStore.getState;
const controller = { toggle: vi.fn(), seekTo: vi.fn(), setLoop: vi.fn(), setRate: vi.fn() };
const song = (attachmentId: string) => ({ attachmentId, name: `${attachmentId}.mp3` }) as MessageAttachment;
const [a, b, c] = [song('a'), song('b'), song('c')];
const playingId = () => state().session?.attachmentId;

let accountCount = 0;
beforeEach(async () => {
  vi.useFakeTimers();
  vi.mocked(getFinalAttachmentPathIfCached).mockImplementation(async ({ attachmentId }) =>
    downloadedIds.has(attachmentId) ? `file:///${attachmentId}` : null,
  );
  setActiveAccountScope(`listener-${accountCount++}`);
  useAudioPlaybackStore.setState({ loopMode: 'off', shuffle: false });
  registerAudioController(controller);
  controller.seekTo.mockClear();
  for (const id of ['a', 'b', 'c']) downloadedIds.add(id);
  state().setPlaylist([a, b, c], 'chat');
});
afterEach(() => void vi.useRealTimers());

test.each([
  [{ name: 'x.mp3', audioTitle: 'Ночь', audioArtist: 'Лес' }, 'Лес – Ночь'],
  [{ name: 'x.mp3', audioArtist: 'Лес', audioTitle: '' }, 'Лес'],
  [{ name: 'song.final.mp3' }, 'song.final'],
  [{ name: 'song.longer1' }, 'song.longer1'],
  [{ name: 'песня.мп3' }, 'песня.мп3'],
  [{ name: '.mp3' }, 'Аудио'],
])('%o has the title %s', (file, title) => {
  expect(songTitleOf(file)).toBe(title);
});

describe('skipping through the playlist', () => {
  test.each([
    ['a', 1, 'off', 'b'],
    ['c', 1, 'off', 'c'],
    ['c', 1, 'all', 'a'],
    ['b', -1, 'off', 'a'],
    ['a', -1, 'all', 'a'],
  ] as const)('from song %s by %i with loop mode %s plays %s', async (from, direction, loopMode, to) => {
    useAudioPlaybackStore.setState({ loopMode });
    await playTrack(song(from));
    skipTrack(direction);
    await vi.runAllTimersAsync();
    expect(playingId()).toBe(to);
  });

  test('goes back to the start of a song that has played for a while', async () => {
    await playTrack(b);
    state().publishStatus({ isPlaying: true, currentTime: 3.1, duration: 60 });
    skipTrack(-1);
    await vi.runAllTimersAsync();
    expect(playingId()).toBe('b');
    expect(controller.seekTo).toHaveBeenCalledWith(0);
    expect(state().currentTime).toBe(0);
  });

  test('disables the buttons that have no effect', async () => {
    const enabledButtons = () => [canSkipBack(state()), canSkipAhead(state())];
    await playTrack(a);
    expect(enabledButtons()).toEqual([false, true]);
    await playTrack(c);
    expect(enabledButtons()).toEqual([true, false]);
    state().toggleShuffle();
    expect(enabledButtons()).toEqual([false, true]);
  });
});

test('shuffle plays each song once, then ends or starts over, and goes back in reverse order', async () => {
  await playTrack(a);
  state().toggleShuffle();
  for (let skip = 0; skip < 2; skip++) {
    skipTrack(1);
    await vi.runAllTimersAsync();
  }
  const history = state().shuffleHistory;
  expect([...history].sort()).toEqual(['a', 'b', 'c']);
  expect(pickShuffleNext()).toBeUndefined();

  skipTrack(-1);
  await vi.runAllTimersAsync();
  expect(playingId()).toBe(history[1]);
  expect(state().shuffleHistory).toEqual(history.slice(0, 2));

  useAudioPlaybackStore.setState({ loopMode: 'all' });
  expect(pickShuffleNext()?.attachmentId).not.toBe(playingId());
  expect(state().shufflePlayed).toEqual([playingId()]);
  state().setPlaylist([song(playingId()!)], 'chat');
  expect(pickShuffleNext()?.attachmentId).toBe(playingId());
});

describe('a song that must be downloaded', () => {
  const startDownload = vi.fn();
  const retryDownload = vi.fn();
  beforeEach(() => {
    downloadedIds.clear();
    startDownload.mockClear();
    useAttachmentTransferStore.setState({ transfers: {}, startDownload, retryDownload });
  });
  const finishDownload = async (id: string) => {
    downloadedIds.add(id);
    await vi.advanceTimersByTimeAsync(400);
  };

  test('starts once it is downloaded, unless another one was requested since', async () => {
    void playTrack(a);
    void playTrack(b);
    await finishDownload('a');
    expect(playingId()).toBeUndefined();
    await finishDownload('b');
    expect(playingId()).toBe('b');
    expect(startDownload).toHaveBeenCalledWith({ attachment: b, conversationId: '' });
  });

  test('does not start after the player was closed', async () => {
    downloadedIds.add('a');
    await playTrack(a);
    void playTrack(b);
    await vi.advanceTimersByTimeAsync(0);
    state().dismiss();
    await finishDownload('b');
    expect(playingId()).toBeUndefined();
  });

  test('is downloaded again if it was deleted from the device', async () => {
    const transfer = { status: 'completed' } as AttachmentTransfer;
    useAttachmentTransferStore.setState({ transfers: { a: transfer } });
    void playTrack(a);
    await finishDownload('a');
    expect(retryDownload).toHaveBeenCalledWith('a');
    expect(playingId()).toBe('a');
  });
});
