import { expect, jest, test } from '@jest/globals';
import { getNativeSodium } from '@/crypto/aead';
import { screen, signIn, startApp, stopApp } from './app';

/** The sender's name precedes the text once it is known. */
const LATEST_MESSAGES = /Бронирую\?$/;

test('the first start asks the user to sign in, and shows their chats', async () => {
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText(LATEST_MESSAGES);
  expect(getNativeSodium()).not.toBeNull();
  await stopApp();
});

test('the next start shows the chats offline', async () => {
  jest.resetModules();
  process.env.EXPO_PUBLIC_API_URL = 'http://localhost:1';
  const next: typeof import('./app') = require('./app');
  await next.startApp();
  await next.screen.findByText(LATEST_MESSAGES);
  await next.stopApp();
});
