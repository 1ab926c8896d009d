// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationDetail, MemberRole } from '@/model/types/chats';
import { chat } from '@/storage/test-fixtures';
import { useConversationListStore } from '@/store/conversation-list-store';
import { openPage } from '../../../../tests/helpers/page';
import { type ChatView, ChatViewContext } from '../chat-view';
import { useSyncChatSettings } from './use-sync-chat-settings';

const { show } = openPage();
const onNewRole = vi.fn();

function Chat() {
  useSyncChatSettings(onNewRole);
  return null;
}

/** The role and the version of the members, as known to the list before and after, and to the open chat. */
type KnownRole = [role: MemberRole, version: number];

test.each<[string, KnownRole, KnownRole, KnownRole, MemberRole]>([
  ['a new role', ['MEMBER', 1], ['MEMBER', 1], ['ADMIN', 2], 'ADMIN'],
  [
    'a role that was revoked before the list received it',
    ['MEMBER', 1],
    ['ADMIN', 2],
    ['MEMBER', 3],
    'MEMBER',
  ],
  ['an outdated list', ['MEMBER', 1], ['ADMIN', 3], ['MEMBER', 2], 'ADMIN'],
])('the open chat has the current role after receiving %s', async (_, listed, open, received, role) => {
  onNewRole.mockClear();
  const setListed = ([myRole, groupStateVersion]: KnownRole) =>
    useConversationListStore.setState({
      conversations: [chat({ type: 'group', myRole, groupStateVersion })],
    });
  setListed(listed);
  const detail = { id: 'chat', type: 'group', myRole: open[0], groupStateVersion: open[1] };
  const store = createStore(() => ({ detail: detail as ConversationDetail }));
  const view = { chatId: 'chat', store } as unknown as ChatView;
  show(createElement(ChatViewContext, { value: view }, createElement(Chat)));
  await act(async () => setListed(received));
  expect(store.getState().detail.myRole).toBe(role);
  expect(onNewRole).toHaveBeenCalledTimes(role === open[0] ? 0 : 1);
});
