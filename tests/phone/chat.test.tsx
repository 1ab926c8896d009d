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

test('what is typed is shown and reaches the server', async () => {
  await user.type(screen.getByLabelText('Сообщение'), TEXT);
  await user.press(screen.getByLabelText('Отправить'));
  await screen.findByText(TEXT);
  const timelines = () => Object.values(useMessageStore.getState().byConversation);
  const sent = () => timelines().flatMap(({ rows }) => rows.find((row) => row.renderText === TEXT) ?? []);
  await waitFor(() => expect(sent()).toEqual([expect.objectContaining({ messageId: expect.any(String) })]));
});

test('a message gets any of the reactions', async () => {
  await user.press(screen.getByText(TEXT));
  await user.press(await screen.findByLabelText('Все реакции'));
  await user.press(await screen.findByLabelText('Реакция 🎉'));
  await screen.findByLabelText('Реакция 🎉, 1');
});

test('the phone ticks when a message is copied', async () => {
  const tick = jest.spyOn(Haptics, 'performAndroidHapticsAsync');
  await user.press(screen.getByText(TEXT));
  await user.press(await screen.findByLabelText('Копировать'));
  await waitFor(() => expect(tick).toHaveBeenCalledWith(Haptics.AndroidHaptics.Clock_Tick));
});

test('a message that is pressed shows its menu, and the menu answers it', async () => {
  await user.press(screen.getByText(TEXT));
  await user.press(await screen.findByLabelText('Ответить'));
  await screen.findByLabelText('Не отвечать');
});

test("the back button closes a message's menu, and then leaves the chat", async () => {
  const pressBack = () => act(async () => DeviceEventEmitter.emit('hardwareBackPress'));
  await user.press(screen.getAllByText(TEXT)[0]!);
  await screen.findByLabelText('Переслать');
  await pressBack();
  expect(screen.queryByLabelText('Переслать')).toBeNull();
  screen.getByLabelText('Сообщение');
  await pressBack();
  await waitFor(() => expect(screen.queryByLabelText('Сообщение')).toBeNull());
});
