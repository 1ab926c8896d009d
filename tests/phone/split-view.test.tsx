import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { act, waitFor } from '@testing-library/react-native/pure';
import { router } from 'expo-router';
import { Dimensions } from 'react-native';
import { openChatScreen } from '@/features/navigation/open-chat';
import { useWidePaneStore } from '@/ui/wide-layout';
import { screen, signIn, startApp, stopApp } from './app';

const rotate = (width: number, height: number) =>
  act(async () => Dimensions.set({ window: { width, height, scale: 1, fontScale: 1 } }));

beforeAll(async () => {
  await rotate(390, 844);
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText('Игорь Соколов');
});
afterAll(stopApp);

test('a group preview moves beside the list once the user has gone back to it, not while another screen covers it', async () => {
  router.push('/group/join?chatId=1&title=Дозор');
  await screen.findByText('Дозор');
  router.push('/profile/blocked');
  await screen.findByText('Заблокированные');
  await rotate(1200, 800);
  expect(screen.getByText('Заблокированные')).toBeTruthy();
  router.back();
  await waitFor(() => expect(useWidePaneStore.getState().joinPreview?.title).toBe('Дозор'));
  expect(router.canDismiss()).toBe(false);
});

test('a screen opened by its URL gets the chat list below it, so that the user can go back', async () => {
  router.replace('/feed-muted'); // alone, like a page that is loaded by its URL
  await waitFor(() => expect(router.canDismiss()).toBe(true));
  router.back();
  await screen.findByText('Игорь Соколов');
});

test('widening a window that shows the chat list above another page does not add a second list', async () => {
  useWidePaneStore.getState().clear();
  await rotate(390, 844);
  router.replace('/feed-muted');
  await waitFor(() => expect(router.canDismiss()).toBe(false));
  router.push('/profile/blocked');
  await screen.findByText('Заблокированные');
  router.dismissTo('/chats');
  await screen.findByPlaceholderText('Поиск чатов');
  await rotate(1200, 800);
  const lists = screen.getAllByPlaceholderText('Поиск чатов', { includeHiddenElements: true });
  expect(lists).toHaveLength(1);
});

test('a link to a bot opens its chat, and the chat list beside it', async () => {
  router.push('/contacts');
  await screen.findByPlaceholderText('Поиск контактов');
  router.push('/profile/u/echo_demo_bot');
  await waitFor(() => expect(useWidePaneStore.getState().chatId).not.toBeNull());
  await screen.findByPlaceholderText('Поиск чатов');
});

test('a chat that loads slowly does not open if the user has left the screen in the meantime', async () => {
  const open = jest.spyOn(router, 'navigate');
  const navigateWhileLoading = async (navigate: () => void, expectedText: string) => {
    const chat = Promise.withResolvers<string>();
    const opening = openChatScreen(() => chat.promise);
    navigate();
    await screen.findByText(expectedText);
    chat.resolve('late');
    await opening;
    expect(open).not.toHaveBeenCalled();
  };
  await navigateWhileLoading(() => router.push('/profile/blocked'), 'Заблокированные');
  await navigateWhileLoading(() => router.back(), 'Игорь Соколов');
});
