import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { type ApiUser, signIn } from '../../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../../tests/helpers/server';

let server: TestServer;
let folder: string;
let signOut = async () => {};

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-lists-'));
});
afterEach(async () => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  await signOut(); // otherwise the app would keep running during the next tests
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

type Person = Awaited<ReturnType<TestServer['createAccount']>>;

/** Starts the app from scratch. */
async function startApp() {
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.resetModules();
  const { useAuthStore } = await import('@/store/auth-store');
  const { useAppLockStore } = await import('@/store/app-lock-store');
  const { useConversationListStore } = await import('@/store/conversation-list-store');
  const { usePresenceStore } = await import('@/store/presence-store');
  const { ensureDeviceIdentified } = await import('@/crypto/device-registration');
  await import('@/store/message-store');
  const list = () => useConversationListStore.getState();
  signOut = () => useAuthStore.getState().logout();
  return {
    list,
    lock: () => useAppLockStore.getState(),
    /** Waits until the app receives all events: a new device reopens its channel once it has its name. */
    async waitForConnection() {
      await ensureDeviceIdentified();
      await vi.waitFor(() => expect(usePresenceStore.getState().isSocketConnected).toBe(true));
    },
    signIn: ({ email, password }: Person) => useAuthStore.getState().login(email, password ?? ''),
    signOut,
    find: (id: string) => list().conversations.find(({ conversationId }) => conversationId === id),
  };
}

/** Creates a chat with a new user, who has written in it. */
async function createChat(user: ApiUser) {
  const peer = await signIn(server);
  const { body } = await user.call('POST', '/conversations/direct', { userId: peer.id });
  const { id } = body.conversation;
  const write = () =>
    peer.call('POST', `/conversations/${id}/messages`, {
      clientMessageId: randomUUID(),
      ciphertext: 'x',
      cryptoFormat: 'STUB_V1',
      senderDeviceId: peer.deviceId,
    });
  await write();
  return { id, peer, write };
}

/** Holds back the lists returned by the server until `release` is called. */
function delayLists(): { requested: Promise<void>; release(): void } {
  let release = () => {};
  let onRequest = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  const requested = new Promise<void>((resolve) => (onRequest = resolve));
  const send = globalThis.fetch;
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const response = await send(url, init);
    await response.clone().arrayBuffer(); // whoever waits for a response can rely on its body
    if (url.includes('/conversations?')) {
      onRequest();
      await released;
    }
    return response;
  });
  return { requested, release };
}

test('changes made while the lists are loading win over the lists', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const [pinned, archived, secret, deleted, read, written] = await Promise.all(
    Array.from({ length: 6 }, () => createChat(otherDevice)),
  );
  const owner = await signIn(server);
  const created = await owner.call('POST', '/conversations/group', { memberIds: [otherDevice.id] });
  const groupId = created.body.conversation.id;
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(read!.id)?.unreadCount).toBe(1));
  await app.waitForConnection();

  const { requested, release } = delayLists();
  const sync = app.list().syncFromServer({ full: true });
  await requested;
  await app.list().setPinned(pinned!.id, true);
  await app.list().archiveConversation(archived!.id);
  await app.list().setSecret(secret!.id, true);
  await app.list().hideConversation(deleted!.id);
  await app.list().setUnreadCount(read!.id, 0);
  await written!.write();
  await owner.call('PATCH', `/conversations/${groupId}/members/${otherDevice.id}/role`, { role: 'ADMIN' });
  await written!.peer.call('PATCH', '/users/me', { displayName: 'Вера Новикова' });
  const newChat = await createChat(otherDevice);
  await vi.waitFor(() => {
    expect(app.find(written!.id)?.participantDisplayName).toBe('Вера Новикова');
    expect(app.find(written!.id)?.unreadCount).toBe(2);
    expect(app.find(newChat.id)).toBeDefined();
    expect(app.find(groupId)?.myRole).toBe('ADMIN');
  });
  release();
  await sync;

  const direct = app.list().conversations.filter(({ type }) => type === 'direct');
  expect(new Set(direct.map(({ conversationId }) => conversationId))).toEqual(
    new Set([pinned!.id, read!.id, written!.id, newChat.id]),
  );
  expect(app.find(pinned!.id)?.pinned).toBe(true);
  expect(app.find(read!.id)?.unreadCount).toBe(0);
  expect(app.find(written!.id)).toMatchObject({ unreadCount: 2, participantDisplayName: 'Вера Новикова' });
  expect(app.find(groupId)?.myRole).toBe('ADMIN');
  expect(app.list().secretIds).toEqual(new Set([secret!.id]));
});

