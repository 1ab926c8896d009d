import { jest, test } from '@jest/globals';
import { AppState } from 'react-native';
import { screen, signIn, startApp, stopApp, user } from './app';

test('half a text outlives the end of the app in the background', async () => {
  const listened = jest.mocked(AppState.addEventListener);
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await user.press(await screen.findByText(/: Бронирую\?$/));
  await user.type(await screen.findByPlaceholderText('Сообщение'), 'Недописанное');
  await new Promise((resolve) => setTimeout(resolve, 500));
  AppState.currentState = 'background';
  for (const [event, listener] of [...listened.mock.calls]) {
    if (event === 'change') listener('background' as never);
  }
  await new Promise((resolve) => setTimeout(resolve, 500));
  await stopApp();

  jest.resetModules();
  const next: typeof import('./app') = require('./app');
  await next.startApp();
  await next.screen.findByText(/Недописанное/);
  await next.stopApp();
});
