import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
let chatId: string;
beforeEach(async () => {
  server = await startServer();
  anna = await signIn(server);
  boris = await signIn(server);
  chatId = (await anna.call('POST', '/conversations/direct', { userId: boris.id })).body.conversation.id;
});
afterEach(() => server.close());

const draft = (user: ApiUser, text: string, more: object = {}) => ({
  clientMessageId: randomUUID(),
  ciphertext: text,
  cryptoFormat: 'STUB_V1',
  senderDeviceId: user.deviceId,
  ...more,
});
async function say(user: ApiUser, text: string, id = chatId, more: object = {}) {
  const { status, body } = await user.call('POST', `/conversations/${id}/messages`, draft(user, text, more));
  expect(status, JSON.stringify(body)).toBe(200);
  return body.message;
}
const loadDelta = async (user: ApiUser, since: string | number) =>
  (await user.call('GET', `/inbox/delta?since=${since}&include=last%2Cunread`)).body;
const findEntry = async (user: ApiUser, since: string | number, id = chatId) =>
  (await loadDelta(user, since)).conversations.find(
    (entry: { conversationId: string }) => entry.conversationId === id,
  );
const getTexts = (messages: { ciphertext: string }[]) => messages.map((message) => message.ciphertext);

test('a new chat reaches the other user with its first message, and every change increments the revision once', async () => {
  const initialDelta = await loadDelta(boris, 0);
  expect((await boris.call('GET', '/conversations')).body.conversations).toEqual([]);
  await boris.connect();

  const first = await say(anna, 'привет');
  expect((await boris.nextEvent('message.new')).message).toEqual(first);
  const { revision: inboxRevision } = await loadDelta(boris, 0);
  const count = { conversationId: chatId, unreadCount: 1, inboxRevision };
  expect(await boris.nextEvent('unread_count_changed')).toEqual(count);
  await boris.nextEvent('inbox.changed');
  const second = await say(anna, 'ты тут?');
  expect(second.prevSequence).toBe(first.sequence);

  const borisDelta = await loadDelta(boris, initialDelta.revision);
  expect(Number(borisDelta.revision)).toBe(Number(initialDelta.revision) + 2);
  expect(borisDelta.conversations).toMatchObject([
    {
      conversationId: chatId,
      unreadCount: 2,
      lastMessageSequence: second.sequence,
      messages: [second, first],
    },
  ]);
  expect((await boris.call('GET', '/me/unread-counts')).body).toMatchObject({
    unreadMessagesTotal: 2,
    unreadConversationsTotal: 1,
  });

  const annaDelta = await loadDelta(anna, 0);
  expect(annaDelta.conversations).toMatchObject([{ conversationId: chatId, unreadCount: 0 }]);
  // Reading the same message twice is one change.
  await boris.call('POST', `/conversations/${chatId}/read`, { sequence: first.sequence });
  await boris.call('POST', `/conversations/${chatId}/read`, { sequence: first.sequence });
  expect(await findEntry(anna, annaDelta.revision)).toMatchObject({
    peerRead: { userId: boris.id, sequence: first.sequence },
  });
  expect(Number((await loadDelta(anna, 0)).revision)).toBe(Number(annaDelta.revision) + 1);
  expect(await findEntry(boris, borisDelta.revision)).toMatchObject({ unreadCount: 1 });
  await anna.call('DELETE', `/conversations/${chatId}/messages/${first.id}`);
  expect(await findEntry(boris, 0)).toMatchObject({ unreadCount: 1 });
  expect((await loadDelta(boris, 999_999)).conversations).toEqual([]);
});

test('a message posted again after a lost response is stored and sent once', async () => {
  await boris.connect();
  const message = draft(anna, 'один раз');
  const post = () => anna.call('POST', `/conversations/${chatId}/messages`, message);
  const responses = await Promise.all([post(), post(), post()]);
  expect(new Set(responses.map(({ body }) => body.message.id)).size).toBe(1);
  await say(anna, 'второе');
  await boris.nextEvent('message.new');
  expect((await boris.nextEvent('message.new')).message.ciphertext).toBe('второе');
  expect(await findEntry(boris, 0)).toMatchObject({ unreadCount: 2 });
});

