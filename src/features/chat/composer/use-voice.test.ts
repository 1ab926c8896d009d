import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { noteHiddenChatsActivity, useHiddenChatsStore } from '@/store/hidden-chats-store';
import { useVoice, type Voice } from './use-voice';

const MINUTE = 60_000;
const stop = vi.fn(async () => 'blob:voice');
vi.mock('@/platform/audio-recorder', () => ({
  startRecorder: async () => ({
    level: () => ({ durationMs: 1000, db: -20 }),
    pause() {},
    resume() {},
    stop,
  }),
}));
vi.mock('expo-router', () => ({ useIsFocused: () => true }));
vi.mock('react-native-reanimated', () => ({ useSharedValue: (value: number) => ({ value }) }));
vi.mock('../sends/send-media', () => ({ handleSendVoice() {} }));
const view = { store: createStore(() => ({ isRecording: false, discardRequest: null })) };
vi.mock('../contract', () => ({ useChatView: () => view }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
afterEach(() => void vi.useRealTimers());

let voice: Voice | undefined;
function Composer() {
  voice = useVoice();
  return null;
}

test('the hidden chats stay while somebody speaks into one of them', async () => {
  vi.useFakeTimers();
  noteHiddenChatsActivity();
  useHiddenChatsStore.setState({ revealed: true });
  const root = createRoot();
  await act(async () => root.render(createElement(Composer)));
  await act(async () => voice?.startLocked());
  for (let minute = 0; minute < 12; minute += 1) await act(async () => vi.advanceTimersByTimeAsync(MINUTE));
  expect(useHiddenChatsStore.getState().revealed).toBe(true);
  await act(async () => root.unmount());
  for (let minute = 0; minute < 12; minute += 1) await vi.advanceTimersByTimeAsync(MINUTE);
  expect(useHiddenChatsStore.getState().revealed).toBe(false);
});
