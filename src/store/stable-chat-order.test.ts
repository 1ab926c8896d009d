// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test } from 'vitest';
import { chat } from '@/storage/test-fixtures';
import { openPage } from '../../tests/helpers/page';
import { useConversationListStore } from './conversation-list-store';
import { useChatsInStableOrder, useInitialChats } from './stable-chat-order';

const { show } = openPage();

function Choice() {
  const chats = useChatsInStableOrder().map(
    ({ conversationId, lastPreviewText }) => conversationId + lastPreviewText,
  );
  return `${chats} after ${useInitialChats().map(({ conversationId }) => conversationId)}`;
}

test('once the chat list is complete, a new message does not reorder the chats to choose from', async () => {
  const listed = (isComplete: boolean, ...chats: string[]) =>
    act(async () => {
      const conversations = chats.map(([id, text]) => chat({ conversationId: id!, lastPreviewText: text! }));
      useConversationListStore.setState({ isComplete, conversations });
    });
  await listed(false, 'a1');
  await act(async () => show(createElement(Choice)));
  await listed(true, 'b1', 'a1');
  await listed(true, 'c1', 'a2', 'b1');
  expect(document.body.textContent).toBe('b1,a2,c1 after b,a');
});
