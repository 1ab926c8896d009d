import { expect, jest, test } from '@jest/globals';
import { render, screen, userEvent } from '@testing-library/react-native/pure';
import { requireNativeModule } from 'expo';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { AttachmentPickerSheet } from '@/features/media/gallery/attachment-sheet';
import { WINDOW_METRICS } from './platform/window-metrics';

const noop = () => {};
test('photos and a video are picked from the gallery in order, with a caption', async () => {
  const onSend = jest.fn();
  await render(
    <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
      <AttachmentPickerSheet
        onSend={onSend}
        onPickFile={noop}
        onPickCamera={noop}
        onPickImageFallback={noop}
        onClose={noop}
      />
    </SafeAreaProvider>,
  );
  const user = userEvent.setup();
  await user.press(await screen.findByLabelText('Фото 2.jpg'));
  await user.press(screen.getByLabelText('Фото 3.jpg'));
  await user.press(screen.getByLabelText('Видео clip.mp4'));
  await user.press(screen.getByLabelText('Фото 3.jpg')); // deselects it
  screen.getByText('Выбраны 2 фотографии');
  await user.type(screen.getByLabelText('Подпись'), ' Озеро ');
  await user.press(screen.getByLabelText('Отправить'));
  const [[items, caption]] = onSend.mock.calls as [[{ name: string; mime: string }[], string]];
  expect(items.map(({ name, mime }) => [name, mime])).toEqual([
    ['2.jpg', 'image/jpeg'],
    ['clip.mp4', 'video/mp4'],
  ]);
  expect(caption).toBe('Озеро');
});

test('a user who has given the app access to only a few photos can pick others with the system picker', async () => {
  const library = requireNativeModule('ExpoMediaLibraryNext');
  library.getPermissionsAsync = async () => ({ granted: true, accessPrivileges: 'limited' });
  const openSystemPicker = jest.fn();
  await render(
    <SafeAreaProvider initialMetrics={WINDOW_METRICS}>
      <AttachmentPickerSheet
        onSend={noop}
        onPickFile={noop}
        onPickCamera={noop}
        onPickImageFallback={openSystemPicker}
        onClose={noop}
      />
    </SafeAreaProvider>,
  );
  await userEvent.setup().press(await screen.findByText('Выбрать через систему'));
  expect(openSystemPicker).toHaveBeenCalled();
});