test('unread counts are throttled during a burst of messages, and the last one is correct', async () => {
  await boris.connect();
  const groupId = (await anna.call('POST', '/conversations/group', { memberIds: [boris.id] })).body
    .conversation.id;
  boris.received.length = 0;
  const texts = Array.from({ length: 20 }, (_, index) => String(index));
  const [first, ...others] = texts;
  const [{ id: deleted }] = await Promise.all([
    say(anna, first!),
    say(anna, 'x', groupId),
    ...others.map((text) => say(anna, text)),
  ]);
  await anna.call('DELETE', `/conversations/${chatId}/messages/${deleted}`);
  const getEvents = (name: string) => boris.received.filter(({ event }) => event === name);
  await expect.poll(() => getEvents('message.new')).toHaveLength(21);
  const getLastUnreadCount = (id: string) =>
    getEvents('unread_count_changed').findLast(({ payload }) => payload.conversationId === id)?.payload
      .unreadCount;
  await expect.poll(() => [getLastUnreadCount(chatId), getLastUnreadCount(groupId)]).toEqual([19, 1]);
  expect(getEvents('unread_count_changed').length).toBeLessThan(20);
  expect(getEvents('typing.update')).toEqual([]);
});

test('history is paginated, and can be read around a message', async () => {
  const sent = [];
  for (let number = 1; number <= 9; number += 1) sent.push(await say(anna, String(number)));
  const loadPage = async (query: string) =>
    (await boris.call('GET', `/conversations/${chatId}/messages?${query}`)).body;
  const newest = await loadPage('limit=4');
  expect([getTexts(newest.messages), newest.hasMore]).toEqual([['9', '8', '7', '6'], true]);
  const older = await loadPage(`limit=6&beforeSequence=${newest.nextCursor}`);
  expect(older).toMatchObject({ hasMore: false, nextCursor: null });
  expect(getTexts(older.messages)).toEqual(['5', '4', '3', '2', '1']);
  expect(getTexts((await loadPage(`limit=4&aroundMessageId=${sent[4].id}`)).messages)).toEqual([
    '6',
    '5',
    '4',
    '3',
  ]);
  expect((await boris.call('GET', `/conversations/${chatId}/messages?aroundMessageId=x`)).status).toBe(404);
});

test('long messages do not delay those of other chats, and are loaded when their chat is opened', async () => {
  const { revision } = await loadDelta(boris, 0);
  const createGroupWithMessages = async (...lengths: number[]) => {
    const { body } = await anna.call('POST', '/conversations/group', { memberIds: [boris.id] });
    for (const length of lengths) await say(anna, 'x'.repeat(length), body.conversation.id);
    return body.conversation.id as string;
  };
  const groupWithTooLongMessages = await createGroupWithMessages(3_000_000, 3_000_000, 3_000_000);
  const groupsWithLongMessages = [
    await createGroupWithMessages(1_500_000, 1_500_000),
    await createGroupWithMessages(1_500_000),
    await createGroupWithMessages(...Array(9).fill(90_000)),
  ];
  await say(anna, 'привет');

  const messageCounts = new Map<string, number>();
  let since = revision;
  for (let page = 0; page < 5; page += 1) {
    const response = await loadDelta(boris, since);
    expect(JSON.stringify(response).length).toBeLessThan(2_050_000);
    for (const { conversationId, messages, lastMessageSequence } of response.conversations) {
      expect(lastMessageSequence).not.toBeNull();
      messageCounts.set(conversationId, messages.length);
    }
    since = response.revision;
    if (!response.hasMore) break;
  }
  expect(
    [groupWithTooLongMessages, ...groupsWithLongMessages, chatId].map((id) => messageCounts.get(id)),
  ).toEqual([0, 1, 1, 2, 1]);

  // One message per page when reading back from the newest, and two around the oldest.
  const loadPage = async (query: string) =>
    (await boris.call('GET', `/conversations/${groupWithTooLongMessages}/messages?${query}`)).body;
  const newest = await loadPage('');
  const middle = await loadPage(`beforeSequence=${newest.nextCursor}`);
  const oldest = await loadPage(`beforeSequence=${middle.nextCursor}`);
  expect([newest, middle, oldest]).toMatchObject([{ hasMore: true }, { hasMore: true }, { hasMore: false }]);
  const pages = [newest, middle, oldest].map(({ messages }) => messages);
  expect(pages.map(({ length }) => length)).toEqual([1, 1, 1]);
  const around = await loadPage(`aroundMessageId=${oldest.messages[0].id}`);
  expect(around.messages).toEqual([...middle.messages, ...oldest.messages]);
});

