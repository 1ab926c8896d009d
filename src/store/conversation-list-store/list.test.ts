import { expect, test, vi } from 'vitest';
import { applyInboxDelta, commitInboxBaseline } from '@/messaging/inbox-state';
import type { UserSummary } from '@/model/types/people';
import { LEGACY_SPACE_ID } from '@/model/types/spaces';
import { upsertLocalConversation } from '@/storage/conversations';
import { getLocalDb } from '@/storage/local-db';
import { enqueuePendingOperation } from '@/storage/pending-operations';
import { chat, signInSomebodyNew } from '@/storage/test-records';
import { useMediaToastStore } from '../media-toast-store';
import { showPerson, useConversationListStore } from '.';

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

test.each(['archived', 'secret'])(
  'an open folder of %s chats is read again when somebody in it has a new name',
  async (folder) => {
    signInSomebodyNew();
    await upsertLocalConversation(chat({ participantId: 'anna', [folder]: true }));
    await useConversationListStore.getState().loadLocalFirst();
    const versions = () => {
      const { archivedUnreadBySpace, secretUnreadBySpace } = useConversationListStore.getState();
      return folder === 'secret' ? secretUnreadBySpace : archivedUnreadBySpace;
    };
    const before = versions();
    await showPerson({ id: 'anna', displayName: 'Аня' } as UserSummary);
    expect(versions()).not.toBe(before);
  },
);

test('on a full device the list shows what the server has taken of its settings, until it is written', async () => {
  signInSomebodyNew();
  const told = vi.fn();
  vi.stubGlobal('fetch', async (url: string, { body }: RequestInit) => {
    if (url.endsWith('/prefs')) told(JSON.parse(String(body)));
    return Response.json({});
  });
  await commitInboxBaseline('1');
  await upsertLocalConversation(chat({ lastMessageAt: '2030' }));
  await upsertLocalConversation(chat({ conversationId: 'below', lastMessageAt: '2029' }));
  await enqueuePendingOperation({
    ...{ operationId: '1', dedupeKey: 'prefs:below', kind: 'conversation_prefs' },
    ...{ conversationId: 'below', targetId: null, payload: { dndDays: null } },
  });
  const db = await getLocalDb();
  const tables = ['local_conversations', 'pending_operations'];
  const writes = tables.flatMap((table) => ['INSERT', 'UPDATE', 'DELETE'].map((verb) => [verb, table]));
  for (const [verb, table] of writes) {
    await db.exec(`CREATE TRIGGER no_${verb}_${table} BEFORE ${verb} ON ${table}
      BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  }
  const list = useConversationListStore.getState;
  const shown = () => list().conversations.map((chat) => [chat.conversationId, chat.pinned, chat.muted]);
  await list().setPinned('below', true);
  await list().setMuted('below', true);
  await list().refreshFromLocal();
  expect(shown()).toEqual([
    ['below', true, true],
    ['chat', false, false],
  ]);
  await list().archiveConversation('chat');
  expect(useMediaToastStore.getState().message).toMatch(/^Чат переместится/);
  expect(told.mock.calls.flat()).toEqual([
    { pinned: true },
    { muted: true },
    { archived: true, muted: true },
  ]);

  for (const [verb, table] of writes) await db.exec(`DROP TRIGGER no_${verb}_${table}`);
  // Another device has unmuted it since.
  const entry = (conversationId: string, pinned: boolean, muted: boolean) => ({
    ...{ conversationId, pinned, muted, mutedUntil: null, archived: false, secret: false, spaceId: null },
    ...{ unreadCount: 0, lastMessageAt: null, lastMessageSequence: null },
  });
  const conversations = [entry('below', true, false), entry('chat', false, true)];
  await applyInboxDelta({ revision: '2', hasMore: false, conversations });
  await list().refreshFromLocal(['below']);
  expect(shown()[0]).toEqual(['below', true, false]);
  await list().setPinned('below', false);
  expect(shown()).toEqual([
    ['chat', false, true],
    ['below', false, false],
  ]);
});
