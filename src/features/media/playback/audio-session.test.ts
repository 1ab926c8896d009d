import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { MessageAttachment } from '@/model/contents/attachments';
import { silentPlayers } from '@/platform/audio-player.node';
import type { AudioPlayerStatus } from '@/platform/audio-player-types';
import { emitServerEvent } from '@/session/server-events';
import { notifyLocalMessagesChanged } from '@/storage/messages';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { useVideoNotePlaybackStore } from '@/store/audio-focus';
import {
  type AudioPlaybackSession,
  getAudioController,
  useAudioPlaybackStore,
} from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import { startSessionPlayback } from './audio-session';
import { rememberSongRef } from './song-refs';
import { playTrack } from './tracks';

const missingIds = vi.hoisted(() => new Set<string>());
vi.mock('@/messaging/attachments/cache', async (original) => ({
  ...(await original<object>()),
  getFinalAttachmentPathIfCached: async ({ attachmentId }: MessageAttachment) =>
    missingIds.has(attachmentId) ? null : `file:///${attachmentId}`,
}));

const state = useAudioPlaybackStore.getState;
const player = () => silentPlayers.at(-1)!;
const playingId = () => state().session?.attachmentId;
const songs = (...ids: string[]) =>
  ids.map((attachmentId) => ({ attachmentId, name: attachmentId }) as MessageAttachment);

function start(attachmentId: string, options: Partial<AudioPlaybackSession> = {}) {
  state().startSession({
    attachmentId,
    uri: `file:///${attachmentId}`,
    title: attachmentId,
    subtitle: '',
    artworkUrl: null,
    isVoice: false,
    ...options,
  });
}

const startVoice = (attachmentId: string) => start(attachmentId, { isVoice: true });

const reportStatus = (status: Partial<AudioPlayerStatus>) =>
  player().listener.onStatus({
    isPlaying: false,
    currentTime: 0,
    duration: 10,
    hasEnded: false,
    hasFailed: false,
    ...status,
  });
const reportPlayingAt = (currentTime: number) => reportStatus({ isPlaying: true, currentTime });
const reportPausedAt = (currentTime: number) => reportStatus({ isPlaying: false, currentTime });

async function endPlayback() {
  reportStatus({ currentTime: 10, hasEnded: true });
  reportStatus({ currentTime: 10, hasEnded: true }); // a player may report the end twice
  await vi.advanceTimersByTimeAsync(0);
}

let accountCount = 0;
let stop: () => void;
beforeEach(() => {
  vi.useFakeTimers();
  silentPlayers.length = 0;
  setActiveAccountScope(`listener-${accountCount++}`);
  useAudioPlaybackStore.setState({ rate: 1.5, loopMode: 'off', shuffle: false });
  stop = startSessionPlayback();
});
afterEach(() => {
  stop();
  missingIds.clear();
  vi.useRealTimers();
});

test('songs share one player, and so do voice messages', () => {
  start('a');
  start('b');
  expect(silentPlayers).toHaveLength(1);
  expect(player()).toMatchObject({ uri: 'file:///b', isPlaying: true, rate: 1.5 });
  startVoice('voice');
  startVoice('next voice');
  expect(player()).toMatchObject({ uri: 'file:///next voice', isPlaying: true });
  start('c');
  expect(silentPlayers.map(({ isReleased }) => isReleased)).toEqual([true, true, false]);
  state().dismiss();
  expect(player().isReleased).toBe(true);
  expect(getAudioController()).toBeNull();
});

test('playback stops when the account changes', () => {
  start('a');
  setActiveAccountScope('other-account');
  expect(player().isReleased).toBe(true);
});

test('the controls pause, resume and restart at the end, but have no effect for a previous song', () => {
  start('a');
  const previous = getAudioController()!;
  reportPlayingAt(4);
  previous.toggle();
  expect(player().isPlaying).toBe(false);
  reportPausedAt(9.9);
  player().position = 9.9;
  previous.toggle();
  expect(player()).toMatchObject({ isPlaying: true, position: 0 });
  start('b');
  previous.seekTo(5);
  expect(player().position).toBe(0);
});

