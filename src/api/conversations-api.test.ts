import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let folder: string;
let api: typeof import('./conversations-api');
let events: typeof import('@/session/server-events');
let metadata: typeof import('@/crypto/metadata');

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-groups-'));
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  const { useAuthStore } = await import('@/store/auth-store');
  api = await import('./conversations-api');
  metadata = await import('@/crypto/metadata');
  events = await import('@/session/server-events');
  const { email, password } = await server.createAccount();
  await useAuthStore.getState().login(email, password ?? '');
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

test('a new group has a title, and every change increments the version the title is encrypted for', async () => {
  const group = await api.createGroupConversation({ title: 'Поход', description: ' ', memberIds: [] });
  expect(group).toMatchObject({ type: 'group', metadataVersion: 1 });
  expect(group.descriptionCiphertext || null).toBeNull();
  expect(await metadata.decryptGroupTitle(group.id, group.titleCiphertext!)).toBe('Поход');

  const renamed = await api.changeGroup(group.id, { title: 'Поход 2', description: 'В субботу' });
  expect(renamed.metadataVersion).toBe(2);
  expect(await metadata.decryptGroupTitle(group.id, renamed.titleCiphertext!)).toBe('Поход 2');
  expect(await metadata.decryptGroupDescription(group.id, renamed.descriptionCiphertext!)).toBe('В субботу');

  // Two concurrent changes: the title survives both.
  const [, last] = await Promise.all([
    api.changeGroup(group.id, { topicsEnabled: true }),
    api.changeGroup(group.id, { historyVisibleToNewMembers: true }),
  ]);
  expect(last).toMatchObject({ topicsEnabled: true, metadataVersion: 4 });
  expect(await metadata.decryptGroupTitle(group.id, last.titleCiphertext!)).toBe('Поход 2');
});

test('the title of a closed group is encrypted with its chat key, that of an open group without a key', async () => {
  const group = await api.createGroupConversation({ title: 'Поход', memberIds: [] });
  const { ensureDeviceRegistered } = await import('@/crypto/device-registration');
  const { invalidateE2eState } = await import('@/crypto/e2e-state');
  const { ensureSendKey } = await import('@/crypto/writing-keys');
  await ensureDeviceRegistered();
  invalidateE2eState(group.id);
  expect(await ensureSendKey(group.id)).toBeTruthy();
  for (const [isOpen, format] of [
    [true, 'STUB_V1'],
    [false, 'KEY_V2'],
  ] as const) {
    expect((await api.changeGroup(group.id, { isOpen })).metadataCryptoFormat).toBe(format);
  }
});

/** A dropped response only counts as lost if the retry is dropped, too. */
const failNext = (status: number | 'drop', method: string) => {
  const count = status === 'drop' ? 2 : 1;
  return server.control('PATCH', '/switches', {
    failNext: { count, status, method, path: '/conversations' },
  });
};

test.each([
  ['the response to its creation is lost', 'drop', 'POST'],
  ['the request with its title fails', 500, 'PATCH'],
  ['the response to its title is lost', 'drop', 'PATCH'],
] as const)(
  'if %s, a new channel is removed and its username is free for the next attempt',
  async (_, status, method) => {
    const previousChats = await api.getConversations();
    const channel = { title: 'Новости', memberIds: [], isChannel: true, channelUsername: 'novosti' };
    await failNext(status, method);
    await expect(api.createGroupConversation(channel)).rejects.toThrow();
    const { id } = await api.createGroupConversation(channel);
    const sortedIds = (chats: { id: string }[]) => chats.map((chat) => chat.id).sort();
    expect(sortedIds(await api.getConversations())).toEqual(sortedIds([...previousChats, { id }]));
    await api.deleteGroupConversation(id);
  },
);

test('a group whose creation response was lost is removed after reconnecting, but no later one', async () => {
  const previousCount = (await api.getConversations()).length;
  // The device sleeps during the first attempt, and repeats it afterwards.
  const sendCreation = vi.fn(fetch).mockImplementationOnce(async () => {
    vi.setSystemTime(Date.now() + 5 * 60_000);
    server.core.clock.advance(5 * 60_000);
    throw new TypeError('Network request failed');
  });
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    if (String(request[0]).includes('/conversations/group')) await sendCreation(...request);
    throw new TypeError('Network request failed');
  });
  for (let attempt = 0; attempt < 2; attempt++) {
    await expect(api.createGroupConversation({ title: 'Поход', memberIds: [] })).rejects.toThrow();
  }
  vi.unstubAllGlobals();
  expect(await api.getConversations()).toHaveLength(previousCount + 1);
  server.core.clock.advance(5 * 60_000);
  // Another device is creating a group, and has not set its title yet.
  const { apiClient, AUTH } = await import('@/session/api-client');
  await apiClient.post('/conversations/group', { memberIds: [] }, AUTH);
  events.emitChannelEvent('connected', undefined);
  await vi.waitFor(async () => expect(await api.getConversations()).toHaveLength(previousCount + 1));
  await api.createGroupConversation({ title: 'Поход', memberIds: [] }); // waits for the end of the cleanup
  expect(await api.getConversations()).toHaveLength(previousCount + 2);
  vi.useRealTimers();
});

test('a group whose title was saved is kept, even if that response was lost', async () => {
  const previousChats = await api.getConversations();
  await failNext('drop', 'PATCH');
  await expect(api.createGroupConversation({ title: 'Субботник', memberIds: [] })).rejects.toThrow();
  events.emitChannelEvent('connected', undefined);
  // Waits for the cleanup of the first attempt.
  const retried = await api.createGroupConversation({ title: 'Субботник', memberIds: [] });
  const created = (await api.getConversations()).filter(
    ({ id }) => !previousChats.some((chat) => chat.id === id),
  );
  expect(created.map(({ id }) => id)).toEqual([retried.id]);
});
