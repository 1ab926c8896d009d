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
  ['a ringing call', true, 'SPEAKER', { phase: 'outgoing', videoEnabled: false } as const],
  ['an active call', true, 'EARPIECE', { phase: 'active', videoEnabled: false } as const],
  ['a video call', false, 'SPEAKER', { phase: 'active', videoEnabled: true } as const],
])('during %s, a phone at the ear has a dark screen: %s, and uses the %s', (_, isDark, routeAtEar, call) => {
  useCallStore.getState().set({ ...call, media: 'AUDIO', audioRoute: 'SPEAKER' });
  watchAudioRoutes();
  holdToEarForTest(true);
  expect(phoneState.isScreenDark).toBe(isDark);
  expect(useCallStore.getState().audioRoute).toBe(routeAtEar);
  holdToEarForTest(false);
  expect(phoneState.isScreenDark).toBe(false);
  expect(useCallStore.getState().audioRoute).toBe('SPEAKER');
});
