import { expect, test, vi } from 'vitest';
import { AccountChangedError, setDecoyMode } from '@/core/current-account';
import type { UserSummary } from '@/model/types/people';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { setStorageCleaner } from '@/platform/storage-cleanup';
import { getLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import { getLocalDb } from '@/storage/local-db';
import { chat, signInNewUser } from '@/storage/test-fixtures';
import { updatePersonInLists, useConversationListStore } from '.';

test('the archive count drops when an archived chat is read, even offline', async () => {
  const fetchMock = vi.fn(() => Promise.reject(new TypeError('Network request failed')));
  vi.stubGlobal('fetch', fetchMock);
  signInNewUser();
  await upsertLocalConversation(chat({ archived: true, unreadCount: 2 }));
  const list = useConversationListStore.getState;
  const countUnreadChats = () => list().archivedUnreadBySpace[LEGACY_SPACE_ID];
  await list().refreshFromLocal();
  await list().refreshArchivedCount();
  expect(countUnreadChats()).toBe(1);
  fetchMock.mockClear();
  await list().setUnreadCount('chat', 0);
  expect(countUnreadChats()).toBe(0);
  expect(fetchMock).not.toHaveBeenCalled(); // when many messages arrive, each would cause a request
});

test('hidden chats are known before any chat is displayed', async () => {
  signInNewUser();
  await upsertLocalConversation(chat({}));
  await upsertLocalConversation(chat({ conversationId: 'hidden', secret: true }));
  const knowsHiddenChat: boolean[] = [];
  const unsubscribe = useConversationListStore.subscribe(({ conversations, secretIds }) => {
    if (conversations.length > 0) knowsHiddenChat.push(secretIds.has('hidden'));
  });
  await useConversationListStore.getState().loadLocalFirst();
  unsubscribe();
  expect(knowsHiddenChat[0]).toBe(true);
});

test.each(['archived', 'secret'])(
  'an open folder of %s chats is reloaded when a user in it changes their name',
  async (folder) => {
    signInNewUser();
    await upsertLocalConversation(chat({ participantId: 'anna', [folder]: true }));
    await useConversationListStore.getState().loadLocalFirst();
    const getUnreadCounts = () => {
      const { archivedUnreadBySpace, secretUnreadBySpace } = useConversationListStore.getState();
      return folder === 'secret' ? secretUnreadBySpace : archivedUnreadBySpace;
    };
    const initialCounts = getUnreadCounts();
    await updatePersonInLists({ id: 'anna', displayName: 'Аня' } as UserSummary);
    expect(getUnreadCounts()).not.toBe(initialCounts); // a new object makes the open folder reload
  },
);

test('a new device that is full downloads the lists ever less often', async () => {
  signInNewUser();
  const runFullSync = vi.fn(() => Promise.reject(new Error('database or disk is full')));
  useConversationListStore.setState({ runFullSync });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  void useConversationListStore.getState().syncFromServer();
  for (let minute = 0; minute < 30; minute++) await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  expect(runFullSync.mock.calls.length).toBeLessThan(15);
});

test('a full device makes room for the settings that the server has accepted', async () => {
  signInNewUser();
  const onPrefsSent = vi.fn();
  vi.stubGlobal('fetch', async (url: string, { body }: RequestInit) => {
    if (url.endsWith('/prefs')) onPrefsSent(JSON.parse(String(body)));
    return Response.json({});
  });
  await upsertLocalConversation(chat({ lastMessageAt: '2030' }));
  await upsertLocalConversation(chat({ conversationId: 'below', lastMessageAt: '2029' }));
  const db = await getLocalDb();
  for (const write of ['INSERT ON pending_operations', 'UPDATE ON local_conversations']) {
    await db.exec(`CREATE TRIGGER "${write}" BEFORE ${write}
      BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  }
  const list = useConversationListStore.getState;
  await list().refreshFromLocal();
  await list().setPinned('below', true);
  expect(list().conversations).toMatchObject([{ conversationId: 'below', pinned: true }, { pinned: false }]);
  await expect(list().archiveConversation('below')).rejects.toThrow('disk is full');
  setStorageCleaner(async () => {
    await db.exec('DROP TRIGGER "UPDATE ON local_conversations"');
    return true;
  });
  await list().setPinned('below', true);
  expect(list().conversations).toMatchObject([{ conversationId: 'below', pinned: true }, { pinned: false }]);
  expect(onPrefsSent.mock.calls).toEqual([
    [{ pinned: true }],
    [{ archived: true, muted: true }],
    [{ pinned: true }],
  ]);
});

test('a chat hidden just before the decoy PIN is entered is hidden when the real chats return', async () => {
  signInNewUser();
  await upsertLocalConversation(chat({}));
  vi.stubGlobal('fetch', async () => {
    setDecoyMode(true);
    return Response.json({});
  });
  const hiding = useConversationListStore.getState().setSecret('chat', true);
  await expect(hiding).rejects.toThrow(AccountChangedError); // so that no one reports it over the decoy chats
  setDecoyMode(false);
  expect(await getLocalConversation('chat')).toMatchObject({ secret: true });
});
