import { afterEach, expect, jest, test } from '@jest/globals';
import { cleanup, fireEvent, render, screen, userEvent, waitFor } from '@testing-library/react-native/pure';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { consumePendingShare, hasPendingShare } from '@/features/chat-list/sharing/pending-share';
import { VideoNoteRecorder } from '@/features/media/camera/video-note-recorder';
import { listenForShares } from '@/shell/share-intake';
import { LockedContext } from '@/ui/window-layers';
import { cameraLog } from './platform/camera';
import { WINDOW_METRICS } from './platform/window-metrics';

const mockPhoto = { uri: 'file:///cache/1.jpeg', mimeType: 'image/jpeg', fileName: null };
jest.mock('expo-image-picker', () => ({
  getPendingResultAsync: async () => ({ canceled: false, assets: [mockPhoto] }),
}));

const user = userEvent.setup();
const onRecorded = jest.fn();
const onCancel = jest.fn();

const renderRecorder = (isLocked: boolean) => (
  <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
    <LockedContext value={isLocked}>
      <VideoNoteRecorder autoStart onRecorded={onRecorded} onInterrupted={jest.fn()} onCancel={onCancel} />
    </LockedContext>
  </SafeAreaProvider>
);

async function startVideoNote() {
  cameraLog.length = 0;
  await render(renderRecorder(/* isLocked */ false));
  await waitFor(() => expect(cameraLog).toContain('record for 30 s'));
}

afterEach(cleanup);

test('permissions are requested one after the other, and switching the camera does not interrupt a video note', async () => {
  await startVideoNote();
  await user.press(screen.getByLabelText('Сменить камеру'));
  await waitFor(() => expect(cameraLog).toContain('use back camera'));
  await user.press(screen.getByLabelText('Отправить'));
  const note = { uri: 'file:///cache/video.mp4', mime: 'video/mp4' };
  await waitFor(() => expect(onRecorded).toHaveBeenCalledWith(note, expect.any(Number)));
  expect(cameraLog).toEqual([
    'camera?',
    'camera: yes',
    'microphone?',
    'microphone: yes',
    'use front camera',
    'record for 30 s',
    'use back camera',
  ]);
});

test('the back button discards the video note', async () => {
  await startVideoNote();
  const [window] = screen.container.queryAll(({ type }) => type === 'Modal');
  await fireEvent(window!, 'requestClose'); // the only event that a phone sends
  expect(onCancel).toHaveBeenCalledTimes(1);
  await cleanup();
  expect(cameraLog.at(-1)).toBe('cancel');
});

test('locking the app closes the recorder, but not before a recording has ended', async () => {
  await startVideoNote();
  onCancel.mockClear();
  await screen.rerender(renderRecorder(/* isLocked */ true));
  expect(onCancel).not.toHaveBeenCalled();
  await user.press(screen.getByLabelText('Отправить'));
  await waitFor(() => expect(onCancel).toHaveBeenCalled());
});

test('a photo taken while the app was killed behind the camera can still be sent', async () => {
  const stop = listenForShares();
  await waitFor(() => expect(hasPendingShare()).toBe(true));
  const { uri, mimeType } = mockPhoto;
  expect(consumePendingShare()?.items).toEqual([{ uri, mimeType, name: 'photo.jpg' }]);
  stop();
});
