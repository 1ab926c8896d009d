import { afterAll, beforeAll, expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
import { router } from 'expo-router';
import { useConversationListStore } from '@/store/conversation-list-store';
import { screen, signIn, startApp, stopApp, user } from './app';

beforeAll(async () => {
  await startApp();
  await signIn('marina_v@example.com', 'demo-pass-1');
  await screen.findByText('Игорь Соколов');
});
afterAll(stopApp);

test('a user who opens another chat while a group is being created finds the group when they go back', async () => {
  const { conversations } = useConversationListStore.getState();
  const realFetch = fetch;
  const response = Promise.withResolvers<void>();
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    if (request?.method === 'POST' && String(address).endsWith('/conversations/group'))
      await response.promise;
    return realFetch(address, request);
  });
  router.push('/chats/new-group');
  await user.type(await screen.findByPlaceholderText('Название группы'), 'Поход');
  await user.press(screen.getByText('Создать группу'));
  router.push(`/chats/${conversations[0]!.conversationId}`);
  await waitFor(() => expect(screen.queryByPlaceholderText('Название группы')).toBeNull());
  response.resolve();
  await waitFor(() =>
    expect(useConversationListStore.getState().conversations.length).toBeGreaterThan(conversations.length),
  );
  router.back();
  await screen.findByText('Поход');
  expect(screen.queryByPlaceholderText('Название группы')).toBeNull();
});