test.each([
  ['a', 'off', 'b'],
  ['b', 'off', undefined],
  ['b', 'all', 'a'],
  ['a', 'one', 'a'],
  ['unlisted', 'off', undefined],
  ['unlisted', 'all', 'a'],
] as const)('after song %s with loop mode %s, the next one is %s', async (first, loopMode, next) => {
  state().setPlaylist(songs('a', 'b'), 'chat');
  useAudioPlaybackStore.setState({ loopMode });
  start(first);
  player().isPlaying = false;
  await endPlayback();
  expect(playingId()).toBe(next);
  expect(player().isPlaying).toBe(next !== undefined);
});

test.each([
  ['plays next if its download completes', true, 'c'],
  ['is skipped if its download takes too long', false, 'b'],
])('a song chosen while another one is playing %s', async (_, completes, next) => {
  state().setPlaylist(songs('a', 'b', 'c'), 'chat');
  missingIds.add('c');
  useAttachmentTransferStore.setState({ startDownload: vi.fn() });
  start('a');
  void playTrack(songs('c')[0]!);
  await endPlayback();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(playingId()).toBe('a');
  if (completes) missingIds.clear();
  await vi.advanceTimersByTimeAsync(90_000);
  expect(playingId()).toBe(next);
});

async function failPlayback() {
  reportStatus({ duration: 0, hasFailed: true });
  reportStatus({ duration: 0, hasFailed: true }); // repeated until the player has another song
  await vi.advanceTimersByTimeAsync(0);
}

test('an unplayable file is closed, and reported with a toast', async () => {
  start('a');
  await failPlayback();
  expect(playingId()).toBeUndefined();
  expect(useMediaToastStore.getState().message).toBe('Не удалось воспроизвести');
});

test('one unplayable song does not end a playlist, two in a row do', async () => {
  state().setPlaylist(songs('a', 'b', 'c', 'd', 'e'), 'chat');
  start('a');
  await failPlayback();
  expect(playingId()).toBe('b');
  reportPlayingAt(1);
  await endPlayback();
  expect(playingId()).toBe('c');
  await failPlayback();
  expect(playingId()).toBe('d');
  await failPlayback();
  expect(playingId()).toBeUndefined();
});

test('while the song after an unplayable one is being downloaded, the user can choose another', async () => {
  state().setPlaylist(songs('a', 'b', 'c'), 'chat');
  missingIds.add('b').add('c');
  useAttachmentTransferStore.setState({ startDownload: vi.fn() });
  start('a');
  await failPlayback();
  void playTrack(songs('c')[0]!);
  await vi.advanceTimersByTimeAsync(1000);
  missingIds.clear();
  await vi.advanceTimersByTimeAsync(1000);
  expect(playingId()).toBe('c');
});

test('the only song of a repeating playlist plays again', async () => {
  state().setPlaylist(songs('a'), 'chat');
  useAudioPlaybackStore.setState({ loopMode: 'all' });
  start('a');
  Object.assign(player(), { isPlaying: false, position: 10 });
  await endPlayback();
  expect(player()).toMatchObject({ isPlaying: true, position: 0 });
});

test('a finished voice message waits up to 31 s for the next one to start, and closes if there is none', async () => {
  state().setOrder(['one', 'two']);
  startVoice('one');
  await endPlayback();
  expect(state()).toMatchObject({ playingAttachmentId: 'two', session: { attachmentId: 'one' } });
  await vi.advanceTimersByTimeAsync(30_999);
  expect(playingId()).toBe('one');
  await vi.advanceTimersByTimeAsync(1);
  expect(playingId()).toBeUndefined();

  startVoice('one');
  await endPlayback();
  await vi.advanceTimersByTimeAsync(20_000);
  startVoice('two');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(playingId()).toBe('two');
  await endPlayback();
  expect(playingId()).toBeUndefined();
});

test('a voice message that is replayed before the next one starts is not cut off', async () => {
  state().setOrder(['one', 'two']);
  startVoice('one');
  await endPlayback();
  getAudioController()?.toggle();
  reportPlayingAt(0.2);
  await vi.advanceTimersByTimeAsync(40_000);
  expect(playingId()).toBe('one');
});

