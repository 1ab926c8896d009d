// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { useSelectedRows } from './use-selected-rows';

vi.mock('expo-router', () => ({ router: {} }));

const { show } = openPage();

const Count = () => `Выбрано ${useSelectedRows().length}`;

test('messages deleted by others are deselected, and the selection ends with the last one', () => {
  const store = createStore(() => ({ selectedIds: new Set(['a', 'b']) as ReadonlySet<string> | null }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  const showWithout = (...deleted: string[]) => {
    const rows = ['a', 'b', 'c'].map((messageId) => ({ messageId, isDeleted: deleted.includes(messageId) }));
    const timeline = { rows: rows as MessageRow[] } as ConversationTimeline;
    act(() => useMessageStore.setState({ byConversation: { chat: timeline } }));
  };
  showWithout();
  show(createElement(ChatViewContext, { value: view }, createElement(Count), createElement(Count)));
  showWithout('a');
  expect(document.body.textContent).toBe('Выбрано 1Выбрано 1');
  showWithout('a', 'b');
  expect(store.getState().selectedIds).toBeNull();
});
