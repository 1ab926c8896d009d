// @vitest-environment jsdom
import { act, createElement, createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { ALL_TOPICS } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../contract';
import type { TimelineListHandle } from './timeline-list-types';
import { useJumps } from './use-jumps';

vi.mock('expo-router', () => ({ router: {} }));

const { show } = openPage();

const list = createRef<TimelineListHandle>();
let jump: ReturnType<typeof useJumps>;
function Messages() {
  jump = useJumps(list, () => {}, ALL_TOPICS);
  return null;
}

test('the mark of a jump goes with the messages that it led to', async () => {
  const rows = [{ messageId: 'a', key: 'a' }] as MessageRow[];
  useMessageStore.setState({ byConversation: { chat: { rows } as ConversationTimeline } });
  const store = createStore(() => ({ detail: null, highlight: null }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  show(createElement(ChatViewContext, { value: view }, createElement(Messages)));
  await act(() => jump('a'));
  expect(store.getState().highlight).toMatchObject({ messageId: 'a' });
  show(); // another topic
  expect(store.getState().highlight).toBeNull();
});
