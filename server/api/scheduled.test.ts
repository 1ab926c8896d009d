import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
let chatId: string;
beforeEach(async () => {
  server = await startServer({ switches: { accessTokenSeconds: 10 ** 9 } });
  [anna, boris] = [await signIn(server), await signIn(server)];
  chatId = (await anna.call('POST', '/conversations/direct', { userId: boris.id })).body.conversation.id;
});
afterEach(() => server.close());

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const fromNow = (ms: number) => server.core.clock.iso(ms);
const draft = (more: object) => ({
  clientMessageId: randomUUID(),
  ciphertext: 'позже',
  cryptoFormat: 'STUB_V1',
  trigger: 'AT_TIME',
  ...more,
});
const trySchedule = (more: object, id = chatId) =>
  anna.call('POST', `/conversations/${id}/scheduled-messages`, draft(more));
async function schedule(more: object, id = chatId) {
  const { status, body } = await trySchedule(more, id);
  expect(status, body.message).toBe(200);
  return body.scheduled;
}
const listScheduled = async (id = chatId) =>
  (await anna.call('GET', `/conversations/${id}/scheduled-messages`)).body.scheduled;
const loadMessages = async (id = chatId) =>
  (await anna.call('GET', `/conversations/${id}/messages`)).body.messages;

test('a message is posted once at its time, and a daily one again the next day', async () => {
  await anna.connect();
  const once = draft({ scheduledAt: fromNow(HOUR_MS) });
  const path = `/conversations/${chatId}/scheduled-messages`;
  const [first, repeated] = [await anna.call('POST', path, once), await anna.call('POST', path, once)];
  expect(repeated.body).toEqual(first.body);
  const daily = await schedule({
    scheduledAt: fromNow(2 * HOUR_MS),
    repeatEvery: 1,
    repeatUnit: 'DAY',
    repeatCount: 2,
  });
  const loadSummary = async () =>
    (await anna.call('GET', '/scheduled-messages/summary')).body.countsByConversation;
  expect([await listScheduled(), await loadSummary()]).toMatchObject([
    [{ id: first.body.scheduled.id }, { id: daily.id }],
    { [chatId]: 2 },
  ]);

  server.core.clock.advance(HOUR_MS - 60_000);
  expect(await loadMessages()).toEqual([]);
  server.core.clock.advance(60_000);
  server.core.clock.advance(1000);
  const [message] = await loadMessages();
  expect(await loadMessages()).toMatchObject([
    { clientMessageId: once.clientMessageId, ciphertext: 'позже' },
  ]);
  await anna.nextEvent('scheduled_message.sent');
  expect((await anna.call('POST', path, once)).body.scheduled.sentCount).toBe(1);

  anna.received.length = 0;
  server.core.clock.advance(HOUR_MS);
  const getNotifications = () => anna.received.filter(({ event }) => /^(message\.new|scheduled)/.test(event));
  await expect
    .poll(() => getNotifications().map(({ event }) => event))
    .toEqual(['message.new', 'scheduled_message.sent', 'scheduled_message.updated']);
  expect(getNotifications()[2]!.payload.scheduled).toMatchObject({
    sentCount: 1,
    scheduledAt: new Date(Date.parse(daily.scheduledAt) + DAY_MS).toISOString(),
  });
  // The server was down for a week.
  server.core.clock.advance(7 * DAY_MS);
  expect([(await loadMessages()).length, await listScheduled(), await loadSummary()]).toEqual([3, [], {}]);
  expect(message.sequence).toBe((await loadMessages()).at(-1).sequence);
});

test('a message that fell due while the server was down is posted once it runs again', async () => {
  const dataFolder = mkdtempSync(path.join(tmpdir(), 'kestrup-scheduled-'));
  const firstServer = await startServer({ dataFolder });
  const [writer, reader] = [await signIn(firstServer), await signIn(firstServer)];
  const { conversation } = (await writer.call('POST', '/conversations/direct', { userId: reader.id })).body;
  await writer.call(
    'POST',
    `/conversations/${conversation.id}/scheduled-messages`,
    draft({ scheduledAt: firstServer.core.clock.iso(HOUR_MS) }),
  );
  await firstServer.close();

  const restartedServer = await startServer({ dataFolder, now: () => Date.now() + DAY_MS });
  const listPosted = () =>
    restartedServer.core.db.all('SELECT ciphertext FROM messages WHERE conversationId = ?', conversation.id);
  await expect.poll(listPosted).toEqual([{ ciphertext: 'позже' }]);
  await restartedServer.close();
  rmSync(dataFolder, { recursive: true });
});

