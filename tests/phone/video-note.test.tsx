import { expect, jest, test } from '@jest/globals';
import { act, render, screen, userEvent, waitFor } from '@testing-library/react-native/pure';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { AttachmentVideoNote } from '@/features/media/video-note';
import { openStoredFile } from '@/platform/stored-files';
import { WINDOW_METRICS } from './platform/window-metrics';

const mockListeners = new Map<string, Set<(event: object) => void>>();
const mockPlayer = {
  playing: false,
  duration: 5,
  status: 'readyToPlay',
  timeUpdateEventInterval: 0,
  currentTime: 0,
  play() {},
  pause() {},
  addListener(name: string, listener: (event: object) => void) {
    const listeners = mockListeners.get(name) ?? new Set();
    mockListeners.set(name, listeners.add(listener));
    return { remove: () => listeners.delete(listener) };
  },
};
jest.mock('expo-video', () => ({ useVideoPlayer: () => mockPlayer, VideoView: () => null }));

const NOTE = {
  attachmentId: '10000000-0000-4000-8000-000000000001',
  name: 'note.mp4',
  mime: 'video/mp4',
  kind: 'video_note' as const,
  keyB64: 'a',
  size: 100,
  plainSize: 50,
  durationSeconds: 5,
};
test('a video note shrinks again once it has ended', async () => {
  const file = await openStoredFile(`attachments/${NOTE.attachmentId}-${NOTE.name}`);
  await file.write(0, Uint8Array.of(1));
  await file.close();
  await render(
    <GestureHandlerRootView>
      <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
        <AttachmentVideoNote attachment={NOTE} expandedWidth={300} />
      </SafeAreaProvider>
    </GestureHandlerRootView>,
  );
  await userEvent.setup().press(await screen.findByLabelText('Видеосообщение'));
  await screen.findByLabelText('Закрыть видеосообщение');
  // Android reports the end first; nothing is rendered between the two events.
  await act(async () => {
    for (const name of ['playToEnd', 'playingChange']) {
      for (const listener of mockListeners.get(name) ?? []) listener({ isPlaying: false });
    }
  });
  await waitFor(() => expect(screen.queryByLabelText('Закрыть видеосообщение')).toBeNull());
});
