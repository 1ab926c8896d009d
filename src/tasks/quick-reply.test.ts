import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { stripMarkup } from '@/model/markup';
import { callApi, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let folder: string;
let app: Awaited<ReturnType<typeof startApp>>;
let lastReply = 0;

/** Starts the app with a signed-in user who has one chat. */
async function startApp() {
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  const { useAuthStore } = await import('@/store/auth-store');
  const { useAppLockStore } = await import('@/store/app-lock-store');
  const { useConversationListStore } = await import('@/store/conversation-list-store');
  const { useGroupTopicsStore } = await import('@/store/group-topics-store');
  const { createDirectConversation } = await import('@/api/conversations-api');
  const { getMessages } = await import('@/api/messages-api');
  const { getAccessToken, setAccessToken } = await import('@/session/secure-vault');
  const { setActiveAccountScope } = await import('@/core/account-scope');
  const { listDecodedMessageTexts } = await import('@/storage/messages');
  const quickReply = await import('./quick-reply');
  const anna = await server.createAccount();
  await useAuthStore.getState().login(anna.email, anna.password ?? '');
  const other = await signIn(server);
  const { id: conversationId } = await createDirectConversation(other.id);
  await useConversationListStore.getState().syncFromServer();
  return {
    ...quickReply,
    conversationId,
    other,
    anna: { id: anna.userId, token: (await getAccessToken()) ?? '' },
    /** Switches the user like a sign-in, but immediately. */
    switchUser({ id, token }: { id: string; token: string }) {
      void setAccessToken(token);
      setActiveAccountScope(id);
      useAuthStore.setState({ user: { ...useAuthStore.getState().user!, id } });
    },
    session: () => useAuthStore.getState(),
    loadTopics: (chatId: string) => useGroupTopicsStore.getState().load(chatId),
    lock: () => useAppLockStore.getState(),
    listTexts: async () => (await listDecodedMessageTexts()).map(({ renderText }) => stripMarkup(renderText)),
    countMessages: async () => (await getMessages(conversationId)).messages.length,
  };
}

function createReply(text = 'Буду в шесть') {
  return { replyId: `r${++lastReply}`, conversationId: app.conversationId, text, replyToMessageId: null };
}

beforeAll(async () => {
  server = await startServer();
  folder = mkdtempSync(path.join(tmpdir(), 'kestrup-replies-'));
  app = await startApp();
});
afterEach(() => server.control('PATCH', '/switches', { failNext: null }));
afterAll(async () => {
  await app?.session().logout();
  await server.close();
  rmSync(folder, { recursive: true, force: true });
});

test('a reply that is delivered several times is sent once, exactly as written', async () => {
  const before = await app.countMessages();
  const reply = createReply('a[i] = b[/i]');
  const outcomes = await Promise.all([app.sendQuickReply(reply), app.sendQuickReply(reply)]);
  expect(outcomes).toEqual(['sent', 'dropped']);
  expect(await app.sendQuickReply(reply)).toBe('dropped');
  expect(await app.countMessages()).toBe(before + 1);
  expect(await app.listTexts()).toContain(reply.text);
});

test('a reply whose sending was interrupted is sent by the next delivery', async () => {
  const before = await app.countMessages();
  const reply = createReply();
  await app.claimNotificationReply(reply.replyId); // and then the process was killed
  expect(await app.sendQuickReply(reply)).toBe('sent');
  expect(await app.sendQuickReply(reply)).toBe('dropped');
  expect(await app.countMessages()).toBe(before + 1);
});

test('a reply given in decoy mode is never sent, and a blank one is ignored', async () => {
  const before = await app.countMessages();
  const reply = createReply();
  app.lock().enterDecoyMode();
  expect(await app.sendQuickReply(reply)).toBe('dropped');
  app.lock().unlock();
  expect(await app.sendQuickReply(reply)).toBe('dropped');

  const blank = createReply('  ');
  expect(await app.sendQuickReply(blank)).toBe('dropped');
  expect(await app.claimNotificationReply(blank.replyId)).toBe(true);
  expect(await app.countMessages()).toBe(before);
});

test('a reply goes to the topic of the answered message, unless the topic is known to be closed', async () => {
  const { other } = app;
  const chat = { memberIds: [app.anna.id] };
  const { conversation } = await callApi(other, 'POST /conversations/group', chat);
  const path = `/conversations/${conversation.id}`;
  await callApi(other, `PATCH ${path}/metadata`, { topicsEnabled: true });
  const { topic } = await callApi(other, `POST ${path}/topics`, { titleCiphertext: 'x' });
  const question = { clientMessageId: 'q', ciphertext: 'Идём?', cryptoFormat: 'STUB_V1', threadId: topic.id };
  const { message } = await callApi(other, `POST ${path}/messages`, question);
  const replyAndReadTopic = async () => {
    const reply = { ...createReply(), conversationId: conversation.id, replyToMessageId: message.id };
    expect(await app.sendQuickReply(reply)).toBe('sent');
    return (await callApi(other, `GET ${path}/messages`)).messages[0].threadId;
  };
  expect(await replyAndReadTopic()).toBe(topic.id);
  await callApi(other, `PATCH ${path}/topics/${topic.id}`, { closed: true });
  await app.loadTopics(conversation.id);
  expect(await replyAndReadTopic()).toBeNull();
});

test('a reply is reported as failed if the server rejects it or the chat is unknown', async () => {
  const rejection = {
    count: 1,
    status: 403,
    method: 'POST',
    path: `/conversations/${app.conversationId}/messages`,
  };
  await server.control('PATCH', '/switches', { failNext: rejection });
  expect(await app.sendQuickReply(createReply())).toBe('failed');
  const unknownChat = '00000000-0000-4000-8000-00000000abcd';
  expect(await app.sendQuickReply({ ...createReply(), conversationId: unknownChat })).toBe('failed');
});

test('a reply is never sent by the user who signs in meanwhile, nor shown to them', async () => {
  // Each round switches the user one tick later, so that every step of sending is interrupted once.
  for (let ticks = 0; ticks <= 20; ticks += 1) {
    app.switchUser(app.anna);
    const sending = app.sendQuickReply(createReply(`Ответ ${ticks}`));
    for (let tick = 0; tick < ticks; tick += 1) await new Promise((resolve) => setImmediate(resolve));
    app.switchUser(app.other);
    expect(await sending).not.toBe('failed');
  }
  const { body } = await app.other.call('GET', `/conversations/${app.conversationId}/messages?limit=100`);
  const senders = body.messages.map(({ senderId }: { senderId: string }) => senderId);
  expect(senders).not.toContain(app.other.id);
  app.switchUser(app.anna);
});

test('the same reply has the same message id in every process', () => {
  expect(app.deriveMessageId('a')).toMatch(
    /^[0-9a-f]{8}-[0-9a-f]{4}-8[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/,
  );
  expect(app.deriveMessageId('a')).toBe(app.deriveMessageId('a'));
  expect(app.deriveMessageId('a')).not.toBe(app.deriveMessageId('b'));
});
