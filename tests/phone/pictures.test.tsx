import { expect, test } from '@jest/globals';
import { render, screen, userEvent, waitFor } from '@testing-library/react-native/pure';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { ImageViewerModal } from '@/features/media/viewers/image-viewer';
import { openStored } from '@/platform/stored-files';
import { useImageViewerStore } from '@/store/viewer-stores';

const WINDOW = {
  frame: { x: 0, y: 0, width: 392, height: 800 },
  insets: { top: 24, right: 0, bottom: 16, left: 0 },
};

const picture = (digit: number) => ({
  attachmentId: `${digit}0000000-0000-4000-8000-000000000000`,
  name: 'photo.jpg',
  mime: 'image/jpeg',
  keyB64: '',
  size: 100,
  plainSize: 50,
});

test('pictures are chosen in the strip, and a message is answered from there', async () => {
  const pictures = [1, 2, 3, 4, 5, 6].map(picture);
  for (const { attachmentId } of pictures) {
    const file = await openStored(`attachments/${attachmentId}-photo.jpg`);
    await file.write(0, Uint8Array.of(1));
    await file.close();
  }
  await render(
    <GestureHandlerRootView>
      <SafeAreaProvider initialMetrics={WINDOW}>
        <ImageViewerModal />
      </SafeAreaProvider>
    </GestureHandlerRootView>,
  );
  expect(screen.queryByText('1 / 6')).toBeNull();

  const answered: string[] = [];
  const actions = pictures.map(({ attachmentId }) => ({
    canDelete: false,
    senderName: `Person ${attachmentId[0]}`,
    onReply: () => answered.push(attachmentId),
  }));
  useImageViewerStore.getState().open(pictures, 99, actions);
  await screen.findByText('Person 6');
  const user = userEvent.setup();
  await user.press(await screen.findByLabelText('5 из 6'));
  await screen.findByText('Person 5');
  await user.press(screen.getByLabelText('Ещё'));
  await user.press(await screen.findByText('Ответить'));
  await waitFor(() => expect(screen.queryByText('Person 5')).toBeNull());
  expect(answered).toEqual([pictures[4]!.attachmentId]);
});
