import { expect, test } from '@jest/globals';
import { act, cleanup, render, screen, userEvent, waitFor } from '@testing-library/react-native/pure';
import type { ReactNode } from 'react';
import { DeviceEventEmitter } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { ImageViewerModal } from '@/features/media/viewers/image-viewer';
import { VideoViewerModal } from '@/features/media/viewers/video-viewer';
import { useAppAlertStore } from '@/store/alert-store';
import { useImageViewerStore, useVideoViewerStore } from '@/store/viewer-stores';
import { WINDOW_METRICS } from './platform/window-metrics';

const FILE = {
  attachmentId: '10000000-0000-4000-8000-000000000000',
  name: 'lake',
  keyB64: '',
  size: 100,
  plainSize: 50,
};
const ACTIONS = { canDelete: false, senderName: 'Анна', onReply() {}, onReplyText() {} };

const renderViewer = (Viewer: () => ReactNode) =>
  render(
    <GestureHandlerRootView>
      <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
        <Viewer />
      </SafeAreaProvider>
    </GestureHandlerRootView>,
  );

test.each([
  [
    'an image',
    ImageViewerModal,
    () => useImageViewerStore.getState().open([{ ...FILE, mime: 'image/jpeg' }], 0, [ACTIONS]),
  ],
  [
    'a video',
    VideoViewerModal,
    () => useVideoViewerStore.getState().open({ ...FILE, mime: 'video/mp4' }, ACTIONS),
  ],
])(
  'above %s, the back button first closes the emoji panel, then asks before it discards the reply',
  async (_, Viewer, open) => {
    const pressBack = () => act(async () => DeviceEventEmitter.emit('hardwareBackPress'));
    await renderViewer(Viewer);
    await act(async () => open());
    const user = userEvent.setup();
    await user.type(await screen.findByLabelText('Ответ'), 'Где это?');
    await user.press(screen.getByLabelText('Эмодзи'));
    await screen.findByLabelText('Клавиатура');
    await pressBack();
    await screen.findByLabelText('Эмодзи');

    const tapAlertButton = async (label: string) => {
      const [question] = useAppAlertStore.getState().queue;
      expect(question?.title).toBe('Выйти без сохранения?');
      await act(async () => {
        useAppAlertStore.setState({ queue: [] });
        question?.buttons.find(({ text }) => text === label)?.onPress?.();
      });
    };
    await pressBack();
    await tapAlertButton('Отмена');
    screen.getByDisplayValue('Где это?');
    await user.press(screen.getByLabelText('Назад'));
    await tapAlertButton('Выйти');
    await waitFor(() => expect(screen.queryByText('Анна')).toBeNull());
    await cleanup();
  },
);

test('an unsent reply is kept while the user views a photo that cannot be replied to', async () => {
  await renderViewer(ImageViewerModal);
  const photos = [FILE, { ...FILE, attachmentId: '2' }].map((file) => ({ ...file, mime: 'image/jpeg' }));
  await act(async () => useImageViewerStore.getState().open(photos, 0, [ACTIONS, null]));
  const user = userEvent.setup();
  await user.type(await screen.findByLabelText('Ответ'), 'Где это?');
  await user.press(screen.getByLabelText('2 из 2'));
  await waitFor(() => expect(screen.queryByLabelText('Ответ')).toBeNull());
  await user.press(screen.getByLabelText('1 из 2'));
  await screen.findByDisplayValue('Где это?');
  await cleanup();
});
