import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let folder: string;
let api: typeof import('./conversations-api');
let metadata: typeof import('@/crypto/metadata');

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-groups-'));
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  const { useAuthStore } = await import('@/store/auth-store');
  api = await import('./conversations-api');
  metadata = await import('@/crypto/metadata');
  const { email, password } = await server.createAccount();
  await useAuthStore.getState().login(email, password ?? '');
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

test('a new group has its title, and every change raises the version the title is sealed for', async () => {
  const group = await api.createGroupConversation({ title: 'Поход', description: ' ', memberIds: [] });
  expect(group).toMatchObject({ type: 'group', metadataVersion: 1 });
  expect(group.descriptionCiphertext || null).toBeNull();
  expect(await metadata.decryptGroupTitle(group.id, group.titleCiphertext!)).toBe('Поход');

  const renamed = await api.changeGroup(group.id, { title: 'Поход 2', description: 'В субботу' });
  expect(renamed.metadataVersion).toBe(2);
  expect(await metadata.decryptGroupTitle(group.id, renamed.titleCiphertext!)).toBe('Поход 2');
  expect(await metadata.decryptGroupDescription(group.id, renamed.descriptionCiphertext!)).toBe('В субботу');

  // Two at once, on a page that knows the old title.
  const [, last] = await Promise.all([
    api.changeGroup(group.id, { topicsEnabled: true }),
    api.changeGroup(group.id, { historyVisibleToNewMembers: true }),
  ]);
  expect(last).toMatchObject({ topicsEnabled: true, metadataVersion: 4 });
  expect(await metadata.decryptGroupTitle(group.id, last.titleCiphertext!)).toBe('Поход 2');
});

test('a group that could not get its title does not stay', async () => {
  const before = (await api.getConversations()).length;
  await server.control('PATCH', '/switches', {
    failNext: { count: 1, status: 500, method: 'PATCH', path: '/conversations' },
  });
  await expect(api.createGroupConversation({ title: 'Поход', memberIds: [] })).rejects.toThrow();
  await vi.waitFor(async () => expect(await api.getConversations()).toHaveLength(before));
});
