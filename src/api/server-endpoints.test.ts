/** Requests that no screen or store test makes, sent to the real server. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { generateFileKeyB64 } from '@/crypto/attachment-records';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let folder: string;
let boris: ApiUser;
let eva: ApiUser;
let annaId: string;
let chats: typeof import('./conversations-api');
let people: typeof import('./users-api');
let spaces: typeof import('./spaces-api');
let blocks: typeof import('./blocks-api');

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-endpoints-'));
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  const { useAuthStore } = await import('@/store/auth-store');
  chats = await import('./conversations-api');
  people = await import('./users-api');
  spaces = await import('./spaces-api');
  blocks = await import('./blocks-api');
  const anna = await server.createAccount({ username: 'anna_first' });
  await useAuthStore.getState().login(anna.email, anna.password ?? '');
  annaId = anna.userId;
  boris = await signIn(server, await server.createAccount({ username: 'boris_k', phone: '+79120000001' }));
  eva = await signIn(server);
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

test('users can be found, viewed and reported, and choose who sees what about them', async () => {
  const found = { id: boris.id, username: 'boris_k' };
  expect(await people.searchUsers(' boris ')).toMatchObject([found]);
  expect(await people.searchUsers('+7 (912) 000-00-01')).toMatchObject([found]);
  expect(await people.searchUsers(' ')).toEqual([]);
  expect(await people.getPublicProfileByUsername('BORIS_K')).toMatchObject(found);
  expect(await people.getPublicProfile(boris.id)).toMatchObject(found);
  expect(await people.matchPhones(['79120000001', '79120000002'])).toMatchObject([
    { phoneNormalized: '79120000001', profile: found },
  ]);
  expect(await people.updateMyPrivacy({ lastSeen: 'NOBODY' })).toMatchObject({ lastSeen: 'NOBODY' });
  expect(await people.getMyPrivacy()).toMatchObject({ lastSeen: 'NOBODY', messages: 'EVERYONE' });
  expect(await people.getSuggestedBotsPage(2, 0)).toEqual({ users: [], hasMore: false });
  await blocks.sendReport({ targetUserId: boris.id }, 'SPAM', ' ');
});

test('dialling a number finds the chat with its owner, and an unknown number is busy', async () => {
  const calls = await import('./calls-api');
  const found = await calls.dialByPhone('+7 (912) 000-00-01');
  expect(found).toMatchObject({ ok: true, peer: { id: boris.id } });
  expect(found.ok && (await chats.getConversation(found.conversationId)).participant?.id).toBe(boris.id);
  expect(await calls.dialByPhone('+7 (912) 000-00-02')).toEqual({ ok: false, reason: 'BUSY' });
});

test('the call history can be read and cleared while it is empty', async () => {
  const calls = await import('./calls-api');
  await calls.deleteCallFromHistory('unknown');
  await calls.clearCallHistory();
  expect(await calls.getCallHistory({ before: '2026-01-01T00:00:00.000Z', limit: 5 })).toEqual({
    calls: [],
    nextCursor: null,
  });
});

test('group members can be added, given roles and removed', async () => {
  const { id } = await chats.createGroupConversation({ title: 'Поход', memberIds: [boris.id], isOpen: true });
  expect((await chats.getConversationMembers(id)).map(({ userId }) => userId).sort()).toEqual(
    [annaId, boris.id].sort(),
  );
  await chats.addConversationMember(id, eva.id);
  expect(await chats.changeConversationMemberRole(id, boris.id, 'ADMIN')).toMatchObject({ role: 'ADMIN' });
  expect(await chats.setConversationMemberTag(id, eva.id, 'повар')).toMatchObject({ tag: 'повар' });
  await chats.removeConversationMember(id, eva.id);
  expect(await chats.getConversationMembers(id)).toHaveLength(2);

  const group = await chats.changeGroup(id, { joinRequestsEnabled: true });
  expect(group.joinRequestsEnabled).toBe(true);
  await eva.call('POST', `/conversations/${id}/join`);
  expect(await chats.listJoinRequests(id)).toMatchObject([{ userId: eva.id }]);
  await chats.approveJoinRequest(id, eva.id);
  expect(await chats.listJoinRequests(id)).toEqual([]);
  expect(await chats.getConversationMembers(id)).toHaveLength(3);
  await chats.deleteGroupConversation(id);
  await expect(chats.getConversation(id)).rejects.toMatchObject({ status: 404 });
});

test('a channel is found by its username', async () => {
  const channel = await chats.createGroupConversation({
    title: 'Новости',
    memberIds: [],
    isChannel: true,
    channelUsername: 'news_of_anna',
  });
  expect(channel).toMatchObject({ isChannel: true });
  expect(await chats.resolveChannelByUsername('news_of_anna')).toMatchObject({ id: channel.id });
  expect(await chats.checkChannelUsername('news_of_anna')).toMatchObject({ available: false });
  expect(await chats.checkChannelUsername('news_of_anna', channel.id)).toMatchObject({ available: true });
  expect(await chats.setChannelUsername(channel.id, 'other_news')).toMatchObject({
    channelUsername: 'other_news',
  });
});

test('a space has its own members, groups and settings', async () => {
  const { id } = await spaces.createSpace('Работа');
  await spaces.updateSpace(id, { description: 'Проекты' });
  expect((await spaces.getSpace(id)).descriptionCiphertext).toBeTruthy();
  expect((await spaces.updateSpace(id, { description: ' ' })).descriptionCiphertext || null).toBeNull();
  await spaces.inviteSpaceMember(id, boris.id);
  await spaces.updateMySpaceDisplayName(id, 'Анна Первая');
  expect(await spaces.getSpaceMembers(id)).toMatchObject([
    { userId: annaId, user: { displayName: 'Анна Первая' } },
  ]);
  const group = await chats.createGroupConversation({
    title: 'Все',
    memberIds: [],
    spaceId: id,
    isOpen: true,
  });
  await spaces.setAutoJoinGroups(id, [group.id]);
  expect(await spaces.listGroupsForAutoJoinPicker(id)).toMatchObject([
    { id: group.id, autoJoinOnSpaceMembership: true },
  ]);
  await spaces.postSpaceAnnouncement(id, 'Завтра выходной');
  await spaces.updateSpacePrefs(id, { muted: true });
  expect(await spaces.getSpace(id)).toMatchObject({ muted: true });
  const saved = await chats.getSavedConversation(id);
  expect(saved).toMatchObject({ isSaved: true, spaceId: id });
  const second = await spaces.createSpace('Дом');
  await spaces.reorderSpaces([second.id, id]);
  expect((await spaces.getSpaces()).map((space) => space.id).slice(1)).toEqual([second.id, id]);
  await spaces.deleteSpace(id);
  expect(await spaces.getSpaces()).toHaveLength(2);
});

test('a voice message is transcribed', async () => {
  const files = await import('./attachments-api');
  const { useTranscriptionStore } = await import('@/store/transcription-store');
  const { id } = await chats.createGroupConversation({ title: 'Голоса', memberIds: [] });
  const session = await files.createAttachmentSession(id, 3);
  if (session.uploadKind !== 'SINGLE') throw new Error('expected a single upload for a small file');
  await fetch(session.singleUploadUrl, { method: 'PUT', body: 'abc' });
  await files.completeAttachment(session.attachmentId);

  const transcriptions = useTranscriptionStore.getState;
  await transcriptions().request(session.attachmentId, await generateFileKeyB64());
  expect(transcriptions().byAttachmentId[session.attachmentId]).toEqual({ status: 'pending' });
  await vi.waitFor(
    async () => {
      await transcriptions().refresh(session.attachmentId);
      expect(transcriptions().byAttachmentId[session.attachmentId]?.text).toContain('расшифровка');
    },
    { interval: 200 },
  );
  transcriptions().peek(session.attachmentId);
  await vi.waitFor(() => expect(transcriptions().serverDone).toEqual({ [session.attachmentId]: true }));
});