test('edits, deletions and reactions reach devices that were offline, oldest change first', async () => {
  const [first, second, third] = [await say(anna, 'а'), await say(anna, 'б'), await say(anna, 'в')];
  const loadChanges = async (query: string) =>
    (await boris.call('GET', `/conversations/${chatId}/messages/changes${query}`)).body;
  const { revision } = await loadChanges('');
  const path = `/conversations/${chatId}/messages`;

  expect(
    (await anna.call('PATCH', `${path}/${third.id}`, { ciphertext: 'вв' })).body.message.editedAt,
  ).toBeTruthy();
  await boris.call('PUT', `${path}/${first.id}/reactions`, { emoji: '👍' });
  await anna.call('DELETE', `${path}/${second.id}`);
  await say(anna, 'новое');

  const allChanges = await loadChanges(`?since=${revision}&upToSequence=${third.sequence}`);
  expect(allChanges.messages).toMatchObject([
    { id: third.id, ciphertext: 'вв' },
    { id: first.id, reactions: [{ userId: boris.id, emoji: '👍', attachmentId: null }] },
    { id: second.id, ciphertext: null },
  ]);
  const firstPage = await loadChanges(`?since=${revision}&limit=2`);
  expect(firstPage).toMatchObject({ hasMore: true, messages: [{ id: third.id }, { id: first.id }] });
  expect((await loadChanges(`?since=${firstPage.revision}`)).messages).toMatchObject([{ id: second.id }]);
  expect(await loadChanges('?since=nonsense')).toMatchObject({
    reset: true,
    messages: [],
    revision: allChanges.revision,
  });
  expect(await findEntry(boris, 0)).toMatchObject({ unreadCount: 3 });
  expect(await findEntry(anna, 0)).toMatchObject({ hasUnreadReaction: true });
  expect((await anna.call('GET', `/conversations/${chatId}/reactions/unseen`)).body.messageIds).toEqual([
    first.id,
  ]);
  await anna.call('POST', `/conversations/${chatId}/reactions/seen`, {});
  expect(await findEntry(anna, 0)).toMatchObject({ hasUnreadReaction: false });
});

test('a chat is inaccessible to other users, and a message can be changed only by its author', async () => {
  const message = await say(anna, 'наше');
  const eva = await signIn(server);
  const path = `/conversations/${chatId}`;
  const paths: [string, string, object?][] = [
    ['GET', path],
    ['GET', `${path}/messages`],
    ['GET', `${path}/messages/${message.id}`],
    ['GET', `${path}/read-cursors`],
    ['POST', `${path}/messages`, draft(eva, 'чужое')],
    ['POST', `${path}/read`, { sequence: message.sequence }],
    ['PATCH', `${path}/prefs`, { muted: true }],
    ['POST', `${path}/pin`, { messageId: message.id }],
    ['POST', `${path}/delete-for-all`],
  ];
  for (const [method, url, body] of paths) {
    expect([method, url, (await eva.call(method, url, body)).status]).toEqual([method, url, 404]);
  }
  expect((await eva.call('GET', `${path}/messages/changes?since=0`)).status).toBe(403);
  expect((await boris.call('PATCH', `${path}/messages/${message.id}`, { ciphertext: 'x' })).status).toBe(403);
  expect((await boris.call('DELETE', `${path}/messages/${message.id}`)).status).toBe(403);
  const draftWithOtherDevice = draft(boris, 'x', { senderDeviceId: anna.deviceId });
  expect((await boris.call('POST', `${path}/messages`, draftWithOtherDevice)).status).toBe(404);
  // A message is accessible only through its own chat.
  const savedChatId = (await eva.call('GET', '/conversations/saved')).body.conversation.id;
  expect((await eva.call('GET', `/conversations/${savedChatId}/messages/${message.id}`)).status).toBe(404);
  expect(
    (await eva.call('POST', `/conversations/${savedChatId}/pin`, { messageId: message.id })).status,
  ).toBe(404);
});

