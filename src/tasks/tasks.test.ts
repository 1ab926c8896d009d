import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { contextOfRecord } from '@/messaging/chat-context';
import type { MessageEnvelope } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { TestClient } from '../../tests/helpers/client';
import { callsOf, mockResults, recordedCalls } from '../../tests/helpers/push-module-mock';
import { startServer, type TestServer } from '../../tests/helpers/server';

vi.mock('@/session/native-push-module', () => import('../../tests/helpers/push-module-mock'));

const systemLog = vi.spyOn(console, 'log').mockImplementation(() => {});
let server: TestServer;
let folder: string;
let app: Awaited<ReturnType<typeof startApp>>;
let anna: TestClient;
let withBoris: ConversationContext;
let chatId: string;

async function startApp() {
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  mockResults.revealMessage = true;
  const modules = {
    ...(await import('@/platform/background-tasks.node')),
    ...(await import('@/platform/app-state.node')),
    ...(await import('@/core/account-scope')),
    ...(await import('@/session/api-client')),
    ...(await import('@/session/realtime')),
    ...(await import('@/storage/conversations')),
    ...(await import('@/storage/messages')),
    ...(await import('@/messaging/inbox-state')),
    ...(await import('@/messaging/inbox-sync')),
    ...(await import('@/api/messages-api')),
    ...(await import('@/store/app-lock-store')),
    ...(await import('@/store/auth-store')),
    ...(await import('@/store/conversation-list-store')),
    ...(await import('@/store/message-store')),
    ...(await import('@/store/presence-store')),
  };
  (await import('.')).defineBackgroundTasks();
  return modules;
}

/** Simulates a process started without screens: not connected, and no user until a task finds the session. */
function closeApp() {
  app.setAppStateForTest('background');
  app.disconnectPresenceSocket();
  app.useAuthStore.setState({ status: 'bootstrapping', user: null });
  app.setActiveAccountScope(null);
}

async function runTask(name: string, data: Record<string, unknown> = {}) {
  closeApp();
  recordedCalls.length = 0;
  await app.definedTasks.get(`brantlow-${name}`)!(data);
}

/** Anna writes while the app is closed. Returns what a push contains for the last text. */
async function writeToBoris(...texts: string[]) {
  closeApp();
  for (const text of texts) await anna.sendText(withBoris, text);
  const { messages } = await app.getMessages(chatId);
  const { revision, conversations } = await app.apiClient.get<{
    revision: string;
    conversations: { conversationId: string; unreadCount: number }[];
  }>('/inbox/delta?since=0&include=unread', { auth: true });
  const { unreadCount } = conversations.find(({ conversationId }) => conversationId === chatId)!;
  return {
    envelope: messages[0]!,
    counts: [{ conversationId: chatId, unreadCount, inboxRevision: revision }],
  };
}

