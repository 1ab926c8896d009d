import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { type ChatView, ChatViewContext } from '../chat-view';
import { useSkipInaccessibleChat } from './use-skip-inaccessible-chat';

const router = vi.hoisted(() => ({ canGoBack: () => true, dismissTo: vi.fn() }));
const place = vi.hoisted(() => ({ isFocused: true }));
vi.mock('expo-router', () => ({ router, useIsFocused: () => place.isFocused }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

function Chat() {
  useSkipInaccessibleChat();
  return null;
}

test('going back skips a chat as soon as the server refuses it, but keeps one that the user can still access', async () => {
  const store = createStore(() => ({ detail: { id: 'chat' }, loadError: null as string | null }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  const root = createRoot();
  const look = (isFocused: boolean) =>
    act(async () => {
      place.isFocused = isFocused;
      root.render(createElement(ChatViewContext, { value: view }, createElement(Chat)));
    });
  const refuse = () => store.setState({ loadError: 'Не удалось загрузить чат' });
  await look(true);
  refuse(); // it may have been opened by its URL: the error is displayed
  await look(false);
  await look(true);
  expect(router.dismissTo).not.toHaveBeenCalled();
  refuse(); // offline, this happens only later
  expect(router.dismissTo).toHaveBeenCalledExactlyOnceWith('/chats');
  await act(async () => root.unmount());
});