test('an inbox page that arrives while the lists are being written wins over them', async () => {
  const anna = await server.createAccount();
  const { id, write } = await createChat(await signIn(server, anna, { device: false }));
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(id)?.unreadCount).toBe(1));
  await app.waitForConnection();
  const muteEvents = ['message.new', 'inbox.changed', 'unread_count_changed'];
  await server.control('PATCH', '/switches', { muteEvents });
  const storage = await import('@/storage/conversations');
  const { runInboxSync } = await import('@/messaging/inbox-sync');
  const { upsertLocalConversations } = storage;
  let inboxSync: Promise<unknown> | undefined;
  vi.spyOn(storage, 'upsertLocalConversations').mockImplementation(async (records, columns) => {
    if (!inboxSync && records.some(({ conversationId }) => conversationId === id)) {
      await write();
      inboxSync = runInboxSync('push');
      await Promise.race([inboxSync, new Promise((resolve) => setTimeout(resolve, 1000))]);
    }
    await upsertLocalConversations(records, columns);
  });
  await app.list().syncFromServer({ full: true });
  await inboxSync;
  await app.list().refreshFromLocal();
  expect(app.find(id)?.unreadCount).toBe(2);
  await server.control('PATCH', '/switches', { muteEvents: [] });
});

test('changing a setting while the lists are loading does not discard a role that only they contain', async () => {
  const anna = await server.createAccount();
  const { id: memberId } = await signIn(server, anna, { device: false });
  const owner = await signIn(server);
  const created = await owner.call('POST', '/conversations/group', { memberIds: [memberId] });
  const groupId = created.body.conversation.id;
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  const send = globalThis.fetch;
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) =>
    url.includes('/inbox/delta') ? Promise.resolve(new Response('{}', { status: 500 })) : send(url, init),
  );
  await owner.call('PATCH', `/conversations/${groupId}/members/${memberId}/role`, { role: 'ADMIN' });
  const { requested, release } = delayLists();
  const sync = app.list().syncFromServer({ full: true });
  await requested;
  await app.list().setPinned(groupId, true);
  release();
  await sync;
  expect(app.find(groupId)).toMatchObject({ pinned: true, myRole: 'ADMIN' });
});

test('the lists do not restore the badge of a chat whose read mark has not reached the server', async () => {
  const anna = await server.createAccount();
  const { id } = await createChat(await signIn(server, anna, { device: false }));
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(id)?.unreadCount).toBe(1));
  const { advanceOwnReadMarks } = await import('@/storage/messages');
  await advanceOwnReadMarks([{ conversationId: id, sequence: '1000' }], { isSent: false });
  await app.list().setUnreadCount(id, 0);
  await app.list().syncFromServer({ full: true });
  expect(app.find(id)?.unreadCount).toBe(0);
});

test('groups show the new name of a member even if the app closes while the lists are being stored', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const { peer } = await createChat(otherDevice);
  const { body } = await otherDevice.call('POST', '/conversations/group', { memberIds: [peer.id] });
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  const { useGroupMemberNamesStore } = await import('@/store/group-member-names-store');
  const { loadMissingName } = useGroupMemberNamesStore.getState();
  const groupId = body.conversation.id;
  const getName = () => useGroupMemberNamesStore.getState().namesByConversation[groupId]?.[peer.id];
  loadMissingName(groupId, peer.id);
  await vi.waitFor(() => expect(getName()).toBeTruthy());
  await server.control('PATCH', '/switches', { muteEvents: ['person.changed'] });
  await peer.call('PATCH', '/users/me', { displayName: 'Вера Новикова' });
  const storage = await import('@/storage/conversations');
  vi.spyOn(storage, 'updateLocalPeople').mockRejectedValueOnce(new Error('the app has closed'));
  for (let start = 0; start < 2; start++) await app.list().syncFromServer({ full: true });
  expect(getName()).toBe('Вера Новикова');
  await server.control('PATCH', '/switches', { muteEvents: [] });
});

