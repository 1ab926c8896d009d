import { expect, jest, test } from '@jest/globals';
import { act, render, screen, userEvent } from '@testing-library/react-native/pure';
import { DeviceEventEmitter } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { FeedComposer } from '@/features/feed/composer/feed-composer';
import { FeedPlusButton } from '@/features/feed/composer/feed-plus-button';
import { useAppAlertStore } from '@/store/alert-store';

jest.mock('expo-router', () => ({ usePathname: () => '/feed', router: {} }));

const NO_INSETS = { top: 0, right: 0, bottom: 0, left: 0 };
const keyboard = (event: 'keyboardDidShow' | 'keyboardDidHide') =>
  act(async () => void DeviceEventEmitter.emit(event, { endCoordinates: { height: 300 } }));

test('the composer closes with the keyboard, but not if a menu is in front of it, and keeps its text', async () => {
  await render(
    <SafeAreaProvider initialMetrics={{ frame: { x: 0, y: 0, width: 392, height: 800 }, insets: NO_INSETS }}>
      <FeedPlusButton barHeight={60} />
      <FeedComposer />
    </SafeAreaProvider>,
  );
  const user = userEvent.setup();
  const open = () => user.press(screen.getByLabelText('Новая запись в ленту'));
  const isUp = () => screen.queryByLabelText('Новая запись в ленту') === null;

  await open();
  await keyboard('keyboardDidShow');
  await user.type(screen.getByLabelText('Что нового?'), 'Доброе утро');
  await user.press(screen.getByLabelText('Прикрепить'));
  await keyboard('keyboardDidHide');
  expect(isUp()).toBe(true);

  useAppAlertStore.getState().queue[0]!.options!.onDismiss!();
  await keyboard('keyboardDidShow');
  await keyboard('keyboardDidHide');
  expect(isUp()).toBe(false);
  await open();
  expect(screen.getByLabelText('Что нового?').props.value).toBe('Доброе утро');
});
