import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { HiddenChatGuard } from './hidden-chat-guard';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

test.each([
  ['of a hidden chat', 'before the lists are read', false],
  ['of another chat', 'before the lists are read', false],
  ['of a hidden chat', 'later', false],
  ['of another chat', 'later', true],
  ['of a hidden chat', 'in the open folder', true],
])('the page %s %s is rendered: %s', async (whose, when, isRendered) => {
  const isRead = when !== 'before the lists are read';
  const secretIds = new Set(isRead ? ['hidden'] : []);
  useConversationListStore.setState({ isLoadingInitial: !isRead, secretIds });
  useHiddenChatsStore.setState({ revealed: when === 'in the open folder' });
  const [Page, Placeholder] = [vi.fn(() => null), vi.fn(() => null)];
  const root = createRoot();
  const chatId = whose === 'of a hidden chat' ? 'hidden' : 'other';
  await act(async () =>
    root.render(createElement(HiddenChatGuard, { chatId, Placeholder }, createElement(Page))),
  );
  expect([Page, Placeholder].map(({ mock }) => mock.calls.length > 0)).toEqual([isRendered, !isRead]);
  await act(async () => root.unmount());
  useHiddenChatsStore.setState({ revealed: false });
});
