// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useConnectionStore } from '@/store/connection-store';
import { useMessageStore } from '@/store/message-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import type { ShownThreads } from '../threads/topic-view';
import { useLoadFirstRows } from './use-load-first-rows';

vi.mock('expo-router', () => ({ router: {} }));

const { show } = openPage();

const deleted = [{ key: 'a', isDeleted: true }] as MessageRow[];

function Messages({ rows, isByTopic }: { rows: MessageRow[]; isByTopic: boolean }) {
  const timeline = { rows, hasMoreOlder: true } as ConversationTimeline;
  const topics = { isByTopic, view: null, topics: [] } as Partial<ShownThreads> as ShownThreads;
  return useLoadFirstRows(timeline, /* hasNoRows */ true, topics) ? 'searching' : null;
}

test.each([
  ['whose newest messages are all deleted looks for older ones', false, deleted, 1],
  ['that is being opened waits for its newest messages', false, [], 0],
  ['split into topics looks for the first message of the open topic', true, [], 1],
])('a chat %s', (_, isByTopic, rows, times) => {
  const loadOlderHistory = vi.fn(async () => {});
  useMessageStore.setState({ loadOlderHistory });
  const view = { context: () => ({ conversationId: 'chat' }) } as ChatView;
  show(createElement(ChatViewContext, { value: view }, createElement(Messages, { rows, isByTopic })));
  expect(document.body.textContent).toBe('searching');
  expect(loadOlderHistory).toHaveBeenCalledTimes(times);
});

test('offline, the search for older messages stays on the device, and continues once back online', () => {
  const loadOlderHistory = vi.fn(async () => {});
  useMessageStore.setState({ loadOlderHistory });
  useConnectionStore.setState({ isOnline: false });
  const view = { context: () => ({ conversationId: 'chat' }) } as ChatView;
  const messages = createElement(Messages, { rows: deleted, isByTopic: false });
  show(createElement(ChatViewContext, { value: view }, messages));
  expect([document.body.textContent, loadOlderHistory.mock.calls.length]).toEqual(['', 1]);
  act(() => useConnectionStore.setState({ isOnline: true }));
  expect([document.body.textContent, loadOlderHistory.mock.calls.length]).toEqual(['searching', 2]);
});
