import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ConversationDetail, ConversationMember } from '@/model/types/chats';
import { type ChatView, ChatViewContext, type ChatViewState, EMPTY_PEOPLE } from '../chat-view';
import { buildChatPeople, updatePeople, useChatPeople } from './use-chat-people';

const member = (userId: string, displayName: string, role = 'MEMBER') =>
  ({ userId, role, user: { id: userId, displayName, username: userId } }) as ConversationMember;
const group = (...members: ConversationMember[]) =>
  buildChatPeople(
    { type: 'group', members } as ConversationDetail,
    new Map(),
    new Map([['anna', 'Редактор']]),
  );

test('reloading a chat replaces only those parts of its people that have changed', () => {
  const first = updatePeople(EMPTY_PEOPLE, group(member('anna', 'Анна'), member('boris', 'Борис', 'OWNER')));
  expect(first.tags).toMatchObject({ anna: { text: 'Редактор' }, boris: { text: 'Владелец' } });
  expect(updatePeople(first, group(member('anna', 'Анна'), member('boris', 'Борис', 'OWNER')))).toBe(first);

  const renamed = updatePeople(first, group(member('anna', 'Аня')));
  expect(renamed.names).toEqual({ anna: 'Аня', boris: 'Борис' });
  expect(renamed.avatars).toBe(first.avatars);
});

const Comments = () => void useChatPeople();

test('the comments on a message name its author, even one who has not commented', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('fetch', async () => Response.json({ user: { id: 'boris', displayName: 'Борис' } }));
  const detail = { type: 'group', isDiscussionThread: true } as ConversationDetail;
  const discussionParent = { chatId: 'group', chat: null, row: { senderId: 'boris', isOwn: false } };
  const store = createStore(() => ({ people: EMPTY_PEOPLE, detail, discussionParent }) as ChatViewState);
  const value = { chatId: 'comments', store } as ChatView;
  await act(async () =>
    createRoot().render(createElement(ChatViewContext, { value }, createElement(Comments))),
  );
  await vi.waitFor(() => expect(store.getState().people.names).toEqual({ boris: 'Борис' }));
});
