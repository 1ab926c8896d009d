// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { saveScrollPosition } from './scroll-positions';
import { useSavedScrollPosition } from './use-saved-scroll-position';

const { show } = openPage();

const rows = [{ key: 'new' }] as MessageRow[];
const timeline = { isLoadingInitial: false, unreadAnchorSequence: null } as ConversationTimeline;
function Messages({ hasNewMessages }: { hasNewMessages: boolean }) {
  useSavedScrollPosition(timeline, rows, 'chat/food', /* hasTarget */ false, async () => hasNewMessages);
  return null;
}

test.each([
  ['loads', { hasNewMessages: false, times: 1 }],
  ['does not load if the topic has new messages', { hasNewMessages: true, times: 0 }],
])('the history around the position where a topic was left %s', async (_, { hasNewMessages, times }) => {
  const jumpToMessage = vi.fn(async () => null);
  useMessageStore.setState({ jumpToMessage });
  saveScrollPosition('chat/food', { key: 'old', top: 0, messageId: 'old' });
  const store = createStore(() => ({ isOpened: true }));
  const view = { chatId: 'chat', store, context: () => ({}) } as unknown as ChatView;
  const messages = createElement(Messages, { hasNewMessages, key: String(hasNewMessages) });
  await act(async () => show(createElement(ChatViewContext, { value: view }, messages)));
  expect(jumpToMessage).toHaveBeenCalledTimes(times);
});
