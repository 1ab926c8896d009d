import { expect, jest, test } from '@jest/globals';
import { getNativeSodium } from '@/crypto/aead';
import { screen, signIn, startApp, stopApp } from './app';

/** The end of a chat's preview, which starts with the sender's name once it is known. */
const LATEST_MESSAGE = /Бронирую\?$/;

test('the first start asks the user to sign in, and shows their chats', async () => {
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText(LATEST_MESSAGE);
  expect(getNativeSodium()).not.toBeNull();
  await stopApp();
});

test('the next start shows the chats offline', async () => {
  jest.resetModules();
  process.env.EXPO_PUBLIC_API_URL = 'http://localhost:1';
  const restartedApp: typeof import('./app') = require('./app');
  await restartedApp.startApp();
  await restartedApp.screen.findByText(LATEST_MESSAGE);
  await restartedApp.stopApp();
});