const getStoredText = async ({ id }: MessageEnvelope) =>
  (await app.getMessageViews([id])).get(id)?.renderText;

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-tasks-'));
  app = await startApp();
  const [annaAccount, borisAccount] = [await server.createAccount(), await server.createAccount()];
  await app.useAuthStore.getState().login(borisAccount.email, borisAccount.password!);
  anna = await TestClient.start(server.url);
  await anna.signIn(annaAccount.email, annaAccount.password!);
  withBoris = await anna.chatWith(borisAccount.userId);
  chatId = withBoris.conversationId;
  await anna.sendText(withBoris, 'Привет');
  await app.useConversationListStore.getState().syncFromServer({ full: true });
  const [greeting] = (await app.getMessages(chatId)).messages;
  await vi.waitFor(async () => expect(await getStoredText(greeting!)).toBe('Привет'));
  await app.runInboxSync('foreground');
});
afterAll(async () => {
  await anna?.close();
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

test('a push leads to a stored message and a notification that shows it, without a request to the server', async () => {
  const { envelope, counts } = await writeToBoris('Ключ под ковриком');
  await runTask('native-inbox-sync', {
    syncId: 's1',
    previews: JSON.stringify([{ conversationId: chatId, text: 'Сообщение', sentAt: envelope.createdAt }]),
    envelopes: JSON.stringify([envelope]),
    counts: JSON.stringify(counts),
  });
  expect(callsOf('revealMessage')).toEqual([[chatId, envelope.id, 'Ключ под ковриком', null, null]]);
  expect(await getStoredText(envelope)).toBe('Ключ под ковриком');
  expect((await app.getLocalConversation(chatId))?.unreadCount).toBe(counts[0]!.unreadCount);
  expect((await app.getLocalInboxState()).revision).toBe(counts[0]!.inboxRevision);
  expect(systemLog).toHaveBeenLastCalledWith('[push-task] finished {"status":"up-to-date","changed":0}');
  expect(callsOf('inboxSyncFinished')).toEqual([['s1']]);
});

test.each([false, true])('notifications of a hidden chat show no text or names (slim: %s)', async (slim) => {
  await app.changeLocalConversation(chatId, { secret: true });
  const { envelope } = await writeToBoris('Ключ под ковриком');
  const pushed = slim ? { ...envelope, ciphertext: null, slim } : envelope;
  await runTask('native-inbox-sync', { syncId: 'hidden', envelopes: JSON.stringify([pushed]) });
  expect(callsOf('revealMessage')).toEqual([[chatId, envelope.id, null, null, null]]);
  await app.changeLocalConversation(chatId, { secret: false });
});

test('messages missing from a push are fetched', async () => {
  const { envelope, counts } = await writeToBoris('Первое', 'Второе');
  const [, first] = (await app.getMessages(chatId)).messages;
  await runTask('native-inbox-sync', {
    syncId: 's2',
    envelopes: JSON.stringify([envelope]),
    counts: JSON.stringify(counts),
  });
  expect([await getStoredText(first!), await getStoredText(envelope)]).toEqual(['Первое', 'Второе']);
});

test('a message too long for a push shows its preview and is fetched', async () => {
  const photo = ' ATT1 {"c":"Вид с горы","a":[{"attachmentId":"a1","keyB64":"AA=="}]}';
  const { envelope, counts } = await writeToBoris(photo);
  await runTask('native-inbox-sync', {
    syncId: 's3',
    envelopes: JSON.stringify([{ ...envelope, ciphertext: null, slim: true }]),
    counts: JSON.stringify(counts),
  });
  expect(callsOf('revealMessage')).toEqual([[chatId, envelope.id, 'Вид с горы', null, null]]);
  expect(await getStoredText(envelope)).toBe(photo);
});

test('a reply from a notification is delivered, and the phone is notified of the result', async () => {
  const { envelope } = await writeToBoris('Когда придёшь?');
  const reply = { replyId: 'r1', conversationId: chatId, text: ' Буду в шесть ', messageId: envelope.id };
  await runTask('native-reply', reply);
  await anna.waitForText(withBoris, 'Буду в шесть');
  expect([callsOf('replyFinished'), callsOf('replyFailed')]).toEqual([[['r1']], []]);
  expect(callsOf('setAppBadge').at(-1)).toEqual([0]);

  const unknownChat = '00000000-0000-4000-8000-00000000abcd';
  await runTask('native-reply', { ...reply, replyId: 'r2', conversationId: unknownChat });
  expect(callsOf('replyFailed')).toEqual([['r2', unknownChat, reply.text]]);
});

test('a reply typed into a notification of the app itself is sent while the app is closed', async () => {
  const { envelope } = await writeToBoris('Взять зонт?');
  const data = { conversationId: chatId, messageId: envelope.id };
  const interaction = { notificationId: 'n', action: 'quick_reply', text: 'Лучше взять', data };
  await runTask('background-notification', { interaction });
  await anna.waitForText(withBoris, 'Лучше взять');
});

test.each(['native-inbox-sync', 'background-notification'])(
  'a message that could not be sent before the app closed is sent by the task %s',
  async (task) => {
    const text = `Я в метро ${task}`;
    await app.hydrateSessionForHeadless();
    const chat = contextOfRecord((await app.getLocalConversation(chatId))!);
    await server.control('PATCH', '/switches', { failNext: { count: 1000, status: 503 } });
    await app.useMessageStore.getState().sendMessage(chat, text);
    closeApp();
    await server.control('PATCH', '/switches', { failNext: null });
    await runTask(task, { syncId: 'offline' });
    await anna.waitForText(withBoris, text);
  },
);

test('a chat can be marked as read from its notification', async () => {
  const { envelope } = await writeToBoris('Прочти');
  await runTask('background-notification');
  expect(callsOf('setAppBadge').at(-1)).toEqual([1]);
  await runTask('native-read', { readId: 'x1', conversationId: chatId, messageId: envelope.id });
  expect(callsOf('setAppBadge').at(-1)).toEqual([0]);
  expect(callsOf('readFinished')).toEqual([['x1']]);
});

test('a chat marked as read while offline is marked on the server after reconnecting', async () => {
  const { envelope } = await writeToBoris('Пора?');
  await runTask('native-inbox-sync', { syncId: 's6', envelopes: JSON.stringify([envelope]) });
  await server.control('PATCH', '/switches', { failNext: { count: 1000, status: 'drop' } });
  await runTask('native-read', { readId: 'x2', conversationId: chatId, messageId: envelope.id });
  expect((await app.getLocalConversation(chatId))?.unreadCount).toBe(0);

  closeApp();
  await server.control('PATCH', '/switches', { failNext: null });
  await app.hydrateSessionForHeadless();
  app.connectPresenceSocket();
  const countUnread = () => app.apiClient.get('/me/unread-counts', { auth: true });
  await expect.poll(countUnread).toMatchObject({ badgeCount: 0 });
});

test.each(['is open', 'was closed'])(
  'while the app %s behind the decoy PIN, no push reveals a message',
  async (state) => {
    const { envelope, counts } = await writeToBoris('Код от сейфа 4711');
    const lock = app.useAppLockStore.getState();
    await lock.setPin('1234', '9876');
    lock.enterDecoyMode();
    // A newly started process has to read the decoy mode from secure storage.
    if (state === 'was closed') app.useAppLockStore.setState({ decoyMode: false, changedAt: 0 });
    await runTask('native-inbox-sync', {
      syncId: 's5',
      envelopes: JSON.stringify([envelope]),
      counts: JSON.stringify(counts),
    });
    expect(callsOf('revealMessage')).toEqual([]);
    expect(callsOf('dismissConversation')).toContainEqual([chatId]);
    expect(callsOf('inboxSyncFinished')).toEqual([['s5']]);
    expect(await getStoredText(envelope)).toBeUndefined();
    if (state === 'was closed') app.useAppLockStore.setState({ decoyMode: false, changedAt: 0 });
    await runTask('background-notification');
    expect(new Set(callsOf('setAppBadge').flat())).toEqual(new Set([0]));

    lock.unlock();
    await lock.disablePin();
    await runTask('background-notification');
    expect(callsOf('setAppBadge').at(-1)).not.toEqual([0]);
  },
);

test('notifications of comments show their text, unless the group is hidden', async () => {
  const boris = app.useAuthStore.getState().user!.id;
  const group = await anna.run(async ({ conversationsApi, list }, memberId) => {
    const { id } = await conversationsApi.createGroupConversation({ title: 'Клуб', memberIds: [memberId] });
    await conversationsApi.changeGroup(id, { discussionsEnabled: true });
    await list().syncFromServer({ full: true });
    return {
      conversationId: id,
      conversationType: 'group' as const,
      groupStateVersion: null,
      peerUserId: null,
    };
  }, boris);
  await anna.sendText(group, 'Что читаем?');
  await anna.waitForText(group, 'Что читаем?');
  const commentsId = await anna.run(({ messages }, chat) => {
    const post = messages().byConversation[chat]!.rows.find(({ renderText }) => renderText === 'Что читаем?');
    return messages().openMessageDiscussion(chat, post!.messageId!);
  }, group.conversationId);
  const comments = { ...group, conversationId: commentsId };
  await anna.sendText(comments, 'Сказки');
  await app.useConversationListStore.getState().syncFromServer({ full: true });
  for (const chat of [group, comments]) {
    await app.useMessageStore.getState().openConversation(chat, { atEnd: true });
  }
  const comment = (await app.getMessages(commentsId)).messages[0]!;
  await vi.waitFor(async () => expect(await getStoredText(comment)).toBe('Сказки'));

  for (const isHidden of [false, true]) {
    await app.changeLocalConversation(group.conversationId, { secret: isHidden });
    // Other servers also encrypt comments; only then does the phone need the app to reveal the text.
    const envelopes = JSON.stringify([{ ...comment, cryptoFormat: 'KEY_V2' }]);
    await runTask('native-inbox-sync', { syncId: 'comment', envelopes });
    const text = isHidden ? null : 'Сказки';
    expect(callsOf('revealMessage')).toEqual([[commentsId, comment.id, text, null, null]]);
  }
});

test('the native service keeps the connection open while the app is closed', async () => {
  mockResults.getBackgroundConnectionSettings = { enabled: false };
  await runTask('background-connection');
  expect(callsOf('acquireBackgroundKeepAlive')).toEqual([]);
  mockResults.getBackgroundConnectionSettings = { enabled: true };
  await runTask('background-connection');
  await vi.waitFor(() => expect(app.usePresenceStore.getState().isSocketConnected).toBe(true));
  await anna.sendText(withBoris, 'Сразу');
  await vi.waitFor(() => expect(callsOf('presentLocal')).toMatchObject([[{ body: 'Сразу' }]]));
});

test('after sign-out, tasks have no effect', async () => {
  const { envelope, counts } = await writeToBoris('Поздно');
  await app.useAuthStore.getState().logout();
  await runTask('native-inbox-sync', {
    syncId: 's4',
    envelopes: JSON.stringify([envelope]),
    counts: JSON.stringify(counts),
  });
  expect(callsOf('revealMessage')).toEqual([]);
  expect(callsOf('inboxSyncFinished')).toEqual([['s4']]);
  await runTask('native-reply', { replyId: 'r3', conversationId: chatId, text: 'Да' });
  expect([...callsOf('replyFinished'), ...callsOf('replyFailed')]).toEqual([]); // the phone keeps the reply
  await runTask('background-notification');
  expect(callsOf('setAppBadge')).toEqual([]);
});
