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
  ['no longer has its messages', undefined, 1],
  [
    'waits for its first unread message, which has not been requested',
    { rows: [], unreadAnchorPending: true },
    1,
  ],
  ['has its messages', { rows: [], unreadAnchorPending: false }, 0],
])(
  'whether a chat that returns to the front requests its messages when it %s',
  (_, timeline, requestCount) => {
    const openConversation = vi.fn(async () => {});
    const byConversation = timeline && { chat: timeline as unknown as ConversationTimeline };
    useMessageStore.setState({ openConversation, byConversation: byConversation ?? {} });
    const store = createStore(() => ({ detail: {}, isOpened: true, isLeaving: false, atLiveEnd: true }));
    const view = { chatId: 'chat', store, context: () => ({}) } as unknown as ChatView;
    for (isFocused of [true, false, true]) {
      show(createElement(ChatViewContext, { value: view }, createElement(Chat, { key: 'chat', isFocused })));
      act(() => store.setState({ detail: { groupStateVersion: isFocused } })); // new details of a chat are no reason to request its messages
    }
    expect(openConversation).toHaveBeenCalledTimes(requestCount);
  },
);
