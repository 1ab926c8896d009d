import { expect, jest, test } from '@jest/globals';
import {
  act,
  cleanup,
  fireEvent,
  render,
  screen,
  userEvent,
  waitFor,
} from '@testing-library/react-native/pure';
import { Image } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { ImageViewerModal } from '@/features/media/viewers/image-viewer';
import { THUMBNAIL_STEP } from '@/features/media/viewers/thumbnail-positions';
import { getStoredFileUri, openStoredFile } from '@/platform/stored-files';
import { useImageViewerStore } from '@/store/viewer-stores';
import { ImageView } from '@/ui/image-view';
import { createSolidWebp } from '../helpers/solid-image';
import { WINDOW_METRICS } from './platform/window-metrics';

const createPhoto = (digit: number) => ({
  attachmentId: `${digit}0000000-0000-4000-8000-000000000000`,
  name: 'photo.jpg',
  mime: 'image/jpeg',
  keyB64: '',
  size: 100,
  plainSize: 50,
});

test.each([
  [4000, true],
  [12_000, false],
])(
  'the displayed photo is only downscaled if the device cannot render its full size: %d × 3000',
  async (width, isFullResolution) => {
    const size = Promise.resolve({ width, height: 3000 });
    jest.spyOn(Image, 'getSize').mockImplementation(() => size);
    await render(<ImageView uri="file:///lake.jpg" isFullResolution />);
    await act(() => size);
    const [view] = screen.container.queryAll(({ props }) => 'allowDownscaling' in props);
    expect(view?.props.allowDownscaling).toBe(!isFullResolution);
    await cleanup();
  },
);

test.each([
  [4000, true],
  [16_384, false],
])('a received image of a few bytes and %d pixels per side is rendered: %s', async (side, isRendered) => {
  const file = await openStoredFile(`attachments/${side}`);
  await file.write(0, createSolidWebp(side));
  await file.close();
  const onError = jest.fn();
  await render(<ImageView uri={(await getStoredFileUri(`attachments/${side}`))!} onError={onError} />);
  expect(screen.container.queryAll(({ props }) => 'allowDownscaling' in props)).toHaveLength(
    isRendered ? 1 : 0,
  );
  expect(onError).toHaveBeenCalledTimes(isRendered ? 0 : 1);
  await cleanup();
});

test('photos are selected in the thumbnail strip, and can be replied to from there', async () => {
  const photos = [1, 2, 3, 4, 5, 6].map(createPhoto);
  for (const { attachmentId } of photos) {
    const file = await openStoredFile(`attachments/${attachmentId}-photo.jpg`);
    await file.write(0, Uint8Array.of(1));
    await file.close();
  }
  await render(
    <GestureHandlerRootView>
      <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
        <ImageViewerModal />
      </SafeAreaProvider>
    </GestureHandlerRootView>,
  );
  expect(screen.queryByText('1 / 6')).toBeNull();

  const repliedTo: string[] = [];
  const actions = photos.map(({ attachmentId }) => ({
    canDelete: false,
    senderName: `Person ${attachmentId[0]}`,
    onReply: () => repliedTo.push(attachmentId),
  }));
  useImageViewerStore.getState().open(photos, 99, actions); // opens the last one
  await screen.findByText('Person 6');
  const user = userEvent.setup();
  await user.press(await screen.findByLabelText('5 из 6'));
  await screen.findByText('Person 5');

  // The strip also reports the end of scrolls that the user did not start.
  const [strip] = screen.container.queryAll(({ props }) => Boolean(props.onMomentumScrollEnd));
  const createScrollEvent = (photoIndex: number) => ({
    nativeEvent: { contentOffset: { x: photoIndex * THUMBNAIL_STEP, y: 0 } },
  });
  await fireEvent(strip!, 'momentumScrollEnd', createScrollEvent(2));
  screen.getByText('Person 5');
  await fireEvent(strip!, 'scrollBeginDrag', createScrollEvent(4));
  await fireEvent(strip!, 'momentumScrollEnd', createScrollEvent(3));
  await screen.findByText('Person 4');
  await user.press(screen.getByLabelText('Ещё'));
  await user.press(await screen.findByText('Ответить'));
  await waitFor(() => expect(screen.queryByText('Person 4')).toBeNull());
  expect(repliedTo).toEqual([photos[3]!.attachmentId]);
});
