import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { earpiece, holdToEarForTest, stopInCallAudio } from '@/platform/in-call-audio.node';
import { registerAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { enableEarpiecePlayback } from './earpiece-playback';

const state = useAudioPlaybackStore.getState;
const publish = (isPlaying: boolean, currentTime = 2) =>
  state().publishStatus({ isPlaying, currentTime, duration: 10 });
const start = (attachmentId: string, isVoice = true) => {
  state().startSession({ attachmentId, uri: '', title: '', subtitle: '', artworkUrl: null, isVoice });
  publish(true);
};

let accounts = 0;
let stop: () => void;
beforeEach(() => {
  vi.useFakeTimers();
  setActiveAccountScope(`listener-${accounts++}`);
  registerAudioController({
    toggle: () => publish(!state().isPlaying),
    seekTo() {},
    setLoop() {},
    setRate() {},
  });
  stop = enableEarpiecePlayback();
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

test('only a voice message uses the proximity sensor', () => {
  start('song', false);
  expect(earpiece.isWatched).toBe(false);
  start('one');
  expect(earpiece).toMatchObject({ isWatched: true, screenStaysOn: true });
  state().dismiss();
  expect(earpiece).toMatchObject({ isWatched: false, screenStaysOn: false });
});

test('a voice message plays in the earpiece at the ear, and pauses when the phone is taken away', () => {
  start('one');
  publish(false);
  holdToEarForTest(true);
  expect(state().isPlaying).toBe(true);
  expect(earpiece).toMatchObject({ isInCall: true, speaker: false, isWatched: true });
  holdToEarForTest(false);
  expect(state().isPlaying).toBe(false);
  expect(earpiece).toMatchObject({ isInCall: false, isWatched: true });
});

test('playback paused by a route change resumes, unless it had ended', async () => {
  start('one');
  holdToEarForTest(true);
  publish(false);
  await vi.advanceTimersByTimeAsync(250);
  expect(state().isPlaying).toBe(true);
  holdToEarForTest(false);
  publish(false, 10);
  holdToEarForTest(true);
  await vi.advanceTimersByTimeAsync(2000);
  expect(state().isPlaying).toBe(false);
});

test('the next voice message continues at the ear', async () => {
  start('one');
  holdToEarForTest(true);
  start('two');
  publish(false);
  await vi.advanceTimersByTimeAsync(300);
  expect(state().isPlaying).toBe(true);
  state().dismiss();
  expect(earpiece).toMatchObject({ isInCall: false, isWatched: false });
});

test('a call closes the voice message, and keeps the earpiece and the sensor for itself', () => {
  start('one');
  holdToEarForTest(true);
  useCallStore.setState({ phase: 'incoming' });
  expect(state().session).toBeNull();
  expect(earpiece).toMatchObject({ isInCall: true, isWatched: true });
  useCallStore.setState({ phase: 'idle' });
});

test('a voice message started during a call plays beside it, and at the ear once the call is over', () => {
  stopInCallAudio();
  useCallStore.setState({ phase: 'active' });
  start('one');
  useCallStore.setState({ minimized: true });
  holdToEarForTest(true);
  expect(state()).toMatchObject({ isPlaying: true, session: { attachmentId: 'one' } });
  expect(earpiece).toMatchObject({ isInCall: false, isWatched: false });
  holdToEarForTest(false);
  useCallStore.setState({ phase: 'idle' });
  holdToEarForTest(true);
  expect(state().isPlaying).toBe(true);
  expect(earpiece).toMatchObject({ isInCall: true, speaker: false, isWatched: true });
});
