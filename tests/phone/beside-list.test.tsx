import { afterAll, beforeAll, expect, test } from '@jest/globals';
import { act, waitFor } from '@testing-library/react-native/pure';
import { router } from 'expo-router';
import { Dimensions } from 'react-native';
import { useWidePaneStore } from '@/ui/wide-layout';
import { screen, signIn, startApp, stopApp } from './app';

const turn = (width: number, height: number) =>
  act(async () => Dimensions.set({ window: { width, height, scale: 1, fontScale: 1 } }));

beforeAll(async () => {
  await turn(390, 844);
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText('Игорь Соколов');
});
afterAll(stopApp);

test('a group to join moves beside the list when the way back has led to it, not from below another screen', async () => {
  router.push('/group/join?chatId=1&title=Дозор');
  await screen.findByText('Дозор');
  router.push('/profile/blocked');
  await screen.findByText('Заблокированные');
  await turn(1200, 800);
  expect(screen.getByText('Заблокированные')).toBeTruthy();
  router.back();
  await waitFor(() => expect(useWidePaneStore.getState().joinPreview?.title).toBe('Дозор'));
  expect(router.canDismiss()).toBe(false);
});
