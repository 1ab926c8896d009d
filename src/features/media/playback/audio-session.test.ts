import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { MessageAttachment } from '@/model/contents/attachments';
import { silentPlayers } from '@/platform/audio-player.node';
import { tellServerEvent } from '@/session/server-events';
import { notifyLocalMessagesChanged } from '@/storage/messages';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { getAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import { useVideoNotePlaybackStore } from '@/store/sounding';
import { followAudioSession } from './audio-session';
import { rememberSongRef } from './song-refs';
import { playTrack } from './tracks';

const absent = vi.hoisted(() => new Set<string>());
vi.mock('@/messaging/attachments/cache', async (original) => ({
  ...(await original<object>()),
  getFinalAttachmentPathIfCached: async ({ attachmentId }: MessageAttachment) =>
    absent.has(attachmentId) ? null : `file:///${attachmentId}`,
}));

const state = useAudioPlaybackStore.getState;
const sound = () => silentPlayers.at(-1)!;
const playing = () => state().session?.attachmentId;
const songs = (...ids: string[]) =>
  ids.map((attachmentId) => ({ attachmentId, name: attachmentId }) as MessageAttachment);

function start(attachmentId: string, isVoice = false, artworkUrl: string | null = null) {
  const texts = { title: attachmentId, subtitle: '' };
  state().startSession({ attachmentId, uri: `file:///${attachmentId}`, ...texts, artworkUrl, isVoice });
}

const tell = (isPlaying: boolean, currentTime: number, hasEnded = false) =>
  sound().listener.onStatus({ isPlaying, currentTime, duration: 10, hasEnded, hasFailed: false });

async function end() {
  tell(false, 10, true);
  tell(false, 10, true); // a player may say it twice
  await vi.advanceTimersByTimeAsync(0);
}

let accounts = 0;
let stop: () => void;
beforeEach(() => {
  vi.useFakeTimers();
  silentPlayers.length = 0;
  setActiveAccountScope(`listener-${accounts++}`);
  useAudioPlaybackStore.setState({ rate: 1.5, loopMode: 'off', shuffle: false });
  stop = followAudioSession();
});
afterEach(() => {
  stop();
  absent.clear();
  vi.useRealTimers();
});

test('one player serves song after song, another one voice after voice', () => {
  start('a');
  start('b');
  expect(silentPlayers).toHaveLength(1);
  expect(sound()).toMatchObject({ uri: 'file:///b', isPlaying: true, rate: 1.5 });
  start('voice', true);
  start('next voice', true);
  expect(sound()).toMatchObject({ uri: 'file:///next voice', isPlaying: true });
  start('c');
  expect(silentPlayers.map(({ isReleased }) => isReleased)).toEqual([true, true, false]);
  state().dismiss();
  expect(sound().isReleased).toBe(true);
  expect(getAudioController()).toBeNull();
});

test('the sound stops with the account', () => {
  start('a');
  setActiveAccountScope('somebody else');
  expect(sound().isReleased).toBe(true);
});

test('the button pauses, goes on, and begins anew at the end; of a former song it does nothing', () => {
  start('a');
  const former = getAudioController()!;
  tell(true, 4);
  former.toggle();
  expect(sound().isPlaying).toBe(false);
  tell(false, 9.9);
  sound().position = 9.9;
  former.toggle();
  expect(sound()).toMatchObject({ isPlaying: true, position: 0 });
  start('b');
  former.seekTo(5);
  expect(sound().position).toBe(0);
});

test.each([
  ['a', 'off', 'b'],
  ['b', 'off', undefined],
  ['b', 'all', 'a'],
  ['a', 'one', 'a'],
  ['stranger', 'off', undefined],
  ['stranger', 'all', 'a'],
] as const)('after %s with loop %s comes %s', async (first, loopMode, next) => {
  state().setPlaylist(songs('a', 'b'), 'chat');
  useAudioPlaybackStore.setState({ loopMode });
  start(first);
  sound().isPlaying = false;
  await end();
  expect(playing()).toBe(next);
  expect(sound().isPlaying).toBe(next !== undefined);
});

test.each([
  ['comes, it follows', true, 'c'],
  ['never comes, the next one does', false, 'b'],
])('when a song that was chosen while another one played %s', async (_, comes, next) => {
  state().setPlaylist(songs('a', 'b', 'c'), 'chat');
  absent.add('c');
  useAttachmentTransferStore.setState({ startDownload: vi.fn() });
  start('a');
  void playTrack(songs('c')[0]!);
  await end();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(playing()).toBe('a');
  if (comes) absent.clear();
  await vi.advanceTimersByTimeAsync(90_000);
  expect(playing()).toBe(next);
});

async function fail() {
  const status = { isPlaying: false, currentTime: 0, duration: 0, hasEnded: false, hasFailed: true };
  sound().listener.onStatus(status);
  sound().listener.onStatus(status); // said until it has another song
  await vi.advanceTimersByTimeAsync(0);
}

test('a sound that cannot be played goes with a word', async () => {
  start('a');
  await fail();
  expect(playing()).toBeUndefined();
  expect(useMediaToastStore.getState().message).toBe('Не удалось воспроизвести');
});

test('one song that cannot be played does not end a list, two in a row do', async () => {
  state().setPlaylist(songs('a', 'b', 'c', 'd', 'e'), 'chat');
  start('a');
  await fail();
  expect(playing()).toBe('b');
  tell(true, 1);
  await end();
  expect(playing()).toBe('c');
  await fail();
  expect(playing()).toBe('d');
  await fail();
  expect(playing()).toBeUndefined();
});

test('while the next song is fetched in place of a broken one, another can be chosen', async () => {
  state().setPlaylist(songs('a', 'b', 'c'), 'chat');
  absent.add('b').add('c');
  useAttachmentTransferStore.setState({ startDownload: vi.fn() });
  start('a');
  await fail();
  void playTrack(songs('c')[0]!);
  await vi.advanceTimersByTimeAsync(1000);
  absent.clear();
  await vi.advanceTimersByTimeAsync(1000);
  expect(playing()).toBe('c');
});

test('the only song of a playlist that repeats is heard again', async () => {
  state().setPlaylist(songs('a'), 'chat');
  useAudioPlaybackStore.setState({ loopMode: 'all' });
  start('a');
  Object.assign(sound(), { isPlaying: false, position: 10 });
  await end();
  expect(sound()).toMatchObject({ isPlaying: true, position: 0 });
});

test('a voice message waits for the next one to begin, and goes when none does', async () => {
  state().setOrder(['one', 'two']);
  start('one', true);
  await end();
  expect(state()).toMatchObject({ playingAttachmentId: 'two', session: { attachmentId: 'one' } });
  await vi.advanceTimersByTimeAsync(30_999);
  expect(playing()).toBe('one');
  await vi.advanceTimersByTimeAsync(1);
  expect(playing()).toBeUndefined();

  start('one', true);
  await end();
  await vi.advanceTimersByTimeAsync(20_000);
  start('two', true);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(playing()).toBe('two');
  await end();
  expect(playing()).toBeUndefined();
});

test('a voice message that is heard once more is not cut off', async () => {
  state().setOrder(['one', 'two']);
  start('one', true);
  await end();
  getAudioController()?.toggle();
  tell(true, 0.2);
  await vi.advanceTimersByTimeAsync(40_000);
  expect(playing()).toBe('one');
});

test('a deleted voice message is heard no further', () => {
  rememberSongRef('one', { messageId: 'first', conversationId: 'chat', senderId: null, createdAt: '' });
  start('one', true);
  tellServerEvent('message.deleted', {
    conversationId: 'chat',
    messageId: 'first',
    deletedAt: '2026-03-01T10:00:00.000Z',
  });
  expect(playing()).toBeUndefined();
});

test('songs of a deleted message or chat are heard and offered no more, but for the one that plays', async () => {
  const ref = { senderId: null, createdAt: '' };
  const messages = { a: 'first', b: 'album', c: 'album', d: 'last' };
  for (const [song, messageId] of Object.entries(messages)) {
    rememberSongRef(song, { ...ref, messageId, conversationId: song === 'a' ? 'other' : 'chat' });
  }
  state().setPlaylist(songs('a', 'b', 'c', 'd'), 'chat');
  start('b');
  const offered = () => state().playlist.map(({ attachmentId }) => attachmentId);
  tellServerEvent('message.deleted', {
    conversationId: 'chat',
    messageId: 'album',
    deletedAt: '2026-03-01T10:00:00.000Z',
  });
  expect([offered(), playing()]).toEqual([['a', 'b', 'd'], 'b']);
  await end();
  expect([offered(), playing()]).toEqual([['a', 'd'], 'd']);
  notifyLocalMessagesChanged({ conversationIds: ['chat'], areCleared: true });
  await end();
  expect([offered(), playing()]).toEqual([['a'], undefined]);
});

test('the lock screen names the song and leads to others when there are any', async () => {
  start('a', false, 'data:image/png;base64,AAECAw==');
  await vi.advanceTimersByTimeAsync(0);
  const artworkUrl = expect.stringMatching(/audio-artwork\/8-AAECAw\.png$/);
  expect(sound().lockScreen).toEqual({ texts: { title: 'a', artist: '', artworkUrl }, hasTracks: false });
  state().setPlaylist(songs('a', 'b'), 'chat');
  expect(sound().lockScreen?.hasTracks).toBe(true);
  sound().listener.onSkip?.(1);
  await vi.advanceTimersByTimeAsync(0);
  expect(playing()).toBe('b');
  expect(sound().lockScreen?.texts).toEqual({ title: 'b', artist: '' });
  state().setPlaylist(songs('b'), 'chat');
  expect(sound().lockScreen?.hasTracks).toBe(false);
});

test('one thing sounds at a time: a video silences the song, and the song the video', () => {
  const { play } = useVideoNotePlaybackStore.getState();
  start('a');
  tell(true, 1);
  play('video');
  expect(sound().isPlaying).toBe(false);
  tell(true, 1); // said before it was told
  expect(useVideoNotePlaybackStore.getState().playingAttachmentId).toBe('video');
  tell(false, 1);
  getAudioController()?.toggle();
  tell(true, 1);
  expect(sound().isPlaying).toBe(true);
  expect(useVideoNotePlaybackStore.getState().playingAttachmentId).toBe('a');
});

test('a call silences what sounds, what is still being fetched, and the next message', async () => {
  const ring = () => {
    useCallStore.setState({ phase: 'ended' });
    useCallStore.setState({ phase: 'incoming' });
  };
  state().setOrder(['one', 'two']);
  start('one', true);
  ring();
  expect(sound().isPlaying).toBe(false);

  getAudioController()?.toggle();
  tell(true, 1);
  await end();
  ring();
  expect(state().playingAttachmentId).toBeNull();

  absent.add('song');
  useAttachmentTransferStore.setState({ startDownload: vi.fn() });
  useVideoNotePlaybackStore.getState().play('video note');
  void playTrack(songs('song')[0]!);
  await vi.advanceTimersByTimeAsync(1000);
  ring();
  absent.clear();
  await vi.advanceTimersByTimeAsync(1000);
  expect(playing()).toBeUndefined();
});
