// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test } from 'vitest';
import { chat } from '@/storage/test-fixtures';
import { openPage } from '../../tests/helpers/page';
import { useConversationListStore } from './conversation-list-store';
import { useChatsInStableOrder, useInitialChats } from './stable-chat-order';

const { show } = openPage();

function ChatPicker() {
  const chats = useChatsInStableOrder().map(
    ({ conversationId, lastPreviewText }) => conversationId + lastPreviewText,
  );
  return `${chats} after ${useInitialChats().map(({ conversationId }) => conversationId)}`;
}

test('once the chat list is complete, a new message does not reorder the chats to choose from', async () => {
  const setChatList = (isComplete: boolean, ...chats: string[]) =>
    act(async () => {
      const conversations = chats.map(([id, text]) => chat({ conversationId: id!, lastPreviewText: text! }));
      useConversationListStore.setState({ isComplete, conversations });
    });
  await setChatList(false, 'a1');
  await act(async () => show(createElement(ChatPicker)));
  await setChatList(true, 'b1', 'a1');
  await setChatList(true, 'c1', 'a2', 'b1');
  expect(document.body.textContent).toBe('b1,a2,c1 after b,a');
});