test('blocks and the privacy rule for first messages are enforced', async () => {
  const tryPost = async (user: ApiUser) => {
    const { status, body } = await user.call('POST', `/conversations/${chatId}/messages`, draft(user, 'x'));
    return [status, body?.message];
  };
  await boris.call('PATCH', '/users/me/privacy', { messages: 'NOBODY' });
  expect(await tryPost(anna)).toEqual([403, 'PRIVACY_MESSAGES_RESTRICTED']);
  await say(boris, 'сам напишу');
  await say(anna, 'отвечаю');
  await boris.call('POST', `/blocks/${anna.id}`);
  expect(await tryPost(anna)).toEqual([403, 'PRIVACY_MESSAGES_RESTRICTED']);
  expect(await tryPost(boris)).toEqual([403, 'YOU_BLOCKED_USER']);
  await boris.call('DELETE', `/blocks/${anna.id}`);
  expect((await tryPost(anna))[0]).toBe(200);
});

test('messages wait for a user who signed out, but not for one who never finished signing in', async () => {
  const newcomer = await signIn(server, undefined, { device: false });
  server.core.db.run('UPDATE accounts SET isDemo = 0');
  const opened = await anna.call('POST', '/conversations/direct', { userId: newcomer.id });
  const path = `/conversations/${opened.body.conversation.id}/messages`;
  expect((await anna.call('POST', path, draft(anna, 'рано'))).body).toMatchObject({
    errorCode: 'RECIPIENT_NOT_READY',
    reason: 'NO_DEVICE',
  });
  await boris.call('DELETE', `/devices/${boris.deviceId}`);
  await say(anna, 'до завтра');
  const later = await signIn(server, boris);
  expect(await findEntry(later, 0)).toMatchObject({
    unreadCount: 1,
    messages: [{ ciphertext: 'до завтра' }],
  });
});

test('clearing a chat affects one user, deleting it affects both, and it returns with the next message', async () => {
  await say(anna, 'старое');
  await boris.call('POST', `/conversations/${chatId}/clear-history`);
  const loadTexts = async (user: ApiUser) =>
    getTexts((await user.call('GET', `/conversations/${chatId}/messages`)).body.messages);
  expect([await loadTexts(anna), await loadTexts(boris)]).toEqual([['старое'], []]);
  expect(await findEntry(boris, 0)).toMatchObject({ unreadCount: 0, lastMessageAt: null, messages: [] });

  await boris.connect();
  const next = await say(anna, 'новое');
  expect(next.prevSequence).not.toBeNull();
  // For Boris it is the first message, so he must not look for a gap.
  expect((await boris.nextEvent('message.new')).message.prevSequence).toBeNull();

  await anna.call('POST', `/conversations/${chatId}/delete-for-all`);
  expect(await boris.nextEvent('conversation.cleared')).toEqual({ conversationId: chatId });
  for (const user of [anna, boris]) {
    expect((await user.call('GET', '/conversations')).body.conversations).toEqual([]);
    expect(await findEntry(user, 0)).toMatchObject({ hidden: true, messages: [] });
  }
  server.core.clock.advance(2000);
  expect(server.core.db.all('SELECT * FROM messages WHERE conversationId = ?', chatId)).toEqual([]);
  await say(boris, 'снова');
  expect((await anna.call('GET', '/conversations')).body.conversations).toMatchObject([{ id: chatId }]);
});

test('messages expire, including old ones on request, and no longer count as unread', async () => {
  const old = await say(anna, 'старое');
  server.core.clock.advance(60_000);
  await say(anna, 'свежее');
  await boris.connect();
  const response = await boris.call('PATCH', `/conversations/${chatId}/auto-delete`, {
    seconds: 30,
    applyToHistory: true,
  });
  expect(response.body.conversation.autoDeleteSeconds).toBe(30);
  expect(await boris.nextEvent('message.deleted')).toMatchObject({ messageId: old.id });
  expect(await findEntry(boris, 0)).toMatchObject({ unreadCount: 1, autoDeleteSeconds: 30 });
  server.core.clock.advance(31_000);
  const { messages, unreadCount } = await findEntry(boris, 0);
  expect(unreadCount).toBe(0);
  expect(messages.map((message: { deletedAt: string }) => !!message.deletedAt)).toEqual([true, true, true]);
  const isCount = ({ event }: { event: string }) => event === 'unread_count_changed';
  await expect.poll(() => boris.received.findLast(isCount)?.payload.unreadCount).toBe(0);
});