test('a message waiting for the other user is posted when they come online, or abandoned after a week', async () => {
  const waiting = await schedule({ trigger: 'WHEN_ONLINE' });
  expect([waiting.scheduledAt, await loadMessages()]).toEqual([null, []]);
  await boris.connect();
  await boris.nextEvent('message.new');
  expect(await listScheduled()).toEqual([]);
  await schedule({ trigger: 'WHEN_ONLINE' });
  expect(await loadMessages()).toHaveLength(2);

  boris.disconnect();
  await expect
    .poll(async () => (await anna.call('GET', `/users/${boris.id}/public-profile`)).body.user.isOnline)
    .toBe(false);
  await schedule({ trigger: 'WHEN_ONLINE' });
  await anna.connect();
  server.core.clock.advance(7 * DAY_MS);
  expect(await anna.nextEvent('scheduled_message.failed')).toMatchObject({
    scheduled: { failureReason: 'when_online_expired' },
  });
  expect(await listScheduled()).toHaveLength(1);
});

test.each([
  [{}, 'scheduled_at_required'],
  [{ scheduledAt: 'Jan 31 2099 10:00 (+10:00' }, 'bad or missing field: scheduledAt'],
  [{ delayMs: 59_000 }, 'schedule_too_soon'],
  [{ delayMs: 400 * DAY_MS }, 'schedule_too_far'],
  [{ delayMs: HOUR_MS, repeatEvery: 0, repeatUnit: 'DAY' }, 'repeat_invalid'],
  [{ delayMs: HOUR_MS, repeatEvery: 1 }, 'repeat_invalid'],
  [{ delayMs: HOUR_MS, repeatEvery: 1, repeatUnit: 'DAY', repeatCount: 0 }, 'repeat_invalid'],
  [{ delayMs: HOUR_MS, repeatEvery: 1, repeatUnit: 'DAY', repeatUntil: '2020-01-01' }, 'repeat_invalid'],
  [{ trigger: 'WHEN_ONLINE', repeatEvery: 1, repeatUnit: 'DAY' }, 'repeat_requires_at_time'],
  [{ trigger: 'WHEN_ONLINE', isGroup: true }, 'when_online_requires_direct'],
  [{ delayMs: HOUR_MS, isGroup: true, enableDiscussion: true }, 'discussions_not_available'],
])(
  'scheduling with %j is rejected: %s',
  async ({ delayMs, isGroup, ...more }: Record<string, unknown>, code) => {
    const groupId = (await anna.call('POST', '/conversations/group', { memberIds: [] })).body.conversation.id;
    const time = delayMs ? { scheduledAt: fromNow(delayMs as number) } : {};
    expect(await trySchedule({ ...time, ...more }, isGroup ? groupId : chatId)).toMatchObject({
      status: 400,
      body: { message: code },
    });
  },
);

test('a scheduled message can be changed, retried after a failure, and sent immediately', async () => {
  const scheduled = await schedule({ scheduledAt: fromNow(HOUR_MS) });
  const path = `/conversations/${chatId}/scheduled-messages/${scheduled.id}`;
  expect((await boris.call('PATCH', path, { enableDiscussion: false })).status).toBe(404);
  await anna.call('PATCH', path, { ciphertext: 'иначе', cryptoFormat: 'STUB_V1' });
  await boris.call('POST', `/blocks/${anna.id}`);
  server.core.clock.advance(HOUR_MS);
  expect(await listScheduled()).toMatchObject([
    { ciphertext: 'иначе', failureReason: 'PRIVACY_MESSAGES_RESTRICTED' },
  ]);
  expect((await anna.call('POST', `${path}/send-now`, {})).status).toBe(403);

  await boris.call('DELETE', `/blocks/${anna.id}`);
  server.core.clock.advance(HOUR_MS);
  expect(await loadMessages()).toEqual([]);
  const nextSchedule = {
    trigger: 'AT_TIME',
    scheduledAt: fromNow(DAY_MS),
    repeatEvery: 1,
    repeatUnit: 'WEEK',
  };
  expect((await anna.call('PATCH', path, nextSchedule)).body.scheduled.failureReason).toBeNull();
  expect((await anna.call('POST', `${path}/send-now`, {})).body.message.ciphertext).toBe('иначе');
  // It replaced tomorrow's posting.
  const next = new Date(Date.parse(nextSchedule.scheduledAt) + 7 * DAY_MS).toISOString();
  expect(await listScheduled()).toMatchObject([{ sentCount: 1, scheduledAt: next }]);
  expect((await anna.call('DELETE', path)).status).toBe(204);
  expect((await anna.call('POST', `${path}/send-now`, {})).status).toBe(404);
});

