import { expect, test } from '@jest/globals';
import { render, screen, userEvent, waitFor } from '@testing-library/react-native/pure';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { VideoViewerModal } from '@/features/media/viewers/video-viewer';
import { openStoredFile } from '@/platform/stored-files';
import { useVideoViewerStore } from '@/store/viewer-stores';
import { WINDOW_METRICS } from './platform/window-metrics';

const VIDEO = {
  attachmentId: '10000000-0000-4000-8000-000000000000',
  name: 'lake.mp4',
  mime: 'video/mp4',
  keyB64: '',
  size: 100,
  plainSize: 50,
  durationSeconds: 3723,
};

test('a video plays from its file, and its message can be replied to from the viewer', async () => {
  const file = await openStoredFile(`attachments/${VIDEO.attachmentId}-${VIDEO.name}`);
  await file.write(0, Uint8Array.of(1));
  await file.close();
  await render(
    <GestureHandlerRootView>
      <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
        <VideoViewerModal />
      </SafeAreaProvider>
    </GestureHandlerRootView>,
  );
  const replies: string[] = [];
  const actions = { canDelete: false, onReply() {}, onReplyText: (text: string) => replies.push(text) };
  useVideoViewerStore.getState().open(VIDEO, actions);
  await screen.findByLabelText('Воспроизвести');
  screen.getByText('1:02:03');

  const user = userEvent.setup();
  await user.type(screen.getByLabelText('Ответ'), ' Где это? ');
  await user.press(screen.getByLabelText('Отправить ответ'));
  await waitFor(() => expect(screen.queryByText(VIDEO.name)).toBeNull());
  expect(replies).toEqual(['Где это?']);
});