test('chats that are in no list are removed, except those that arrive during the comparison', async () => {
  const app = await startApp();
  await app.signIn(await server.createAccount());
  await app.list().syncFromServer();
  const storage = await import('@/storage/conversations');
  const { chat } = await import('@/storage/test-fixtures');
  const { listLocalConversationIds, upsertLocalConversation } = storage;
  await upsertLocalConversation(chat({ conversationId: 'removed' }));
  const newIds: string[] = [];
  // Another tab stores a chat right after each read.
  vi.spyOn(storage, 'listLocalConversationIds').mockImplementation(async () => {
    const ids = await listLocalConversationIds();
    const conversationId = `new ${newIds.length}`;
    newIds.push(conversationId);
    await upsertLocalConversation(chat({ conversationId }));
    return ids;
  });
  await app.list().syncFromServer({ full: true });
  const localIds = await listLocalConversationIds();
  expect(newIds.length).toBeGreaterThan(0);
  expect([...newIds, 'removed'].filter((id) => !localIds.has(id))).toEqual(['removed']);
});

test('a new device whose first request fails does not treat its chat list as complete, and retries', async () => {
  const anna = await server.createAccount();
  const { id } = await createChat(await signIn(server, anna, { device: false }));
  const app = await startApp();
  const send = globalThis.fetch;
  let isBroken = true;
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) =>
    isBroken && /\/(conversations|inbox)\b/.test(url)
      ? Promise.resolve(new Response('{}', { status: 503 }))
      : send(url, init),
  );
  await app.signIn(anna);
  await app.list().syncFromServer();
  expect(app.list().isComplete).toBe(false);
  isBroken = false;
  await vi.waitFor(() => expect(app.list().isComplete).toBe(true));
  expect(app.find(id)).toBeDefined();
});

test('while its lists fail, a new device does not download all last messages again and again', async () => {
  const app = await startApp();
  const send = globalThis.fetch;
  let downloads = 0;
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    if (url.includes('/inbox/delta?since=0')) downloads++;
    return url.includes('/conversations')
      ? Promise.resolve(new Response('{}', { status: 500 }))
      : send(url, init);
  });
  await app.signIn(await server.createAccount());
  for (let attempt = 0; attempt < 3; attempt++) await app.list().syncFromServer();
  expect(downloads).toBe(1);
});

test('a new device shows its chats even if the archive cannot be loaded, and later the archive', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const { id } = await createChat(otherDevice);
  const archived = await createChat(otherDevice);
  await otherDevice.call('PATCH', `/conversations/${archived.id}/prefs`, { archived: true });
  const app = await startApp();
  const send = globalThis.fetch;
  let attempts = 0;
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    if (url.includes('includeSystem=true')) attempts += 1;
    const isBroken =
      attempts === 1 ? url.includes('archived=true') : attempts === 2 && url.includes('/conversations?');
    return isBroken ? Promise.resolve(new Response('{}', { status: 500 })) : send(url, init);
  });
  await app.signIn(anna);
  await app.list().syncFromServer();
  expect(app.find(id)).toBeDefined();
  const { getLocalConversation } = await import('@/storage/conversations');
  await expect
    .poll(async () => (await getLocalConversation(archived.id))?.lastMessageSenderId, { timeout: 20_000 })
    .toBeTruthy();
});

test('an inbox page that never loads holds back neither the chats nor the pages after it', async () => {
  const anna = await server.createAccount();
  const { id, write } = await createChat(await signIn(server, anna, { device: false }));
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(id)?.lastMessageSequence).toBeTruthy());
  await server.control('PATCH', '/switches', { muteEvents: ['message.new', 'unread_count_changed'] });
  const { getLocalInboxState } = await import('@/messaging/inbox-state');
  const { revision } = await getLocalInboxState();
  const send = globalThis.fetch;
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    const since = /\/inbox\/delta\?since=(\d+)/.exec(url)?.[1];
    const isLost = since && Number(since) <= Number(revision);
    return isLost ? Promise.resolve(new Response('{}', { status: 500 })) : send(url, init);
  });
  const { sequence: lostSequence } = (await write()).body.message;
  for (let attempt = 0; attempt < 3; attempt++) await app.list().syncFromServer();
  await vi.waitFor(() =>
    expect(app.find(id)).toMatchObject({ unreadCount: 2, lastMessageSequence: lostSequence }),
  );
  const { sequence: laterSequence } = (await write()).body.message;
  await vi.waitFor(() =>
    expect(app.find(id)).toMatchObject({ unreadCount: 3, lastMessageSequence: laterSequence }),
  );
  await server.control('PATCH', '/switches', { muteEvents: [] });
});

