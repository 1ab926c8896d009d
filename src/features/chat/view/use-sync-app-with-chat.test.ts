// @vitest-environment jsdom
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { signInNewUser } from '@/storage/test-fixtures';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { useSyncAppWithChat } from './use-sync-app-with-chat';

const { show } = openPage();

function Chat() {
  useSyncAppWithChat({ fromFeed: false });
  return null;
}

test('opening a direct chat does not download the contacts again', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  const fetchMock = vi.fn(async (_url: string) => Response.json({ contacts: [] }));
  vi.stubGlobal('fetch', fetchMock);
  await useContactsStore.getState().refresh();
  const store = createStore(() => ({ detail: { type: 'direct' } }));
  const view = { embedded: true, store } as unknown as ChatView;
  show(createElement(ChatViewContext, { value: view }, createElement(Chat)));
  await useContactsStore.getState().refresh(); // responds after any request of the chat
  expect(fetchMock.mock.calls.filter(([url]) => url.endsWith('/contacts'))).toHaveLength(2);
});
