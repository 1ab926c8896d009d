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
  ['that is ringing', { phase: 'outgoing', media: 'AUDIO', videoEnabled: false } as const, true],
  ['that is active', { phase: 'active', media: 'AUDIO', videoEnabled: false } as const, true],
  ['with video', { phase: 'active', media: 'AUDIO', videoEnabled: true } as const, false],
])('holding the phone to the ear during a call %s', (_, call, isDark) => {
  useCallStore.getState().set({ ...call, audioRoute: 'SPEAKER' });
  watchAudioRoutes();
  holdToEarForTest(true);
  expect(phoneState.isScreenDark).toBe(isDark);
  expect(useCallStore.getState().audioRoute).toBe(isDark && call.phase === 'active' ? 'EARPIECE' : 'SPEAKER');
  holdToEarForTest(false);
  expect(phoneState.isScreenDark).toBe(false);
  expect(useCallStore.getState().audioRoute).toBe('SPEAKER');
});
