import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { BOT_PROGRAMS } from '../demo/bots/index.ts';
import { readButtons } from '../demo/bots/program.ts';
import { messageStub, readMessageStub } from '../demo/stub-text.ts';

let server: TestServer;
let anna: ApiUser;
let echoId: string;
let chatId: string;
const addBot = async (username: string) => (await server.people.create({ username, bot: {} })).userId;
beforeEach(async () => {
  server = await startServer();
  anna = await signIn(server);
  echoId = await addBot('echo_demo_bot');
  chatId = await openChat(anna, echoId);
  await anna.connect();
});
afterEach(() => server.close());

const openChat = async (user: ApiUser, userId: string): Promise<string> =>
  (await user.call('POST', '/conversations/direct', { userId })).body.conversation.id;
async function say(user: ApiUser, text: string, id = chatId, more: object = {}) {
  const { status, body } = await user.call('POST', `/conversations/${id}/messages`, {
    clientMessageId: randomUUID(),
    ciphertext: messageStub(id, text),
    cryptoFormat: 'STUB_V1',
    ...more,
  });
  expect(status, JSON.stringify(body)).toBe(200);
  return body.message;
}
/** Waits for the next message written by someone else. */
async function waitForReply(user: ApiUser) {
  for (;;) {
    const { conversationId, message } = await user.nextEvent('message.new');
    const text = readMessageStub(conversationId, message.ciphertext);
    if (message.senderId !== user.id || message.viaBotUserId) return { ...message, text };
  }
}
const openMiniApp = (user: ApiUser, launch: object) =>
  user.call('POST', '/bot-platform/web-app/open', { botUserId: echoId, chatId, ...launch });

test('a bot replies and reacts to its buttons, and a blocked bot stays silent', async () => {
  await say(anna, 'ау');
  expect((await anna.nextEvent('message.ack')).userId).toBe(echoId);
  const reply = await waitForReply(anna);
  const buttonKinds = readButtons(reply.text).inline.map((button) => Object.keys(button)[1]);
  // Two callbacks, two mini apps, sharing to a chat and to the feed, and a link.
  expect(buttonKinds.join(' ')).toBe('d d w w c f u');
  const tap = (data: string, messageId = reply.id) =>
    anna.call('POST', '/bot-platform/callback', { chatId, messageId, data });
  expect((await tap('alert')).body.answer).toMatchObject({ show_alert: true });
  expect((await tap('other')).status).toBe(400);

  const path = `/bot-platform/bots/by-user/${echoId}`;
  expect((await anna.call('GET', `${path}?chatId=${chatId}`)).body.bot).toMatchObject({
    messengerUserId: echoId,
    username: 'echo_demo_bot',
    userCount: 1,
    threadsEnabled: true,
  });
  expect((await anna.call('GET', `/bot-platform/bots/by-user/${anna.id}`)).status).toBe(404);
  await anna.call('POST', `${path}/block`, { blocked: true });
  expect((await anna.call('GET', '/blocks')).body.users).toMatchObject([{ id: echoId }]);
  expect((await tap('alert')).status).toBe(403);
  await anna.call('POST', `${path}/block`, { blocked: false });
  expect((await tap('alert')).status).toBe(200);
});

test('every bot replies to a user who starts it', () => {
  for (const [username, { onMessage }] of BOT_PROGRAMS) {
    const send = vi.fn();
    onMessage?.('/start', { send, stream: async () => {} });
    expect(send, username).toHaveBeenCalledOnce();
  }
});

test('the word bot replies with another word each time', () => {
  const send = vi.fn();
  const { onMessage } = BOT_PROGRAMS.get('word_of_day_bot')!;
  for (let time = 0; time < 2; time += 1) onMessage?.('/word', { send, stream: async () => {} });
  expect(send.mock.calls[0]).not.toEqual(send.mock.calls[1]);
});

