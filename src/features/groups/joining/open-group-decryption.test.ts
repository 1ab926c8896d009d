import { expect, test, vi } from 'vitest';
import { changeGroup } from '@/api/conversations-api';
import { decryptGroupDescription } from '@/crypto/metadata';
import { toOpenGroups } from './open-groups';

const group = vi.hoisted(() => ({
  key: null as object | null,
  record: { id: 'club', type: 'group', isOpen: false, metadataVersion: 3 },
}));
vi.mock('@/crypto/writing-keys', () => ({ ensureMetaKey: async () => group.key }));
vi.mock('@/crypto/chat-keys', () => ({
  getMetaKey: async () => group.key,
  onChatKeysChanged: () => () => {},
  decryptOnChatKeysChange: () => () => {},
  resetKeyRequestDelays() {},
}));
vi.mock('@/session/api-client', async (original) => ({
  ...(await original<object>()),
  apiClient: {
    get: async () => ({ conversation: group.record }),
    patch: async (_path: string, body: object) => ({ conversation: { ...group.record, ...body } }),
  },
}));

test('a closed group that becomes open has a name and description readable without its key', async () => {
  group.key = { key: new Uint8Array(32).fill(7), keyVersion: 1, kid: 'ab'.repeat(16) };
  Object.assign(group.record, await changeGroup('club', { title: 'Велоклуб', description: 'По субботам' }));
  const opened = await changeGroup('club', { isOpen: true });
  group.key = null;
  expect(await toOpenGroups([opened as never], 'space')).toMatchObject([{ title: 'Велоклуб' }]);
  expect(await decryptGroupDescription('club', opened.descriptionCiphertext!)).toBe('По субботам');
});
