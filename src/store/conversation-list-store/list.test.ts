import { expect, test, vi } from 'vitest';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { upsertLocalConversation } from '@/storage/conversations';
import { chat, signInSomebodyNew } from '@/storage/test-records';
import { useConversationListStore } from '.';

test('without a line, too, the archive counts no chat any more that was read there', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Network request failed')));
  signInSomebodyNew();
  await upsertLocalConversation(chat({ archived: true, unreadCount: 2 }));
  const list = useConversationListStore.getState;
  const unread = () => list().archivedUnreadBySpace[LEGACY_SPACE_ID];
  await list().refreshFromLocal();
  await list().refreshArchivedCount();
  expect(unread()).toBe(1);
  await list().setUnreadCount('chat', 0);
  expect(unread()).toBe(0);
});

test('which chats are hidden is known before any chat is shown', async () => {
  signInSomebodyNew();
  await upsertLocalConversation(chat({}));
  await upsertLocalConversation(chat({ conversationId: 'hidden', secret: true }));
  const known: boolean[] = [];
  const stop = useConversationListStore.subscribe(({ conversations, secretIds }) => {
    if (conversations.length > 0) known.push(secretIds.has('hidden'));
  });
  await useConversationListStore.getState().loadLocalFirst();
  stop();
  expect(known[0]).toBe(true);
});