test('a message written right before the lists are requested again arrives with the next delta', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const { id, write } = await createChat(otherDevice);
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  const muteEvents = ['message.new', 'inbox.changed', 'unread_count_changed'];
  await server.control('PATCH', '/switches', { muteEvents });
  await createChat(otherDevice);
  // Reports a chat that the device does not know: the next sync requests the lists.
  await app.list().syncFromServer();
  const send = globalThis.fetch;
  let sequence: string | undefined;
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const response = await send(url, init);
    if (url.includes('/inbox/delta?')) sequence ??= (await write()).body.message.sequence;
    return response;
  });
  await app.list().syncFromServer();
  await app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(id)).toMatchObject({ lastMessageSequence: sequence }));
  await server.control('PATCH', '/switches', { muteEvents: [] });
});

test('a new device shows its chats in the right order immediately', async () => {
  const anna = await server.createAccount();
  const { id } = await createChat(await signIn(server, anna, { device: false }));
  const app = await startApp();
  await app.signIn(anna);
  const { useConversationListStore } = await import('@/store/conversation-list-store');
  const times: unknown[] = [];
  useConversationListStore.subscribe(() => {
    const chat = app.find(id);
    if (chat) times.push(chat.lastMessageAt);
  });
  const { release } = delayLists();
  const { mock } = vi.spyOn(globalThis, 'fetch');
  const sync = app.list().syncFromServer();
  // The newest messages load alongside the lists.
  await vi.waitFor(() => {
    const callIndex = mock.calls.findIndex(([url]) => String(url).includes('/inbox/delta?since=0'));
    expect(mock.settledResults[callIndex]?.type).toBe('fulfilled');
  });
  release();
  await sync;
  await vi.waitFor(() => expect(times[0]).toBeTruthy());
});

test('on a new device, a chat shows its last message while the message of another chat still waits for its key', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const { id } = await createChat(otherDevice);
  // The list is first updated after 16 chats.
  for (let count = 0; count < 15; count++) {
    await otherDevice.call('POST', '/conversations/group', { memberIds: [] });
  }
  const newest = await createChat(otherDevice);
  const app = await startApp();
  const { setInboxMessagesIngester } = await import('@/messaging/inbox-sync');
  const { ingestInboxMessages } = await import('@/store/message-store/arriving/ingest');
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  setInboxMessagesIngester(async (chatId, ...args) => {
    if (chatId === newest.id) await released;
    return ingestInboxMessages(chatId, ...args);
  });
  await app.signIn(anna);
  const sync = app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(id)?.lastMessageSenderId).toBeTruthy());
  release();
  await sync;
});

test('a new device shows the last message of an archived chat even if the first requests for it fail', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const { id } = await createChat(otherDevice);
  await otherDevice.call('PATCH', `/conversations/${id}/prefs`, { archived: true });
  const app = await startApp();
  const send = globalThis.fetch;
  const failures = ['/inbox/delta?since=0', `/conversations/${id}/messages`];
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (!failures[0] || !url.includes(failures[0])) return send(url, init);
    failures.shift();
    return new Response('{}', { status: 503 });
  });
  await app.signIn(anna);
  await app.list().syncFromServer();
  const { getLocalConversation } = await import('@/storage/conversations');
  await expect.poll(async () => (await getLocalConversation(id))?.lastMessageSenderId).toBeTruthy();
});

test('a new device keeps counting unread messages while the last messages of its chats are loading', async () => {
  const anna = await server.createAccount();
  const { id, write } = await createChat(await signIn(server, anna, { device: false }));
  const app = await startApp();
  const send = globalThis.fetch;
  const { promise: released, resolve: release } = Promise.withResolvers<void>();
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (url.includes('/inbox/delta?since=0')) await released;
    return send(url, init);
  });
  await app.signIn(anna);
  const sync = app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(id)?.unreadCount).toBe(1));
  await app.waitForConnection();
  // The server also sends no events while the channel is reopening.
  await server.control('PATCH', '/switches', { muteEvents: ['message.new', 'unread_count_changed'] });
  await write();
  await vi.waitFor(() => expect(app.find(id)?.unreadCount).toBe(2));
  await server.control('PATCH', '/switches', { muteEvents: [] });
  const { getLocalInboxState } = await import('@/messaging/inbox-state');
  expect(await getLocalInboxState()).toMatchObject({ needsFullSync: true }); // in case the app closes now
  release();
  await sync;
  expect(await getLocalInboxState()).toMatchObject({ needsFullSync: false });
});

