import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { setOwnUserId } from '@/core/current-account';
import type { ConversationDetail } from '@/model/types/chats';
import type { GroupTopic } from '@/model/types/groups';
import type { MessageRow } from '@/model/types/timeline';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import type { ChatView } from '../chat-view';
import { canReply } from './can-write';

vi.mock('expo-router', () => ({ router: {} }));

const anna = { participant: { id: 'anna' } } as Partial<ConversationDetail>;
const boris = { participant: { id: 'boris' } } as Partial<ConversationDetail>;
const group = { type: 'group', myRole: 'MEMBER' } as const;
const withTopics = { ...group, topicsEnabled: true };

beforeEach(() => {
  setOwnUserId('me');
  useBlockedUsersStore.setState({ ids: new Set(['boris']) });
  const topics = [
    { id: 'open', createdBy: 'anna', closed: false },
    { id: 'closed', createdBy: 'anna', closed: true },
    { id: 'own', createdBy: 'me', closed: true },
  ];
  useGroupTopicsStore.setState({ byChat: { chat: topics as GroupTopic[] } });
});

test.each<[string, boolean, Partial<ConversationDetail>, { topic?: string; notice?: string }?]>([
  ['to a person', true, { type: 'direct', ...anna }],
  ['to a user they have blocked', false, { type: 'direct', ...boris }],
  ['to a call notice', false, { type: 'direct', ...anna }, { notice: 'CALL' }],
  ['in a group', true, group],
  ['in a banned group', false, { ...group, isBanned: true }],
  ['in a channel as a reader', false, { ...group, isChannel: true }],
  ['in a channel as an admin', true, { ...group, isChannel: true, myRole: 'ADMIN' }],
  ['to a service notice', false, { type: 'system' }, { notice: 'KEYS_UPDATED' }],
  ['in a topic', true, withTopics, { topic: 'open' }],
  ['in a closed topic', false, withTopics, { topic: 'closed' }],
  ['in their own closed topic', true, withTopics, { topic: 'own' }],
  [
    'in a closed topic as the owner of the group',
    true,
    { ...withTopics, myRole: 'OWNER' },
    { topic: 'closed' },
  ],
])('replying %s is allowed: %s', (_, expected, detail, { topic, notice } = {}) => {
  useGroupTopicsStore.setState({ selection: topic ? { chat: topic } : {} });
  const view = { chatId: 'chat', store: createStore(() => ({ detail })) } as unknown as ChatView;
  const row = { messageId: 'm', systemNoticeType: notice ?? null } as MessageRow;
  expect(canReply(view, row)).toBe(expected);
});
