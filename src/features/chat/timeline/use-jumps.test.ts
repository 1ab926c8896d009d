// @vitest-environment jsdom
import { act, createElement, createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { ALL_TOPICS } from '@/store/group-topics-store';
import { useMessageStore } from '@/store/message-store';
import { startOpening } from '@/store/message-store/opening/openings';
import { openPage } from '../../../../tests/helpers/page';
import { goToMessage } from '../actions/go-to-message';
import { type ChatView, ChatViewContext } from '../chat-view';
import type { TimelineListHandle } from './timeline-list-types';
import { useJumps, usePendingJump } from './use-jumps';

vi.mock('expo-router', () => ({ router: {} }));

const { show } = openPage();

const list = createRef<TimelineListHandle>();
let jumps: ReturnType<typeof useJumps>;
function Messages() {
  jumps = useJumps(list, ALL_TOPICS);
  usePendingJump(jumps.jump);
  return null;
}

function openChat() {
  const rows = [{ messageId: 'a', key: 'a' }] as MessageRow[];
  useMessageStore.setState({ byConversation: { chat: { rows } as ConversationTimeline } });
  const store = createStore(() => ({ detail: null, search: null, highlight: null, pendingJumpTarget: null }));
  const view = { chatId: 'chat', store, context: () => ({}) } as unknown as ChatView;
  const showMessages = () => show(createElement(ChatViewContext, { value: view }, createElement(Messages)));
  return { store, view, showMessages };
}

test('a jump requested before the chat displays any messages still happens', async () => {
  const { store, view, showMessages } = openChat();
  goToMessage(view, 'a');
  await act(async () => showMessages());
  expect(store.getState()).toMatchObject({ highlight: { messageId: 'a' }, pendingJumpTarget: null });
});

test('a jump is in progress while its message loads, even in a chat that is still opening', async () => {
  const { showMessages } = openChat();
  showMessages();
  const { canPaint } = startOpening('chat');
  const loading = Promise.withResolvers<null>();
  useMessageStore.setState({ jumpToMessage: () => loading.promise });
  const jump = jumps.jump('elsewhere');
  expect([jumps.isJumpPending(), canPaint()]).toEqual([true, false]);
  loading.resolve(null);
  await jump;
  expect(jumps.isJumpPending()).toBe(false);
});

test('the highlight of a jump disappears along with its messages', async () => {
  const { store, showMessages } = openChat();
  showMessages();
  await act(() => jumps.jump('a'));
  expect(store.getState().highlight).toMatchObject({ messageId: 'a' });
  show(); // another topic
  expect(store.getState().highlight).toBeNull();
});