test('a new device follows the inbox even if the server did not return its revision, and then no lists, at first', async () => {
  const anna = await server.createAccount();
  await createChat(await signIn(server, anna, { device: false }));
  const app = await startApp();
  await server.control('PATCH', '/switches', { failNext: { count: 1, status: 503, path: '/inbox/delta' } });
  await app.signIn(anna);
  await app.list().syncFromServer();
  await server.control('PATCH', '/switches', { failNext: { count: 1, status: 503, path: '/conversations' } });
  const { getLocalInboxState } = await import('@/messaging/inbox-state');
  await vi.waitFor(async () => expect((await getLocalInboxState()).revision).not.toBeNull(), 10_000);
});

test('when an inbox page never loads, the lists supply its counts even if other counts change in the meantime', async () => {
  const anna = await server.createAccount();
  const { id, write } = await createChat(await signIn(server, anna, { device: false }));
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(id)?.unreadCount).toBe(1));
  await app.waitForConnection();
  const { runInboxSync } = await import('@/messaging/inbox-sync');
  const { revision } = await runInboxSync('push');
  const send = globalThis.fetch;
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (url.includes(`since=${revision}&`)) return new Response('{}', { status: 500 });
    if (url.includes('/conversations?')) await app.list().setUnreadCount('another', 1);
    return send(url, init);
  });
  await server.control('PATCH', '/switches', { muteEvents: ['message.new', 'unread_count_changed'] });
  await write();
  for (let attempt = 0; attempt < 3; attempt++) await runInboxSync('push');
  await app.list().syncFromServer({ full: true });
  expect(app.find(id)?.unreadCount).toBe(2);
  await server.control('PATCH', '/switches', { muteEvents: [] });
});

test('missed messages arrive even while others write faster than the server responds', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const [missed, busy] = await Promise.all([createChat(otherDevice), createChat(otherDevice)]);
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(busy.id)?.unreadCount).toBe(1));
  await app.waitForConnection();
  await server.control('PATCH', '/switches', { muteEvents: ['message.new', 'unread_count_changed'] });
  await missed.write();
  await server.control('PATCH', '/switches', { muteEvents: [] });
  const send = globalThis.fetch;
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const response = await send(url, init);
    if (!url.includes('/inbox/delta?')) return response;
    const previousCount = app.find(busy.id)!.unreadCount;
    await busy.write();
    await vi.waitFor(() => expect(app.find(busy.id)?.unreadCount).toBeGreaterThan(previousCount));
    return response;
  });
  await app.list().syncFromServer();
  expect(app.find(missed.id)?.unreadCount).toBe(2);
});

test('the archive counts include new messages and a chat archived on another device', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const { id, write } = await createChat(otherDevice);
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  await vi.waitFor(() => expect(app.find(id)?.lastMessageSequence).toBeTruthy());
  const sequence = app.find(id)?.lastMessageSequence;
  await otherDevice.call('POST', `/conversations/${id}/read`, { sequence });
  await otherDevice.call('PATCH', `/conversations/${id}/prefs`, { archived: true });
  const getArchiveCounts = () =>
    [app.list().archivedCountBySpace, app.list().archivedUnreadBySpace].map(Object.values);
  await vi.waitFor(() => expect(getArchiveCounts()).toEqual([[1], [0]]));
  await write();
  await vi.waitFor(() => expect(getArchiveCounts()).toEqual([[1], [1]]));
  await otherDevice.call('PATCH', `/conversations/${id}/prefs`, { hidden: true });
  await vi.waitFor(() => expect(getArchiveCounts()).toEqual([[], []]));
});

test('a space disappears when another user removes this user from it', async () => {
  const [anna, boris] = [await server.createAccount(), await server.createAccount()];
  const owner = await signIn(server, boris, { device: false });
  const { id: spaceId } = (await owner.call('POST', '/spaces', {})).body;
  const { token } = (await owner.call('GET', `/spaces/${spaceId}/invite-link`)).body;
  const otherDevice = await signIn(server, anna, { device: false });
  await otherDevice.call('POST', `/space-invite-links/${token}/accept`);
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  const { useSpacesStore } = await import('@/store/spaces-store');
  const isListed = () => useSpacesStore.getState().spaces.some(({ id }) => id === spaceId);
  await useSpacesStore.getState().refresh();
  expect(isListed()).toBe(true);
  await owner.call('DELETE', `/spaces/${spaceId}/members/${otherDevice.id}`);
  await vi.waitFor(() => expect(isListed()).toBe(false));
});

