// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { setOwnUserId } from '@/core/current-account';
import { notifyInboxApplied } from '@/messaging/inbox-sync';
import type { ConversationDetail } from '@/model/types/chats';
import { emitChannelEvent } from '@/session/server-events';
import { upsertLocalConversation } from '@/storage/conversations';
import { chat, signInNewUser } from '@/storage/test-fixtures';
import { openPage } from '../../../../tests/helpers/page';
import { type Group, useGroup } from './use-group';

const api = vi.hoisted(() => ({ getConversation: vi.fn(), getConversationMembers: vi.fn() }));
vi.mock('@/api/conversations-api', () => api);
const device = vi.hoisted(() => ({
  getPreparedConversationOpenDetail: vi.fn(),
  prepareConversationOpenDetail: vi.fn(),
}));
vi.mock('@/features/navigation/open-chat', () => device);
vi.mock('expo-router', () => ({ useFocusEffect: (run: () => void) => useEffect(run, [run]) }));

const crypto = vi.hoisted(() => ({ decryptGroupTitle: vi.fn(), decryptGroupDescription: vi.fn() }));
vi.mock('@/crypto/metadata', () => crypto);
const keys = vi.hoisted(() => ({ changeCallbacks: [] as (() => unknown)[] }));
vi.mock('@/crypto/chat-keys', () => ({
  onChatKeysChanged: () => {},
  decryptOnChatKeysChange(_chatId: string, decrypt: () => unknown) {
    decrypt();
    keys.changeCallbacks.push(decrypt);
    return () => {};
  },
}));

const { show } = openPage();
const group = (...memberIds: string[]) =>
  ({ id: 'chat', members: memberIds.map((userId) => ({ userId })) }) as ConversationDetail;

let shownGroup: Group;

function MemberIds() {
  shownGroup = useGroup('chat');
  const { members, loadError } = shownGroup;
  return members?.map(({ userId }) => userId).join() ?? loadError.failure ?? 'nobody yet';
}

function TitleAndDescription() {
  const { title, description } = useGroup('chat');
  return `${title}: ${description}`;
}

test.each([
  ['its open chat', group('anna'), 'anna'],
  ['nothing', null, 'nobody yet'],
])('a page that starts with %s shows device data, then server data', async (_, preloaded, initialText) => {
  const fromDevice = Promise.withResolvers<ConversationDetail>();
  const fromServer = Promise.withResolvers<ConversationDetail['members']>();
  device.getPreparedConversationOpenDetail.mockReturnValue(preloaded);
  device.prepareConversationOpenDetail.mockReturnValue(fromDevice.promise);
  api.getConversation.mockResolvedValue({ id: 'chat' });
  api.getConversationMembers.mockReturnValue(fromServer.promise);
  show(createElement(MemberIds));
  expect(document.body.textContent).toBe(initialText);
  await act(async () => fromDevice.resolve(group('anna', 'boris')));
  expect(document.body.textContent).toBe('anna,boris');
  await act(async () => fromServer.resolve(group('vera').members));
  expect(document.body.textContent).toBe('vera');
});

test('a known group whose members cannot be loaded shows an error', async () => {
  device.getPreparedConversationOpenDetail.mockReturnValue({ id: 'chat' });
  device.prepareConversationOpenDetail.mockResolvedValue(null);
  api.getConversation.mockResolvedValue({ id: 'chat' });
  api.getConversationMembers.mockRejectedValue(new TypeError('Network request failed'));
  await act(async () => show(createElement(MemberIds)));
  expect(document.body.textContent).toBe('Не удалось загрузить участников');
});

test('the name and description are decrypted once their key arrives', async () => {
  const encrypted = { id: 'chat', titleCiphertext: 'title', descriptionCiphertext: 'description' };
  device.getPreparedConversationOpenDetail.mockReturnValue(encrypted);
  device.prepareConversationOpenDetail.mockResolvedValue(null);
  api.getConversation.mockResolvedValue(encrypted);
  api.getConversationMembers.mockResolvedValue([]);
  crypto.decryptGroupTitle.mockResolvedValue(null);
  crypto.decryptGroupDescription.mockResolvedValue(null);
  await act(async () => show(createElement(TitleAndDescription)));
  expect(document.body.textContent).toBe('Группа: null');
  crypto.decryptGroupTitle.mockResolvedValue('Поход');
  crypto.decryptGroupDescription.mockResolvedValue('В субботу');
  await act(async () => {
    for (const decrypt of keys.changeCallbacks) decrypt();
  });
  await vi.waitFor(() => expect(document.body.textContent).toBe('Поход: В субботу'));
});

test('a visible page reloads when its members or name change or the connection is back, at most twice for a short burst', async () => {
  signInNewUser();
  setOwnUserId('me');
  device.getPreparedConversationOpenDetail.mockReturnValue(null);
  device.prepareConversationOpenDetail.mockResolvedValue(null);
  api.getConversation.mockClear().mockResolvedValue({ id: 'chat', groupStateVersion: 1 });
  api.getConversationMembers.mockResolvedValue(group('vera').members);
  await act(async () => show(createElement(MemberIds)));
  const receiveVersions = async (groupStateVersion: number, metadataVersion = 0) => {
    await upsertLocalConversation(chat({ groupStateVersion, metadataVersion }));
    notifyInboxApplied(['chat']);
  };
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  await receiveVersions(1);
  api.getConversationMembers.mockResolvedValue(group('vera', 'anna').members);
  for (const version of [2, 3, 4]) await act(() => receiveVersions(version));
  expect(document.body.textContent).toBe('vera,anna');
  expect(api.getConversation).toHaveBeenCalledTimes(2); // by the new page, then for version 2
  api.getConversation.mockResolvedValue({ id: 'chat', groupStateVersion: 4 });
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(api.getConversation).toHaveBeenCalledTimes(3); // once for versions 3 and 4
  await act(() => receiveVersions(4, 1));
  expect(api.getConversation).toHaveBeenCalledTimes(4);
  emitChannelEvent('connected', undefined);
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(api.getConversation).toHaveBeenCalledTimes(5);
  vi.useRealTimers();
});

test('data from the device is ignored after the server has responded', async () => {
  const fromDevice = Promise.withResolvers<ConversationDetail>();
  device.getPreparedConversationOpenDetail.mockReturnValue(group('anna'));
  device.prepareConversationOpenDetail.mockReturnValue(fromDevice.promise);
  api.getConversation.mockResolvedValue({ id: 'chat' });
  api.getConversationMembers.mockResolvedValue(group('vera').members);
  await act(async () => show(createElement(MemberIds)));
  await act(async () => fromDevice.resolve(group('anna', 'boris')));
  expect(document.body.textContent).toBe('vera');
});

test('a removed member is not brought back by an older response', async () => {
  device.getPreparedConversationOpenDetail.mockReturnValue(group('anna', 'boris'));
  device.prepareConversationOpenDetail.mockResolvedValue(null);
  const staleResponse = Promise.withResolvers<ConversationDetail['members']>();
  api.getConversation.mockResolvedValue({ id: 'chat' });
  api.getConversationMembers
    .mockReturnValueOnce(staleResponse.promise)
    .mockResolvedValue(group('anna').members);
  await act(async () => show(createElement(MemberIds)));
  act(() => shownGroup.removeDisplayedMember('boris'));
  await act(async () => staleResponse.resolve(group('anna', 'boris').members));
  expect(document.body.textContent).toBe('anna');
});
