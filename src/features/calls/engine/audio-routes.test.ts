import { afterEach, expect, test } from 'vitest';
import { holdToEarForTest, phoneState } from '@/platform/in-call-audio.node';
import { useCallStore } from '@/store/call-store';
import { stopCallAudioSession } from '../call-audio';
import { stopWatchingAudioRoutes, watchAudioRoutes } from './audio-routes';

afterEach(() => {
  stopWatchingAudioRoutes();
  stopCallAudioSession();
});

test.each([
  ['a ringing call', true, { phase: 'outgoing', media: 'AUDIO', videoEnabled: false } as const],
  ['an active call', true, { phase: 'active', media: 'AUDIO', videoEnabled: false } as const],
  ['a video call', false, { phase: 'active', media: 'AUDIO', videoEnabled: true } as const],
])('during %s, holding the phone to the ear darkens the screen: %s', (_, isDark, call) => {
  useCallStore.getState().set({ ...call, audioRoute: 'SPEAKER' });
  watchAudioRoutes();
  holdToEarForTest(true);
  expect(phoneState.isScreenDark).toBe(isDark);
  expect(useCallStore.getState().audioRoute).toBe(isDark && call.phase === 'active' ? 'EARPIECE' : 'SPEAKER');
  holdToEarForTest(false);
  expect(phoneState.isScreenDark).toBe(false);
  expect(useCallStore.getState().audioRoute).toBe('SPEAKER');
});
