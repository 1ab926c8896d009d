import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { act, waitFor } from '@testing-library/react-native/pure';
import { router } from 'expo-router';
import { Dimensions } from 'react-native';
import { openChatScreen } from '@/features/navigation/open-chat';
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

test('a card that nothing lies below gets the list', async () => {
  router.replace('/feed-muted'); // alone, as in a page that is loaded at its address
  await waitFor(() => expect(router.canDismiss()).toBe(true));
  router.back();
  await screen.findByText('Игорь Соколов');
});

test('a window that grows wide over the list and a page below it gets no second list', async () => {
  useWidePaneStore.getState().clear();
  await turn(390, 844);
  router.replace('/feed-muted');
  await waitFor(() => expect(router.canDismiss()).toBe(false));
  router.push('/profile/blocked');
  await screen.findByText('Заблокированные');
  router.dismissTo('/chats');
  await screen.findByPlaceholderText('Поиск чатов');
  await turn(1200, 800);
  const lists = screen.getAllByPlaceholderText('Поиск чатов', { includeHiddenElements: true });
  expect(lists).toHaveLength(1);
});

test('the name of a bot leads into its chat, and to the tab beside it', async () => {
  router.push('/contacts');
  await screen.findByPlaceholderText('Поиск контактов');
  router.push('/profile/u/echo_demo_bot');
  await waitFor(() => expect(useWidePaneStore.getState().chatId).not.toBeNull());
  await screen.findByPlaceholderText('Поиск чатов');
});

test('a chat that comes late follows nobody to another screen, nor back from there', async () => {
  const open = jest.spyOn(router, 'navigate');
  const goMeanwhile = async (go: () => void, seen: string) => {
    const chat = Promise.withResolvers<string>();
    const opening = openChatScreen(() => chat.promise);
    go();
    await screen.findByText(seen);
    chat.resolve('late');
    await opening;
    expect(open).not.toHaveBeenCalled();
  };
  await goMeanwhile(() => router.push('/profile/blocked'), 'Заблокированные');
  await goMeanwhile(() => router.back(), 'Игорь Соколов');
});