test('the next user gets a list even if the previous one was still waiting for theirs', async () => {
  const [anna, boris] = [await server.createAccount(), await server.createAccount()];
  const chat = await createChat(await signIn(server, boris, { device: false }));
  const app = await startApp();
  await app.signIn(anna);
  const { requested, release } = delayLists();
  const firstSync = app.list().syncFromServer();
  await requested;
  await app.signOut();
  vi.unstubAllGlobals();
  await app.signIn(boris);
  await app.list().syncFromServer();
  expect(app.find(chat.id)).toBeDefined();
  release();
  await firstSync;
  expect(app.find(chat.id)).toBeDefined();
});

test.each([
  ['is removed on all devices', null, false],
  ['leaves a newer mute from another device unchanged', '2100-01-01T00:00:00.000Z', true],
])('an expired mute %s', async (_, mutedUntil, muted) => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const { id } = await createChat(otherDevice);
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  const { changeLocalConversation } = await import('@/storage/conversations');
  const fetchConversation = async () =>
    (await otherDevice.call('GET', `/conversations/${id}`)).body.conversation;

  const expiredAt = '2000-01-01T00:00:00.000Z';
  await otherDevice.call('PATCH', `/conversations/${id}/prefs`, {
    muted: true,
    mutedUntil: mutedUntil ?? expiredAt,
  });
  await changeLocalConversation(id, { muted: true, mutedUntil: expiredAt });
  await app.list().loadLocalFirst();
  await vi.waitFor(async () => {
    expect(await fetchConversation()).toMatchObject({ muted, mutedUntil });
    expect(app.find(id)).toMatchObject({ muted, mutedUntil });
  });
});

test.each([
  ['right away', false],
  ['with the next list if the event was missed', true],
])('a changed user name appears in the chat and in groups %s', async (_, missesEvent) => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const peer = await signIn(server);
  const { body } = await otherDevice.call('POST', '/conversations/direct', { userId: peer.id });
  const group = await otherDevice.call('POST', '/conversations/group', { memberIds: [peer.id] });
  const groupId = group.body.conversation.id;
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  const { useGroupMemberNamesStore } = await import('@/store/group-member-names-store');
  const nameInGroup = () => useGroupMemberNamesStore.getState().namesByConversation[groupId]?.[peer.id];
  useGroupMemberNamesStore.getState().loadMissingName(groupId, peer.id);
  await vi.waitFor(() => expect(nameInGroup()).toBeDefined());
  await app.waitForConnection();

  await server.control('PATCH', '/switches', { muteEvents: missesEvent ? ['person.changed'] : [] });
  await peer.call('PATCH', '/users/me', { displayName: 'Вера Новикова' });
  if (missesEvent) await app.list().syncFromServer({ full: true });
  await vi.waitFor(() => {
    expect(app.find(body.conversation.id)?.participantDisplayName).toBe('Вера Новикова');
    expect(nameInGroup()).toBe('Вера Новикова');
  });
  await server.control('PATCH', '/switches', { muteEvents: [] });
});

test('the user’s own channel is archived instead of being hidden permanently', async () => {
  const anna = await server.createAccount();
  const otherDevice = await signIn(server, anna, { device: false });
  const channel = await otherDevice.call('POST', '/conversations/group', { memberIds: [], isChannel: true });
  const { id } = channel.body.conversation;
  const app = await startApp();
  await app.signIn(anna);
  await app.list().syncFromServer();
  await app.list().hideConversation(id);
  await vi.waitFor(async () => {
    const archive = await otherDevice.call('GET', '/conversations?archived=true');
    expect(archive.body.conversations).toMatchObject([{ id }]);
  });
});

test('decoy mode shows the decoy chats however the list is read, and sends no requests', async () => {
  const app = await startApp();
  await app.signIn(await server.createAccount());
  await app.list().syncFromServer();
  app.lock().enterDecoyMode();
  const send = vi.fn<typeof fetch>(fetch);
  vi.stubGlobal('fetch', send);
  const { loadLocalFirst, refreshFromLocal, syncFromServer } = app.list();
  for (const read of [loadLocalFirst, refreshFromLocal, () => syncFromServer({ full: true })]) {
    await read();
    expect(app.list().conversations.length).toBeGreaterThan(0);
    expect(app.list().conversations.every(({ conversationId }) => conversationId.startsWith('decoy-'))).toBe(
      true,
    );
  }
  const requestedUrls = send.mock.calls.map(([url]) => String(url));
  expect(requestedUrls.filter((url) => /conversations|inbox/.test(url))).toEqual([]);
});
