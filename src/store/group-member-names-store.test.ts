import { expect, test, vi } from 'vitest';
import { getConversationMembers } from '@/api/conversations-api';
import type { ConversationMember } from '@/model/types/chats';
import * as storage from '@/storage/conversations';
import { chat, signInNewUser } from '@/storage/test-fixtures';
import { useGroupMemberNamesStore } from './group-member-names-store';

vi.mock('@/api/conversations-api', () => ({ getConversationMembers: vi.fn() }));

const names = () => useGroupMemberNamesStore.getState().namesByConversation;
const requestNames = (...pairs: [chatId: string, userId: string][]) => {
  for (const pair of pairs) useGroupMemberNamesStore.getState().loadMissingName(...pair);
};
const member = (userId: string, displayName: string) =>
  ({ userId, role: 'MEMBER', joinedAt: '', user: { id: userId, displayName } }) as ConversationMember;

test('missing names are requested once, one group at a time, and again after a failure', async () => {
  signInNewUser();
  await storage.upsertLocalConversation(chat({ conversationId: 'a', type: 'group' }));
  await storage.upsertLocalConversation(chat({ conversationId: 'b', type: 'group' }));
  const { promise: connection, resolve: reconnect } = Promise.withResolvers<void>();
  const getMembers = vi.mocked(getConversationMembers).mockImplementation(async (id) => {
    await connection;
    return id === 'a' ? [member('egor', 'Егор'), member('vera', 'Вера')] : [];
  });
  getMembers.mockRejectedValueOnce(new TypeError('offline'));
  requestNames(['a', 'egor']);
  await vi.waitFor(() => expect(getMembers).toHaveBeenCalledTimes(1));
  await new Promise((resolve) => setTimeout(resolve));

  requestNames(['a', 'egor'], ['a', 'vera'], ['a', 'egor'], ['b', 'who has left']);
  await vi.waitFor(() => expect(getMembers).toHaveBeenCalledTimes(2));
  reconnect();
  await vi.waitFor(() => expect(names()).toEqual({ a: { egor: 'Егор', vera: 'Вера' }, b: {} }));
  requestNames(['b', 'who has left']);
  await new Promise((resolve) => setTimeout(resolve));
  expect(getMembers.mock.calls).toEqual([['a'], ['a'], ['b']]);
});

test('a new name reaches all groups, even if the app closes while the members of one are being stored', async () => {
  signInNewUser();
  const { refresh, storeMembers } = useGroupMemberNamesStore.getState();
  for (const id of ['a', 'b']) await storeMembers(id, [member('egor', 'Егор')]);
  vi.spyOn(storage, 'updateLocalPeople').mockRejectedValueOnce(new Error('the app has closed'));
  await storeMembers('a', [member('egor', 'Егор Ильин')]).catch(() => {});
  await refresh();
  await storeMembers('a', [member('egor', 'Егор Ильин')]);
  expect(names()).toEqual({ a: { egor: 'Егор Ильин' }, b: { egor: 'Егор Ильин' } });
});
