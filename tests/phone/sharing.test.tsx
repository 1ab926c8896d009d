import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
import { requireNativeModule } from 'expo';
import { useMessageStore } from '@/store/message-store';
import { screen, signIn, startApp, stopApp, user } from './app';

const TEXT = 'Из другой программы';
const shareIntent = requireNativeModule<{ [operation: string]: () => unknown }>('ShareIntent');
const moveToBack = jest.spyOn(shareIntent, 'moveToBack');

const findSentMessages = (text: string) =>
  Object.values(useMessageStore.getState().byConversation).flatMap(({ rows }) =>
    rows.filter(({ renderText, messageId }) => renderText === text && messageId),
  );

beforeAll(async () => {
  jest.spyOn(shareIntent, 'getInitialSharedText').mockImplementation(async () => TEXT);
  await startApp();
});
afterAll(stopApp);

test('a text shared by another app waits for the sign-in, and can then be sent to a chat', async () => {
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText('Отправить в чат');
  const rows = await screen.findAllByText('Соня Климова');
  await user.press(rows.at(-1)!);
  await screen.findByText('1 получатель');
  expect(screen.getByDisplayValue(TEXT)).toBeTruthy();
  await user.press(screen.getByLabelText('Отправить'));
  await waitFor(() => expect(findSentMessages(TEXT)).toHaveLength(1));
  await waitFor(() => expect(moveToBack).toHaveBeenCalled());
});

test('a message can be forwarded from its menu', async () => {
  await user.press((await screen.findAllByText('Соня Климова')).at(-1)!);
  await user.press(await screen.findByText('Приходи вечером на чай?'));
  await user.press(await screen.findByLabelText('Переслать'));
  await user.press((await screen.findAllByText('Избранное')).at(-1)!);
  await user.press(screen.getByLabelText('Отправить'));
  await screen.findByText('Сообщение переслано');
  // With the original.
  await waitFor(() => expect(findSentMessages('Приходи вечером на чай?')).toHaveLength(2));
});