test('a long history gets its new expiry time in batches, and every message is listed as changed', async () => {
  const { db, clock } = server.core;
  const first = await say(anna, 'начало');
  db.transaction(() => {
    for (let index = 0; index < 4500; index += 1) {
      db.run(
        `INSERT INTO messages (id, conversationId, senderId, clientMessageId, contentKind, cryptoFormat, ciphertext, createdAt)
         VALUES (?, ?, ?, ?, 'STANDARD', 'STUB_V1', 'x', ?)`,
        randomUUID(),
        chatId,
        anna.id,
        randomUUID(),
        clock.iso(),
      );
    }
  });
  const last = await say(anna, 'конец');
  const loadChanges = async (since: string, limit = 200) =>
    (await boris.call('GET', `/conversations/${chatId}/messages/changes?since=${since}&limit=${limit}`)).body;
  const { revision } = await loadChanges('');
  await anna.call('PATCH', `/conversations/${chatId}/auto-delete`, { seconds: 3600, applyToHistory: true });
  const loadMessage = async (id: string) =>
    (await boris.call('GET', `/conversations/${chatId}/messages/${id}`)).body.message;
  expect((await loadMessage(last.id)).expiresAt).not.toBeNull();
  expect((await loadMessage(first.id)).expiresAt).toBeNull();
  await vi.waitFor(async () => expect((await loadMessage(first.id)).expiresAt).not.toBeNull());

  const changed = new Set<string>();
  for (let page = await loadChanges(revision); ; page = await loadChanges(page.revision)) {
    for (const { id } of page.messages) changed.add(id);
    if (!page.hasMore) break;
  }
  expect(changed.size).toBe(4502);
});

test('a poll accepts one vote per option, and its author closes it permanently', async () => {
  const poll = await say(anna, 'опрос');
  const path = `/conversations/${chatId}/messages/${poll.id}/reactions`;
  const vote = (user: ApiUser, key: string, emoji = '✅') =>
    user.call('PUT', path, { emoji, attachmentId: key });
  await vote(boris, 'poll:0');
  expect((await vote(boris, 'poll:1')).body.reactions).toHaveLength(2);
  expect((await vote(boris, 'poll:closed', '🛑')).status).toBe(403);
  expect((await vote(anna, 'poll:closed', '🛑')).status).toBe(200);
  expect((await vote(boris, 'poll:2')).status).toBe(409);
  expect((await boris.call('DELETE', `${path}?attachmentId=poll:0`)).status).toBe(409);
  expect((await anna.call('DELETE', `${path}?attachmentId=poll:closed`)).status).toBe(403);
  expect(await findEntry(anna, 0)).toMatchObject({ hasUnreadReaction: false });
});

test('the number of reactions to one message is limited, even for files it does not have', async () => {
  const { id } = await say(anna, 'привет');
  const path = `/conversations/${chatId}/messages/${id}/reactions`;
  const react = (attachmentId: string, emoji = '👍') => boris.call('PUT', path, { emoji, attachmentId });
  const statuses = [];
  for (let key = 0; key <= 100; key += 1) statuses.push((await react(String(key))).status);
  expect(statuses).toEqual([...Array(100).fill(200), 403]);
  expect((await react('5', '🔥')).body.reactions).toHaveLength(100);
});

test('preferences affect only one user, and a temporary mute ends automatically', async () => {
  await say(anna, 'привет');
  const { revision } = await loadDelta(boris, 0);
  const mutedUntil = new Date(server.core.clock.now() + 60_000).toISOString();
  await boris.call('PATCH', `/conversations/${chatId}/prefs`, { archived: true, muted: true, mutedUntil });
  expect(await findEntry(boris, revision)).toMatchObject({ archived: true, muted: true, mutedUntil });
  expect((await boris.call('GET', '/conversations?archived=true')).body.conversations).toHaveLength(1);
  expect((await boris.call('GET', '/me/unread-counts')).body).toMatchObject({
    unreadMessagesTotal: 1,
    badgeCount: 0,
  });
  expect(await findEntry(anna, 0)).toMatchObject({ archived: false, muted: false });
  const { revision: revisionWhenMuted } = await loadDelta(boris, revision);
  server.core.clock.advance(61_000);
  expect(await findEntry(boris, revisionWhenMuted)).toMatchObject({
    archived: true,
    muted: false,
    mutedUntil: null,
  });

  await boris.call('PATCH', `/conversations/${chatId}/prefs`, { archived: false, secret: true });
  expect((await boris.call('GET', '/conversations')).body.conversations).toEqual([]);
  const { conversations } = (await boris.call('GET', '/conversations?secret=true')).body;
  expect(conversations).toMatchObject([{ id: chatId, secret: true }]);
});
