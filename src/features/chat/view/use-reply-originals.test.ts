// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useConnectionStore } from '@/store/connection-store';
import * as messageStore from '@/store/message-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { useReplyOriginals } from './use-reply-originals';

const { show } = openPage();

function Chat() {
  useReplyOriginals();
  return null;
}

test('the original of a reply is looked up once, and again after a lost connection', async () => {
  const loadReplyOriginals = vi.spyOn(messageStore, 'loadReplyOriginals').mockResolvedValue([]);
  const reply = { messageId: 'm2', replyToMessageId: 'm1' } as MessageRow;
  const showRows = (rows: MessageRow[]) =>
    messageStore.useMessageStore.setState({ byConversation: { chat: { rows } as ConversationTimeline } });
  showRows([reply]);
  const store = createStore(() => ({ replyOriginals: {} as Record<string, MessageRow> }));
  const view = { chatId: 'chat', store, context: () => ({}) } as unknown as ChatView;
  await act(async () => show(createElement(ChatViewContext, { value: view }, createElement(Chat))));
  await act(async () => showRows([reply]));
  expect(loadReplyOriginals).toHaveBeenCalledOnce();

  loadReplyOriginals.mockResolvedValue([{ messageId: 'm1' } as MessageRow]);
  await act(async () => useConnectionStore.setState({ isOnline: false }));
  await act(async () => useConnectionStore.setState({ isOnline: true }));
  expect(store.getState().replyOriginals.m1).toBeDefined();
});