test('in a group a scheduled message goes to its topic, opens its comments, and is deleted when its author leaves', async () => {
  const group = { memberIds: [anna.id] };
  const groupId = (await boris.call('POST', '/conversations/group', group)).body.conversation.id;
  await boris.call('PATCH', `/conversations/${groupId}/metadata`, {
    discussionsEnabled: true,
    topicsEnabled: true,
  });
  const { topic } = (await boris.call('POST', `/conversations/${groupId}/topics`, { titleCiphertext: 'x' }))
    .body;
  await schedule({ scheduledAt: fromNow(HOUR_MS), enableDiscussion: true, threadId: topic.id }, groupId);
  await schedule({ scheduledAt: fromNow(DAY_MS) }, groupId);
  server.core.clock.advance(HOUR_MS);
  expect((await loadMessages(groupId))[0]).toMatchObject({ threadId: topic.id, discussionCommentCount: 0 });
  await anna.connect();
  await schedule({ scheduledAt: fromNow(HOUR_MS), threadId: topic.id }, groupId);
  await boris.call('PATCH', `/conversations/${groupId}/topics/${topic.id}`, { closed: true });
  server.core.clock.advance(HOUR_MS);
  await anna.nextEvent('scheduled_message.failed');
  await anna.call('DELETE', `/conversations/${groupId}/members/${anna.id}`);
  await anna.nextEvent('scheduled_message.canceled');
  expect((await anna.call('GET', '/scheduled-messages/summary')).body).toEqual({ countsByConversation: {} });
});

test("the total size of a user's scheduled messages is limited", async () => {
  const long = { ciphertext: 'x'.repeat(5_000_000), cryptoFormat: 'STUB_V1', scheduledAt: fromNow(HOUR_MS) };
  const small = await schedule({ scheduledAt: fromNow(HOUR_MS) });
  for (let count = 0; count < 3; count += 1) await schedule(long);
  const limitError = { status: 400, body: { message: 'scheduled_limit_reached' } };
  expect(await trySchedule(long)).toMatchObject(limitError);
  await schedule({ ...long, ciphertext: 'x'.repeat(4_000_000) });
  const path = `/conversations/${chatId}/scheduled-messages/${small.id}`;
  expect(await anna.call('PATCH', path, long)).toMatchObject(limitError);
  expect((await anna.call('PATCH', path, { ...long, ciphertext: 'иначе' })).status).toBe(200);
});

test('no one is notified of a message whose posting fails halfway', async () => {
  await boris.connect();
  await schedule({ scheduledAt: fromNow(HOUR_MS) });
  server.core.db.run(`CREATE TRIGGER broken BEFORE UPDATE OF sentCount ON scheduled_messages
    BEGIN SELECT RAISE(ABORT, 'broken'); END`);
  server.core.clock.advance(HOUR_MS);
  expect(await listScheduled()).toMatchObject([{ failureReason: 'not posted' }]);
  expect(await loadMessages()).toEqual([]);
  await anna.call('POST', `/conversations/${chatId}/messages`, draft({ ciphertext: 'настоящее' }));
  expect((await boris.nextEvent('message.new')).message.ciphertext).toBe('настоящее');
});

test('a message that cannot be posted does not hold up the others', async () => {
  const sent = draft({});
  await anna.call('POST', `/conversations/${chatId}/messages`, sent);
  const [bad, good] = [fromNow(HOUR_MS), fromNow(HOUR_MS + 1000)];
  // Its id is already used by a message in the chat.
  await schedule({ clientMessageId: sent.clientMessageId, scheduledAt: bad });
  await schedule({ scheduledAt: good, ciphertext: 'потом' });
  server.core.clock.advance(HOUR_MS + 2000);
  expect((await loadMessages())[0].ciphertext).toBe('потом');
});
