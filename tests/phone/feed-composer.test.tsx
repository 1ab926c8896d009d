import { expect, jest, test } from '@jest/globals';
import { act, render, screen, userEvent } from '@testing-library/react-native/pure';
import { DeviceEventEmitter } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { FeedComposer } from '@/features/feed/composer/feed-composer';
import { FeedPlusButton } from '@/features/feed/composer/feed-plus-button';
import { useAppAlertStore } from '@/store/alert-store';

jest.mock('expo-router', () => ({ usePathname: () => '/feed', router: {} }));

const NO_INSETS = { top: 0, right: 0, bottom: 0, left: 0 };
const emitKeyboardEvent = (event: 'keyboardDidShow' | 'keyboardDidHide') =>
  act(async () => void DeviceEventEmitter.emit(event, { endCoordinates: { height: 300 } }));

test('the composer closes with the keyboard unless a menu is open, and keeps its text', async () => {
  await render(
    <SafeAreaProvider initialMetrics={{ frame: { x: 0, y: 0, width: 392, height: 800 }, insets: NO_INSETS }}>
      <FeedPlusButton barHeight={60} />
      <FeedComposer />
    </SafeAreaProvider>,
  );
  const user = userEvent.setup();
  const openComposer = () => user.press(screen.getByLabelText('Новая запись в ленту'));
  const isComposerOpen = () => screen.queryByLabelText('Новая запись в ленту') === null;

  await openComposer();
  await emitKeyboardEvent('keyboardDidShow');
  await user.type(screen.getByLabelText('Что нового?'), 'Доброе утро');
  await user.press(screen.getByLabelText('Прикрепить'));
  await emitKeyboardEvent('keyboardDidHide');
  expect(isComposerOpen()).toBe(true);

  const [attachMenu] = useAppAlertStore.getState().queue;
  attachMenu!.options!.onDismiss!();
  await emitKeyboardEvent('keyboardDidShow');
  await emitKeyboardEvent('keyboardDidHide');
  expect(isComposerOpen()).toBe(false);
  await openComposer();
  expect(screen.getByLabelText('Что нового?').props.value).toBe('Доброе утро');
});
