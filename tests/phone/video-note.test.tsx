import { expect, jest, test } from '@jest/globals';
import { act, render, screen, userEvent, waitFor } from '@testing-library/react-native/pure';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { AttachmentVideoNote } from '@/features/media/video-note';
import { openStoredFile } from '@/platform/stored-files';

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
    const all = mockListeners.get(name) ?? new Set();
    mockListeners.set(name, all.add(listener));
    return { remove: () => all.delete(listener) };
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
const WINDOW = {
  frame: { x: 0, y: 0, width: 392, height: 800 },
  insets: { top: 24, right: 0, bottom: 16, left: 0 },
};

test('a video note shrinks again once it has ended', async () => {
  const file = await openStoredFile(`attachments/${NOTE.attachmentId}-${NOTE.name}`);
  await file.write(0, Uint8Array.of(1));
  await file.close();
  await render(
    <GestureHandlerRootView>
      <SafeAreaProvider initialMetrics={WINDOW}>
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
