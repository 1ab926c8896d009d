import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { act, waitFor } from '@testing-library/react-native/pure';
import * as Haptics from 'expo-haptics';
import { DeviceEventEmitter } from 'react-native';
import { useMessageStore } from '@/store/message-store';
import { screen, signIn, startApp, stopApp, user } from './app';

const TEXT = 'Привет с телефона';

beforeAll(async () => {
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await user.press(await screen.findByText('Игорь Соколов'));
  await screen.findByLabelText('Сообщение');
});
afterAll(stopApp);

test('a typed message is displayed and reaches the server', async () => {
  await user.type(screen.getByLabelText('Сообщение'), TEXT);
  await user.press(screen.getByLabelText('Отправить'));
  await screen.findByText(TEXT);
  const timelines = () => Object.values(useMessageStore.getState().byConversation);
  const findSentRows = () =>
    timelines().flatMap(({ rows }) => rows.find((row) => row.renderText === TEXT) ?? []);
  await waitFor(() =>
    expect(findSentRows()).toEqual([expect.objectContaining({ messageId: expect.any(String) })]),
  );
});

test('any reaction can be added to a message', async () => {
  await user.press(screen.getByText(TEXT));
  await user.press(await screen.findByLabelText('Все реакции'));
  await user.press(await screen.findByLabelText('Реакция 🎉'));
  await screen.findByLabelText('Реакция 🎉, 1');
});

test('copying a message gives haptic feedback', async () => {
  const performHaptics = jest.spyOn(Haptics, 'performAndroidHapticsAsync');
  await user.press(screen.getByText(TEXT));
  await user.press(await screen.findByLabelText('Копировать'));
  await waitFor(() => expect(performHaptics).toHaveBeenCalledWith(Haptics.AndroidHaptics.Clock_Tick));
});

test('tapping a message opens its menu, which can reply to it', async () => {
  await user.press(screen.getByText(TEXT));
  await user.press(await screen.findByLabelText('Ответить'));
  await screen.findByLabelText('Не отвечать');
});

test('the back button first closes the menu of a message, then leaves the chat, with haptic feedback each time', async () => {
  const performHaptics = jest.spyOn(Haptics, 'performAndroidHapticsAsync').mockClear();
  const pressBack = () => act(async () => DeviceEventEmitter.emit('hardwareBackPress'));
  await user.press(screen.getAllByText(TEXT)[0]!);
  await screen.findByLabelText('Переслать');
  await pressBack();
  expect(screen.queryByLabelText('Переслать')).toBeNull();
  expect(performHaptics).toHaveBeenCalledTimes(1);
  screen.getByLabelText('Сообщение');
  await pressBack();
  await waitFor(() => expect(screen.queryByLabelText('Сообщение')).toBeNull());
  expect(performHaptics).toHaveBeenCalledTimes(2);
});
