import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';
import type { MessageAttachment } from '@/model/contents/attachments';
import {
  type AudioPlaybackSession,
  registerAudioController,
  useAudioPlaybackStore,
} from './audio-playback-store';

const player = useAudioPlaybackStore.getState;

const songs = (...ids: string[]) => ids.map((attachmentId) => ({ attachmentId }) as MessageAttachment);
const session = (attachmentId: string, isVoice = false): AudioPlaybackSession => ({
  attachmentId,
  uri: `file:///${attachmentId}`,
  title: attachmentId,
  subtitle: '',
  artworkUrl: null,
  isVoice,
});

let accountCount = 0;
beforeEach(() => {
  setActiveAccountScope(`listener-${accountCount++}`);
  useAudioPlaybackStore.setState({ rate: 1, loopMode: 'off', shuffle: false });
  registerAudioController(null);
});

test('rate and loop mode cycle through their values and reach the player', () => {
  const controller = { toggle: vi.fn(), seekTo: vi.fn(), setLoop: vi.fn(), setRate: vi.fn() };
  player().cycleLoopMode();
  registerAudioController(controller);
  for (let tap = 0; tap < 3; tap++) {
    player().cycleRate();
    player().cycleLoopMode();
  }
  expect(controller.setRate.mock.calls).toEqual([[1.5], [2], [1]]);
  expect(controller.setLoop.mock.calls).toEqual([[true], [false], [false]]);
});

test('shuffle starts with the current song and counts each song once', () => {
  player().startSession(session('voice', true));
  player().toggleShuffle();
  expect(player().shufflePlayed).toEqual([]);
  player().startSession(session('a'));
  player().startSession(session('a'));
  player().startSession(session('b'));
  player().startSession(session('a'));
  expect(player()).toMatchObject({ shufflePlayed: ['a', 'b'], shuffleHistory: ['a', 'b', 'a'] });
  player().toggleShuffle();
  player().toggleShuffle();
  expect(player()).toMatchObject({ shufflePlayed: ['a'], shuffleHistory: ['a'] });
});

/** Returns the playlist after another one was offered to a playlist of the songs a and b. */
function offerPlaylist(playing: AudioPlaybackSession | null, source: string, offered: MessageAttachment[]) {
  player().setPlaylist(songs('a', 'b'), 'same chat');
  if (playing) player().startSession(playing);
  player().offerPlaylist(offered, source);
  return player().playlist;
}

test.each([
  ['nothing plays', null, 'other chat', songs('x')],
  ['a voice message plays', session('a', true), 'other chat', songs('x')],
  ['only the new one has the playing song', session('x'), 'other chat', songs('x')],
  ['its own chat has one more song', session('a'), 'same chat', songs('a', 'b', 'c')],
])('a playlist is replaced when %s', (_, playing, source, offered) => {
  expect(offerPlaylist(playing, source, offered)).toEqual(offered);
});

test.each([
  ['another chat lacks the playing song', 'other chat', songs('x')],
  ['another chat also has the playing song', 'other chat', songs('a', 'x')],
  ['its own chat lacks the playing song', 'same chat', songs('x')],
])('a playlist keeps playing when %s', (_, source, offered) => {
  expect(offerPlaylist(session('a'), source, offered)).toEqual(songs('a', 'b'));
});

test('a playlist closes with its screen unless one of its songs is playing', () => {
  player().setPlaylist(songs('a'), 'chat');
  player().setPlaylistOpen(true);
  player().startSession(session('a'));
  player().releasePlaylist('chat');
  expect(player()).toMatchObject({ playlistSource: 'chat', playlistOpen: true });
  player().dismiss();
  player().releasePlaylist('another');
  expect(player().playlistSource).toBe('chat');
  player().releasePlaylist('chat');
  expect(player()).toMatchObject({ playlist: [], playlistSource: null, playlistOpen: false });
});

test('the next song or voice message in the chat may start automatically for 30 seconds', () => {
  vi.useFakeTimers({ now: 1000 });
  player().setOrder(['a', 'b']);
  player().startSession(session('a', true));
  player().playNextAfter('b');
  expect(player().playingAttachmentId).toBe('a');
  player().playNextAfter('a');
  expect(player()).toMatchObject({ playingAttachmentId: 'b', autoClaimedAt: 1000 });
  vi.setSystemTime(30_999);
  expect(player().isAutoClaimExpired(1000)).toBe(false);
  vi.setSystemTime(31_000);
  expect(player().isAutoClaimExpired(1000)).toBe(true);
  player().playNextAfter('b');
  expect(player()).toMatchObject({ playingAttachmentId: null, autoClaimedAt: null });
  vi.useRealTimers();
});

test.each([
  ['only part of it', 3, 14],
  ['all of it', 13.6, 13.6],
])('a voice message of 14 s shows its full duration while the player knows %s', (_, reported, duration) => {
  player().startSession({ ...session('a', true), durationSeconds: 14 });
  player().publishStatus({ isPlaying: true, currentTime: 3, duration: reported });
  expect(player().duration).toBe(duration);
});

test('updates that change nothing notify no subscribers', () => {
  player().setOrder(['a']);
  player().setPlaylist(songs('a'), 'chat');
  const listener = vi.fn();
  const stop = useAudioPlaybackStore.subscribe(listener);
  player().setOrder(['a']);
  player().setPlaylist(songs('a'), 'chat');
  player().offerPlaylist(songs('a'), 'chat');
  player().publishStatus({ isPlaying: false, currentTime: 0, duration: 0 });
  player().consumeAutoClaim('a');
  player().dismiss();
  stop();
  expect(listener).not.toHaveBeenCalled();
});

test.each([
  ['another account', () => setActiveAccountScope('another user')],
  ['the decoy PIN', () => setDecoyMode(true)],
])('%s stops playback and clears the playlist, but keeps the playback preferences', (_name, change) => {
  player().setPlaylist(songs('a'), 'chat');
  player().startSession(session('a'));
  player().cycleRate();
  player().cycleLoopMode();
  player().toggleShuffle();
  change();
  expect(player()).toMatchObject({
    session: null,
    playlist: [],
    shufflePlayed: [],
    playingAttachmentId: null,
  });
  expect(player()).toMatchObject({ rate: 1.5, loopMode: 'all', shuffle: true });
  setDecoyMode(false);
});