test('a bot streams its reply into the thread of the request, and deleting the thread deletes its messages', async () => {
  const path = `/bot-platform/bots/by-user/${echoId}/threads`;
  const { thread } = (await anna.call('POST', path, { chatId, title: ' Сказка ' })).body;
  expect(thread.title).toBe('Сказка');
  await say(anna, '/draft', chatId, { threadId: thread.id });
  const finished = await waitForReply(anna);
  const drafts = anna.received.filter(({ event }) => event === 'message.draft').map(({ payload }) => payload);
  expect(drafts.at(-1)).toMatchObject({
    conversationId: chatId,
    senderId: echoId,
    threadId: thread.id,
    text: finished.text,
  });
  expect(finished.text.startsWith(drafts[3].text)).toBe(true);

  const boris = await signIn(server);
  expect((await boris.call('GET', `${path}?chatId=${chatId}`)).status).toBe(404);
  await say(anna, 'мимо');
  await waitForReply(anna);
  await anna.call('POST', `${path}/${thread.id}/delete`, { chatId });
  const threads = async () => (await anna.call('GET', `${path}?chatId=${chatId}`)).body.threads;
  expect(await threads()).toEqual([]);
  const { messages } = (await anna.call('GET', `/conversations/${chatId}/messages`)).body;
  const isDeleted = messages.map((message: { deletedAt: string | null }) => !!message.deletedAt);
  expect(isDeleted).toEqual([false, false, true, true]);

  await anna.call('POST', path, { chatId, title: 'Мой диагноз' });
  await anna.call('POST', `/conversations/${chatId}/clear-history`);
  expect(await threads()).toEqual([]);
});

test('a guest bot replies where it is called, other bots do not', async () => {
  const boris = await signIn(server);
  const group = (await anna.call('POST', '/conversations/group', { memberIds: [boris.id] })).body.conversation
    .id;
  const guestId = await addBot('word_of_day_bot');
  const message = await say(anna, '@word_of_day_bot, слово!', group);
  const invoke = (user: ApiUser, botUserId: string) =>
    user.call('POST', `/conversations/${group}/invoke-bot`, { botUserId, messageId: message.id });
  expect((await invoke(boris, guestId)).status).toBe(403);
  expect((await invoke(anna, echoId)).status).toBe(403);
  expect((await invoke(anna, guestId)).status).toBe(204);
  expect(await waitForReply(anna)).toMatchObject({ senderId: guestId, replyToMessageId: message.id });
});

test('a bot in a group ignores commands that name another bot', async () => {
  const botUserId = await addBot('word_of_day_bot');
  const group = await anna.call('POST', '/conversations/group', { memberIds: [echoId, botUserId] });
  const groupId = group.body.conversation.id;
  await say(anna, '/word@echo_demo_bot', groupId);
  const { id: messageId } = await say(anna, '/word@word_of_day_bot', groupId);
  expect(await waitForReply(anna)).toMatchObject({ senderId: botUserId, replyToMessageId: messageId });
});

test('a bot replies in comments every time it is called', async () => {
  const group = (await anna.call('POST', '/conversations/group', { memberIds: [] })).body.conversation.id;
  await anna.call('PATCH', `/conversations/${group}/metadata`, { discussionsEnabled: true });
  const post = await say(anna, 'Слова', group);
  const opened = await anna.call('POST', `/conversations/${group}/messages/${post.id}/discussion`);
  const comments = opened.body.conversationId;
  const botUserId = await addBot('word_of_day_bot');
  for (let count = 0; count < 2; count++) {
    const { id: messageId } = await say(anna, '@word_of_day_bot, слово!', comments);
    await anna.call('POST', `/conversations/${comments}/invoke-bot`, { botUserId, messageId });
    expect(await waitForReply(anna)).toMatchObject({ senderId: botUserId, replyToMessageId: messageId });
  }
});

test('an assistant replies on behalf of the user who chose it, by the most specific rule', async () => {
  const botUserId = await addBot('secretary_demo_bot');
  const boris = await signIn(server, undefined, { device: false });
  await boris.connect();
  const borisChatId = await openChat(anna, boris.id);
  const save = (rules: object[], paused = false) => anna.call('PUT', '/secretaries', { paused, rules });
  expect((await save([{ botUserId }])).status).toBe(400);
  await say(anna, '/start', await openChat(anna, botUserId));
  await waitForReply(anna);
  expect((await save([{ botUserId }])).body).toEqual({
    paused: false,
    rules: [{ botUserId }],
    botUserIds: [botUserId],
  });

  await say(anna, 'привет', borisChatId);
  expect((await waitForReply(boris)).viaBotUserId).toBeNull();
  await say(boris, 'ты где?', borisChatId);
  expect(await waitForReply(boris)).toMatchObject({
    senderId: anna.id,
    viaBotUserId: botUserId,
    viaBotKind: 'secretary',
  });
  const echoChatId = await openChat(boris, echoId);
  const group = await anna.call('POST', '/conversations/group', { memberIds: [boris.id] });
  await say(boris, 'всем привет', group.body.conversation.id);
  await say(boris, 'ау', echoChatId);
  expect((await waitForReply(boris)).senderId).toBe(echoId);
  const pause = () => save([{ botUserId }], /* paused */ true);
  const excludeBorisChat = () => save([{ botUserId }, { conversationId: borisChatId }]);
  for (const silenceAssistant of [pause, excludeBorisChat]) {
    await silenceAssistant();
    await say(boris, 'ау', borisChatId);
    // The assistant's reply would come before this one.
    await say(boris, 'ау', echoChatId);
    expect((await waitForReply(boris)).senderId).toBe(echoId);
  }
});

