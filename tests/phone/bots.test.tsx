import { afterAll, beforeAll, expect, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
import { screen, signIn, startApp, stopApp, user } from './app';

beforeAll(async () => {
  await startApp();
  await signIn('timur_a@example.com', 'demo-pass-1');
  await user.type(await screen.findByPlaceholderText('Поиск чатов'), 'echo_demo_bot');
  await user.press(await screen.findByText('Эхо (@echo_demo_bot)'));
});
afterAll(stopApp);

test('a user starts a bot, replies with its keyboard and presses an inline button', async () => {
  await user.press(await screen.findByText('Начать'));
  await user.press(await screen.findByText('Ау!'));
  await user.press(await screen.findByLabelText('Подсказка'));
  await screen.findByText('Нажатие дошло');
});

test("the bot's menu replaces the keyboard, and sends a command", async () => {
  await user.press(screen.getByLabelText('Меню бота'));
  expect(screen.getByLabelText('Кнопки бота')).toBeTruthy();
  await user.press(await screen.findByText('Убрать клавиатуру'));
  await screen.findByText(/^Клавиатура убрана/);
  expect(screen.queryByLabelText('Кнопки бота')).toBeNull();
});

test('the thread created by the first reply is listed above the messages or beside them, as the user prefers', async () => {
  await user.press(await screen.findByLabelText('Показывать темы слева'));
  await user.press(await screen.findByRole('tab', { name: /Ау!$/ }));
  await waitFor(() => expect(screen.queryByText('/start')).toBeNull());
  await user.press(screen.getByLabelText('Показывать темы сверху'));
  await screen.findByLabelText('Показывать темы слева');
});
