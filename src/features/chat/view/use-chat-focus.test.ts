// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationTimeline } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { useChatFocus } from './use-chat-focus';

let isFocused = true;
vi.mock('expo-router', () => ({ router: {}, useIsFocused: () => isFocused }));
vi.mock('./use-chat-detail', () => ({ loadDetail: async () => {} }));

const { show } = openPage();

function Chat(_: { isFocused: boolean }) {
  useChatFocus();
  return null;
}

test.each([
  ['no longer has its messages', 1, undefined],
  ['has not requested its first unread message', 1, { rows: [], unreadAnchorPending: true }],
  ['has its messages', 0, { rows: [], unreadAnchorPending: false }],
])('a chat that %s requests messages %d times when it returns to the front', (_, requestCount, timeline) => {
  const openConversation = vi.fn(async () => {});
  const byConversation = timeline && { chat: timeline as unknown as ConversationTimeline };
  useMessageStore.setState({ openConversation, byConversation: byConversation ?? {} });
  const store = createStore(() => ({ detail: {}, isOpened: true, isLeaving: false, atLiveEnd: true }));
  const view = { chatId: 'chat', store, context: () => ({}) } as unknown as ChatView;
  for (const isInFront of [true, false, true]) {
    isFocused = isInFront;
    show(createElement(ChatViewContext, { value: view }, createElement(Chat, { key: 'chat', isFocused })));
    // New details alone must not trigger a request.
    act(() => store.setState({ detail: { groupStateVersion: isFocused } }));
  }
  expect(openConversation).toHaveBeenCalledTimes(requestCount);
});
