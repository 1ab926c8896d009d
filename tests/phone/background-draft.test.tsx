import { expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
import { documentPath, readTextSync } from '@/platform/files';
import { screen, signIn, startApp, stopApp, user } from './app';
import { setAppState } from './platform/app-state';

test('a draft survives if the app is killed in the background', async () => {
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await user.press(await screen.findByText(/: Бронирую\?$/));
  await user.type(await screen.findByPlaceholderText('Сообщение'), 'Недописанное');
  setAppState('background');
  await waitFor(() => expect(readTextSync(documentPath('notes.json'))).toContain('Недописанное'));
  await stopApp();

  jest.resetModules();
  const restartedApp: typeof import('./app') = require('./app');
  await restartedApp.startApp();
  await restartedApp.screen.findByText(/Недописанное/);
  await restartedApp.stopApp();
});
