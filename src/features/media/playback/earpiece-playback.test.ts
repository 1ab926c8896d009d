import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { holdToEarForTest, phoneState, stopInCallAudio } from '@/platform/in-call-audio.node';
import { registerAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { useCallStore } from '@/store/call-store';
import { enableEarpiecePlayback } from './earpiece-playback';

const state = useAudioPlaybackStore.getState;
const setPlaying = (isPlaying: boolean, currentTime = 2) =>
  state().publishStatus({ isPlaying, currentTime, duration: 10 });
const start = (attachmentId: string, isVoice = true) => {
  state().startSession({ attachmentId, uri: '', title: '', subtitle: '', artworkUrl: null, isVoice });
  setPlaying(true);
};

let accountCount = 0;
let stop: () => void;
beforeEach(() => {
  vi.useFakeTimers();
  setActiveAccountScope(`listener-${accountCount++}`);
  registerAudioController({
    toggle: () => setPlaying(!state().isPlaying),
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
  start('song', /* isVoice */ false);
  expect(phoneState.isProximitySensorOn).toBe(false);
  start('one');
  expect(phoneState).toMatchObject({ isProximitySensorOn: true, screenStaysOn: true });
  state().dismiss();
  expect(phoneState).toMatchObject({ isProximitySensorOn: false, screenStaysOn: false });
});

test('a voice message plays in the earpiece while the phone is held to the ear, and pauses afterwards', () => {
  start('one');
  setPlaying(false);
  holdToEarForTest(true);
  expect(state().isPlaying).toBe(true);
  expect(phoneState).toMatchObject({ isInCall: true, speaker: false, isProximitySensorOn: true });
  holdToEarForTest(false);
  expect(state().isPlaying).toBe(false);
  expect(phoneState).toMatchObject({ isInCall: false, isProximitySensorOn: true });
});

test('playback paused by a route change resumes, unless it had ended', async () => {
  start('one');
  holdToEarForTest(true);
  setPlaying(false);
  await vi.advanceTimersByTimeAsync(250);
  expect(state().isPlaying).toBe(true);
  holdToEarForTest(false);
  setPlaying(false, 10);
  holdToEarForTest(true);
  await vi.advanceTimersByTimeAsync(2000);
  expect(state().isPlaying).toBe(false);
});

test('the next voice message also plays in the earpiece', async () => {
  start('one');
  holdToEarForTest(true);
  start('two');
  setPlaying(false);
  await vi.advanceTimersByTimeAsync(300);
  expect(state().isPlaying).toBe(true);
  state().dismiss();
  expect(phoneState).toMatchObject({ isInCall: false, isProximitySensorOn: false });
});

test('a call closes the voice message, and takes over the earpiece and the sensor', () => {
  start('one');
  holdToEarForTest(true);
  useCallStore.setState({ phase: 'incoming' });
  expect(state().session).toBeNull();
  expect(phoneState).toMatchObject({ isInCall: true, isProximitySensorOn: true });
  useCallStore.setState({ phase: 'idle' });
});

test('a voice message started during a call can use the earpiece only once the call is over', () => {
  stopInCallAudio();
  useCallStore.setState({ phase: 'active' });
  start('one');
  useCallStore.setState({ minimized: true });
  holdToEarForTest(true);
  expect(state()).toMatchObject({ isPlaying: true, session: { attachmentId: 'one' } });
  expect(phoneState).toMatchObject({ isInCall: false, isProximitySensorOn: false });
  holdToEarForTest(false);
  useCallStore.setState({ phase: 'idle' });
  holdToEarForTest(true);
  expect(state().isPlaying).toBe(true);
  expect(phoneState).toMatchObject({ isInCall: true, speaker: false, isProximitySensorOn: true });
});
