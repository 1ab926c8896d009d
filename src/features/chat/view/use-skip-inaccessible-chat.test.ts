import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { type ChatView, ChatViewContext } from '../chat-view';
import { useSkipInaccessibleChat } from './use-skip-inaccessible-chat';

const router = vi.hoisted(() => ({ canGoBack: () => true, dismissTo: vi.fn() }));
const screen = vi.hoisted(() => ({ isFocused: true }));
vi.mock('expo-router', () => ({ router, useIsFocused: () => screen.isFocused }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

function Chat() {
  useSkipInaccessibleChat();
  return null;
}

test('going back skips a chat as soon as the server refuses it, but keeps one that the user can still access', async () => {
  const store = createStore(() => ({ detail: { id: 'chat' }, loadError: null as string | null }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  const root = createRoot();
  const setFocused = (isFocused: boolean) =>
    act(async () => {
      screen.isFocused = isFocused;
      root.render(createElement(ChatViewContext, { value: view }, createElement(Chat)));
    });
  const denyAccess = () => store.setState({ loadError: 'Не удалось загрузить чат' });
  await setFocused(true);
  denyAccess(); // it may have been opened by its URL: the error is displayed
  await setFocused(false);
  await setFocused(true);
  expect(router.dismissTo).not.toHaveBeenCalled();
  denyAccess(); // offline, this happens only later
  expect(router.dismissTo).toHaveBeenCalledExactlyOnceWith('/chats');
  await act(async () => root.unmount());
});