test('a deleted voice message stops playing', () => {
  rememberSongRef('one', { messageId: 'first', conversationId: 'chat', senderId: null, createdAt: '' });
  startVoice('one');
  emitServerEvent('message.deleted', {
    conversationId: 'chat',
    messageId: 'first',
    deletedAt: '2026-03-01T10:00:00.000Z',
  });
  expect(playingId()).toBeUndefined();
});

test('songs of a deleted message or chat leave the playlist, except for the one playing', async () => {
  const ref = { senderId: null, createdAt: '' };
  const messages = { a: 'first', b: 'album', c: 'album', d: 'last' };
  for (const [song, messageId] of Object.entries(messages)) {
    rememberSongRef(song, { ...ref, messageId, conversationId: song === 'a' ? 'other' : 'chat' });
  }
  state().setPlaylist(songs('a', 'b', 'c', 'd'), 'chat');
  start('b');
  const playlistIds = () => state().playlist.map(({ attachmentId }) => attachmentId);
  emitServerEvent('message.deleted', {
    conversationId: 'chat',
    messageId: 'album',
    deletedAt: '2026-03-01T10:00:00.000Z',
  });
  expect([playlistIds(), playingId()]).toEqual([['a', 'b', 'd'], 'b']);
  await endPlayback();
  expect([playlistIds(), playingId()]).toEqual([['a', 'd'], 'd']);
  notifyLocalMessagesChanged({ conversationIds: ['chat'], areCleared: true });
  await endPlayback();
  expect([playlistIds(), playingId()]).toEqual([['a'], undefined]);
});

test('the lock screen shows the song, and buttons for skipping if there are others', async () => {
  start('a', { artworkUrl: 'data:image/png;base64,AAECAw==' });
  await vi.advanceTimersByTimeAsync(0);
  const artworkUrl = expect.stringMatching(/audio-artwork\/8-AAECAw\.png$/);
  expect(player().lockScreen).toEqual({
    metadata: { title: 'a', artist: '', artworkUrl },
    hasSkipButtons: false,
  });
  state().setPlaylist(songs('a', 'b'), 'chat');
  expect(player().lockScreen?.hasSkipButtons).toBe(true);
  player().listener.onSkip?.(1);
  await vi.advanceTimersByTimeAsync(0);
  expect(playingId()).toBe('b');
  expect(player().lockScreen?.metadata).toEqual({ title: 'b', artist: '' });
  state().setPlaylist(songs('b'), 'chat');
  expect(player().lockScreen?.hasSkipButtons).toBe(false);
});

test('only one thing plays at a time: a video pauses the song, and the song the video', () => {
  const { play } = useVideoNotePlaybackStore.getState();
  start('a');
  reportPlayingAt(1);
  play('video');
  expect(player().isPlaying).toBe(false);
  reportPlayingAt(1); // a late report from before the pause
  expect(useVideoNotePlaybackStore.getState().playingAttachmentId).toBe('video');
  reportPausedAt(1);
  getAudioController()?.toggle();
  reportPlayingAt(1);
  expect(player().isPlaying).toBe(true);
  expect(useVideoNotePlaybackStore.getState().playingAttachmentId).toBe('a');
});

test('a call stops what is playing, what is still being downloaded, and the next voice message', async () => {
  const receiveCall = () => {
    useCallStore.setState({ phase: 'ended' });
    useCallStore.setState({ phase: 'incoming' });
  };
  state().setOrder(['one', 'two']);
  startVoice('one');
  receiveCall();
  expect(player().isPlaying).toBe(false);

  getAudioController()?.toggle();
  reportPlayingAt(1);
  await endPlayback();
  receiveCall();
  expect(state().playingAttachmentId).toBeNull();

  missingIds.add('song');
  useAttachmentTransferStore.setState({ startDownload: vi.fn() });
  useVideoNotePlaybackStore.getState().play('video note');
  void playTrack(songs('song')[0]!);
  await vi.advanceTimersByTimeAsync(1000);
  receiveCall();
  missingIds.clear();
  await vi.advanceTimersByTimeAsync(1000);
  expect(playingId()).toBeUndefined();
});
