import { expect, test } from '@jest/globals';
import { screen } from '@testing-library/react-native/pure';
import { getNativeSodium } from '@/crypto/aead';
import { signIn, startApp } from './app';

test('a first start asks who is there, and lets in who knows the password', async () => {
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  // Decrypted on the way from the server to the phone's database.
  expect(await screen.findByText('И ещё вопрос: в каком часу электричка?')).toBeTruthy();
  expect(getNativeSodium()).not.toBeNull();
});
