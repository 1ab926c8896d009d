import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationDetail } from '@/model/types/chats';
import type { GroupTopic } from '@/model/types/groups';
import type { MessageRow } from '@/model/types/timeline';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import type { ChatView } from '../chat-view';
import { getMenuItems } from './menu-items';

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('react-native', () => ({ Keyboard: {} }));

test.each([
  ['can return to the composer', false, ['Изменить', 'Удалить']],
  ['can be copied if its topic has been closed', true, ['Копировать', 'Удалить']],
])('a rejected text %s', (_, isTopicClosed, labels) => {
  useGroupTopicsStore.setState({
    byChat: { chat: [{ id: 'roof', closed: isTopicClosed } as GroupTopic] },
    selection: { chat: 'roof' },
  });
  const detail = { type: 'group', topicsEnabled: true, myRole: 'MEMBER' } as ConversationDetail;
  const view = { chatId: 'chat', store: createStore(() => ({ detail })) } as unknown as ChatView;
  const rejected = {
    messageId: null,
    sendStatus: 'failed',
    renderText: 'Берём шифер',
    systemNoticeType: null,
    attachments: [],
  } as unknown as MessageRow;
  const items = getMenuItems(view, rejected, { selectedText: null, hasReaders: false });
  expect(items.map(({ label }) => label)).toEqual(labels);
});

test.each([
  ['an admin', 'ADMIN', true],
  ['a former admin, who has no composer', 'MEMBER', false],
])('a post can be edited by %s', (_, myRole, isEditable) => {
  const detail = { type: 'group', isChannel: true, myRole } as ConversationDetail;
  const view = { chatId: 'chat', store: createStore(() => ({ detail })) } as unknown as ChatView;
  const post = {
    messageId: 'post',
    isOwn: true,
    createdAt: new Date().toISOString(),
    renderText: 'Завтра дождь',
    systemNoticeType: null,
    attachments: [],
    discussionConversationId: null,
  } as unknown as MessageRow;
  const items = getMenuItems(view, post, { selectedText: null, hasReaders: false });
  expect(items.some(({ label }) => label === 'Изменить')).toBe(isEditable);
});