test('an assistant that was started in a space can be paused after the space was deleted', async () => {
  const botUserId = await addBot('secretary_demo_bot');
  const { id: spaceId } = (await anna.call('POST', '/spaces', {})).body;
  const chat = await anna.call('POST', '/conversations/direct', { userId: botUserId, spaceId });
  await say(anna, '/start', chat.body.conversation.id);
  const rules = [{ botUserId }];
  await anna.call('PUT', '/secretaries', { paused: false, rules });
  await anna.call('DELETE', `/spaces/${spaceId}`);
  const isPurged = () => !server.core.db.one('SELECT 1 FROM messages WHERE senderId = ?', anna.id);
  await vi.waitFor(() => expect(isPurged()).toBe(true));
  const paused = { paused: true, rules, botUserIds: [botUserId] };
  expect((await anna.call('PUT', '/secretaries', { paused: true, rules })).body).toEqual(paused);
});

test('a mini app opens from its button, stores values, sends data, and ends with its bot’s reply', async () => {
  await say(anna, '/start');
  const messageId = (await waitForReply(anna)).id;
  expect((await openMiniApp(anna, { source: 'keyboard', messageId, buttonIndex: 0 })).status).toBe(400);
  const fromKeyboard = (await openMiniApp(anna, { source: 'keyboard', messageId, buttonIndex: 4 })).body;
  const sendData = (sessionId: string) =>
    anna.call('POST', '/bot-platform/web-app/data', { sessionId, data: 'да' });
  expect((await sendData(fromKeyboard.sessionId)).status).toBe(204);
  expect((await waitForReply(anna)).text).toContain('да');

  const opened = (await openMiniApp(anna, { source: 'menu', startParam: 'x' })).body;
  expect(opened).toMatchObject({ mode: 'compact', startParam: 'x', bot: { messengerUserId: echoId } });
  expect(opened.initData).not.toContain(opened.sessionId);
  expect((await sendData(opened.sessionId)).status).toBe(403);
  const page = await fetch(server.url + opened.url);
  expect(page.headers.get('content-security-policy')).toBe('frame-ancestors http://localhost:8080');

  const requestStatus = (user: ApiUser) =>
    user.call('GET', `/bot-platform/web-app/${opened.sessionId}/status`);
  expect((await requestStatus(await signIn(server))).status).toBe(404);
  const statusRequest = requestStatus(anna);
  const answerFromApp = (address: string, initData: string) =>
    fetch(`${address}/answer`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ initData }),
    });
  const thirdPartyUrl = server.core.thirdPartyAppsUrl();
  expect((await answerFromApp(thirdPartyUrl, opened.initData.replace('ru', 'en'))).status).toBe(403);
  expect((await answerFromApp(thirdPartyUrl, opened.initData)).status).toBe(204);
  expect((await statusRequest).body).toEqual({ answered: true });

  const callStorage = async (method: string, params: object, user = anna) =>
    (await user.call('POST', '/bot-platform/web-app/storage', { botUserId: echoId, method, params })).body
      .result;
  expect(await callStorage('saveStorageValue', { key: 'a', value: '1' })).toBe(true);
  expect(await callStorage('getStorageValues', { keys: ['a', 'b'] })).toEqual({ a: '1', b: '' });
  expect(await callStorage('getStorageKeys', {}, await signIn(server))).toEqual([]);
  await callStorage('deleteStorageValues', { keys: ['a'] });
  expect(await callStorage('getStorageKeys', {})).toEqual([]);
});

test('a bot that is not public can be used by members of its spaces, who are notified', async () => {
  await server.core.db.run('DELETE FROM space_members WHERE userId = ?', echoId);
  const boris = await signIn(server);
  const response = await boris.call('POST', '/conversations/direct', { userId: echoId });
  expect([response.status, JSON.stringify(response.body)]).toEqual([
    403,
    expect.stringContaining('BOT_ACCESS_CLOSED'),
  ]);

  await boris.connect();
  const spaceId = (await boris.call('POST', '/spaces', {})).body.id;
  await boris.call('POST', `/spaces/${spaceId}/members`, { userId: echoId });
  expect((await boris.nextEvent('message.new')).message.systemNoticePayload).toMatchObject({
    type: 'BOT_ACCESS_GRANTED',
    botUsername: 'echo_demo_bot',
  });
  expect((await boris.call('POST', '/conversations/direct', { userId: echoId, spaceId })).status).toBe(200);
});
