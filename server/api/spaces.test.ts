import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { asDataUri, createSolidWebp } from '../../tests/helpers/solid-image';
import { recordCall } from './calls-store.ts';

const GLOBAL = '00000000-0000-4000-8000-000000000001';

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
beforeEach(async () => {
  server = await startServer();
  [anna, boris] = [await signIn(server), await signIn(server)];
});
afterEach(() => server.close());

const createSpace = async (user: ApiUser) => (await user.call('POST', '/spaces', {})).body.id as string;
const loadSpaceIds = async (user: ApiUser) =>
  (await user.call('GET', '/spaces')).body.map((space: { id: string }) => space.id);

async function join(user: ApiUser, spaceId: string) {
  const { token } = (await anna.call('GET', `/spaces/${spaceId}/invite-link`)).body;
  return user.call('POST', `/space-invite-links/${token}/accept`);
}

test('an invited user also joins the default groups, and leaves all groups along with the space', async () => {
  const spaceId = await createSpace(anna);
  const group = { memberIds: [], spaceId };
  const chatId = (await anna.call('POST', '/conversations/group', group)).body.conversation.id;
  await anna.call('PATCH', `/spaces/${spaceId}/auto-join-groups`, { groupIds: [chatId] });
  expect((await boris.call('POST', '/conversations/group', group)).status).toBe(403);
  expect((await boris.call('GET', `/spaces/${spaceId}`)).status).toBe(404);

  await boris.connect();
  expect((await anna.call('POST', `/spaces/${spaceId}/members`, { userId: boris.id })).status).toBe(204);
  const notice = (await boris.nextEvent('message.new')).message.systemNoticePayload;
  expect(notice).toMatchObject({ type: 'SPACE_JOIN_REQUEST', inviterUsername: anna.username });
  const request = `/space-join-requests/${notice.requestId}`;
  await anna.call('POST', `/spaces/${spaceId}/members`, { userId: boris.id });
  expect((await boris.nextEvent('message.new')).message.systemNoticePayload.requestId).toBe(notice.requestId);
  expect((await anna.call('POST', `${request}/accept`)).status).toBe(404);
  expect((await boris.call('POST', `${request}/accept`)).status).toBe(204);
  expect((await boris.call('POST', `${request}/decline`)).status).toBe(409);
  await boris.nextEvent('space.added');
  expect(await loadSpaceIds(boris)).toEqual([GLOBAL, spaceId]);
  expect((await boris.call('GET', '/conversations')).body.conversations).toMatchObject([
    { id: chatId, spaceId },
  ]);
  expect((await anna.call('GET', '/space-join-requests/mine')).body).toMatchObject([{ status: 'ACCEPTED' }]);

  // An owner cannot leave without an administrator to hand over to.
  const leave = (user: ApiUser) => user.call('DELETE', `/spaces/${spaceId}/members/${user.id}`);
  expect((await leave(anna)).status).toBe(400);
  expect((await boris.call('PATCH', `/spaces/${spaceId}`, { nameCiphertext: 'x' })).status).toBe(403);
  expect((await leave(boris)).status).toBe(204);
  expect((await boris.call('GET', '/conversations')).body.conversations).toEqual([]);
});

test('a bot in the space does not join its default groups automatically', async () => {
  const spaceId = await createSpace(anna);
  const path = '/conversations/group';
  const chatId = (await anna.call('POST', path, { memberIds: [], spaceId })).body.conversation.id;
  await anna.call('PATCH', `/spaces/${spaceId}/auto-join-groups`, { groupIds: [chatId] });
  const { userId } = await server.people.create({ bot: {} });
  expect((await anna.call('POST', `/spaces/${spaceId}/members`, { userId })).status).toBe(204);
  expect((await anna.call('GET', `/conversations/${chatId}`)).body.conversation.memberCount).toBe(1);
});

test('joining by link also accepts the invitation', async () => {
  const spaceId = await createSpace(anna);
  await anna.call('POST', `/spaces/${spaceId}/members`, { userId: boris.id });
  const { token } = (await anna.call('GET', `/spaces/${spaceId}/invite-link`)).body;
  await boris.call('POST', `/space-invite-links/${token}/accept`);
  expect((await anna.call('GET', '/space-join-requests/mine')).body).toMatchObject([{ status: 'ACCEPTED' }]);

  await anna.call('POST', `/spaces/${spaceId}/invite-link/reset`);
  const eva = await signIn(server);
  expect((await eva.call('POST', `/space-invite-links/${token}/accept`)).status).toBe(404);
  expect((await eva.call('GET', `/space-invite-links/${token}`)).body).toEqual({
    spaceId,
    revokedAt: expect.any(String),
  });
});

test('an invitation expires after a week', async () => {
  const spaceId = await createSpace(anna);
  await boris.connect();
  await anna.call('POST', `/spaces/${spaceId}/members`, { userId: boris.id });
  const { requestId } = (await boris.nextEvent('message.new')).message.systemNoticePayload;
  await server.control('POST', '/clock', { advanceMs: 8 * 24 * 60 * 60_000 });
  await boris.refresh();
  expect((await boris.call('POST', `/space-join-requests/${requestId}/accept`)).status).toBe(409);
  expect(await loadSpaceIds(boris)).toEqual([GLOBAL]);
});

test('a direct chat is created in a shared space, or else in the global one', async () => {
  const spaceId = await createSpace(anna);
  const openDirectChat = async () =>
    (await anna.call('POST', '/conversations/direct', { userId: boris.id, spaceId })).body.conversation;
  expect((await openDirectChat()).spaceId).toBeNull();
  await join(boris, spaceId);
  expect((await openDirectChat()).spaceId).toBe(spaceId);
});

test("a user's direct chats and notices in a space disappear when they leave, and return when they rejoin", async () => {
  const spaceId = await createSpace(anna);
  await join(boris, spaceId);
  const direct = { userId: boris.id, spaceId };
  const chatId = (await anna.call('POST', '/conversations/direct', direct)).body.conversation.id;
  const say = async () => {
    const message = { clientMessageId: randomUUID(), ciphertext: 'x', cryptoFormat: 'STUB_V1' };
    const { status, body } = await anna.call('POST', `/conversations/${chatId}/messages`, message);
    return body.errorCode ?? status;
  };
  expect(await say()).toBe(200);
  await anna.call('POST', `/spaces/${spaceId}/announce`, { text: 'Встреча в пять' });
  const countUnreadAndChats = async () => {
    const { badgeCount } = (await boris.call('GET', '/me/unread-counts')).body;
    return [badgeCount, (await boris.call('GET', '/conversations')).body.conversations.length];
  };
  expect(await countUnreadAndChats()).toEqual([2, 1]);
  const { revision } = (await boris.call('GET', '/inbox/delta')).body;

  await anna.call('DELETE', `/spaces/${spaceId}/members/${boris.id}`);
  expect(await countUnreadAndChats()).toEqual([0, 0]);
  const { conversations } = (await boris.call('GET', `/inbox/delta?since=${revision}`)).body;
  expect(conversations).toMatchObject([{ removed: true }, { removed: true }]);
  expect(await say()).toBe('RECIPIENT_NOT_READY');
  expect((await anna.call('POST', '/conversations/direct', direct)).body.conversation.spaceId).toBeNull();

  await join(boris, spaceId);
  expect(await countUnreadAndChats()).toEqual([2, 1]);
  expect(await say()).toBe(200);
});

test('a user has at most three spaces, in their own order, with or without the global one', async () => {
  const ids = [await createSpace(boris), await createSpace(boris), await createSpace(boris)];
  expect(await boris.call('POST', '/spaces', {})).toMatchObject({
    status: 403,
    body: { message: 'SPACE_LIMIT_REACHED' },
  });
  expect((await join(boris, await createSpace(anna))).body.message).toBe('SPACE_LIMIT_REACHED');
  await boris.call('PATCH', '/spaces/reorder', { spaceIds: ids.toReversed() });
  expect(await loadSpaceIds(boris)).toEqual([GLOBAL, ...ids.toReversed()]);

  const hideSpaceSql = 'INSERT INTO hidden_spaces (deviceId, spaceId) VALUES (?, ?)';
  server.core.db.run(hideSpaceSql, boris.deviceId, GLOBAL);
  await boris.call('PATCH', '/spaces/reorder', { spaceIds: ids });
  expect(await loadSpaceIds(boris)).toEqual(ids);
});

test("a new space name is sent to all members, a user's own settings only to that user, and neither to devices that hide the space", async () => {
  const spaceId = await createSpace(anna);
  await join(boris, spaceId);
  const hidingDevice = await signIn(server, boris);
  const hideSpaceSql = 'INSERT INTO hidden_spaces (deviceId, spaceId) VALUES (?, ?)';
  server.core.db.run(hideSpaceSql, hidingDevice.deviceId, spaceId);
  await Promise.all([anna.connect(), boris.connect({ background: true }), hidingDevice.connect()]);

  await anna.call('PATCH', `/spaces/${spaceId}/prefs`, { muted: true });
  expect(await anna.nextEvent('space.changed')).toEqual({ spaceId });
  await anna.call('PATCH', `/spaces/${spaceId}`, { nameCiphertext: 'x' });
  expect(await boris.nextEvent('space.changed')).toEqual({ spaceId });
  await boris.call('PATCH', `/spaces/${GLOBAL}/prefs`, { muted: true });
  expect(await hidingDevice.nextEvent('space.changed')).toEqual({ spaceId: GLOBAL });
  expect(boris.received.filter(({ event }) => event === 'space.changed')).toHaveLength(1);
});

test('an announcement reaches every member’s notices of the space, and deleting a space deletes its chats', async () => {
  const spaceId = await createSpace(anna);
  await join(boris, spaceId);
  expect((await boris.call('POST', `/spaces/${spaceId}/announce`, { text: 'x' })).status).toBe(403);
  await anna.call('PATCH', '/users/me', { avatar: asDataUri(createSolidWebp(9)) });
  await anna.call('PATCH', '/users/me/privacy', { profilePhoto: 'CONTACTS' });
  await boris.connect();
  await anna.call('POST', `/spaces/${spaceId}/announce`, { text: 'Встреча в пять' });
  const { message } = await boris.nextEvent('message.new');
  expect(message.systemNoticePayload).toMatchObject({ actorUserId: anna.id, authorAvatarUrl: null });
  const { systemStreams } = (await boris.call('GET', '/conversations?includeSystem=true')).body;
  const stream = systemStreams.find((chat: { spaceId: string }) => chat.spaceId === spaceId);
  expect(stream).toMatchObject({ type: 'system', unreadCount: 1 });
  expect((await boris.call('GET', '/me/unread-counts')).body).toMatchObject({ unreadMessagesTotal: 0 });
  await anna.call('DELETE', `/spaces/${spaceId}`);
  expect((await boris.call('GET', `/conversations/${stream.id}`)).status).toBe(404);
  expect(await loadSpaceIds(boris)).toEqual([GLOBAL]);
});

test('a space hidden on a device appears nowhere there until the code word reveals it', async () => {
  const spaceId = await createSpace(anna);
  await join(boris, spaceId);
  const chat = { memberIds: [boris.id], spaceId };
  const chatId = (await anna.call('POST', '/conversations/group', chat)).body.conversation.id;
  const bot = await server.createAccount({ bot: {} });
  server.core.db.run('UPDATE space_members SET spaceId = ? WHERE userId = ?', spaceId, bot.userId);
  const requestHiding = (ids: string[]) =>
    boris.call('POST', '/spaces/visibility/request-code', {
      devices: [{ deviceId: boris.deviceId, hiddenSpaceIds: ids }],
    });
  expect((await requestHiding([])).body.errorCode).toBe('SPACE_VISIBILITY_NO_CHANGES');
  expect((await requestHiding([GLOBAL, spaceId])).body.errorCode).toBe('SPACE_VISIBILITY_NONE_LEFT');
  const { requestId } = (await requestHiding([spaceId])).body;
  expect((await requestHiding([spaceId])).body).toMatchObject({ errorCode: 'EMAIL_CODE_COOLDOWN' });
  const confirm = (code: string) =>
    boris.call('POST', '/spaces/visibility/confirm', { requestId, code, codeWord: 'секрет' });
  expect((await confirm('nope')).body).toMatchObject({ errorCode: 'CODE_INVALID', attemptsLeft: 4 });
  await boris.connect();
  expect((await confirm(await server.getMailedCode(boris.email))).status).toBe(204);
  expect(await boris.nextEvent('spaces.visibility_changed')).toEqual({ deviceIds: [boris.deviceId] });

  /** Returns whether the space, its group (in the chat list and the inbox), its members and its bot are listed. */
  const isListed = async () => {
    const list = (await boris.call('GET', '/conversations')).body.conversations.length > 0;
    const delta = (await boris.call('GET', '/inbox/delta?since=0&include=last')).body.conversations;
    const people = (await boris.call('GET', `/spaces/${GLOBAL}/members`)).body;
    const bots = (await boris.call('GET', '/users/suggested-bots')).body.users;
    return [
      (await loadSpaceIds(boris)).includes(spaceId),
      list,
      delta.some((entry: { conversationId: string }) => entry.conversationId === chatId),
      people.length > 1,
      bots.length > 0,
    ];
  };
  expect(await isListed()).toEqual([false, false, false, false, false]);
  const getStatus = async (path: string) => (await boris.call('GET', path)).status;
  expect(await getStatus(`/spaces/${spaceId}`)).toBe(404);
  expect(await getStatus(`/conversations/${chatId}/messages`)).toBe(404);
  const unlock = (codeWord: string) => boris.call('POST', '/spaces/visibility/unlock', { codeWord });
  expect((await unlock('не то')).status).toBe(403);
  expect((await unlock('секрет')).status).toBe(204);
  expect(await getStatus(`/spaces/${spaceId}`)).toBe(200);
  expect(await isListed()).toEqual([true, true, true, true, true]);
  expect((await boris.call('GET', '/spaces/visibility')).body).toMatchObject({
    revealed: true,
    hasCodeWord: true,
    devices: [{ deviceId: boris.deviceId, hiddenSpaceIds: [spaceId] }],
  });
  expect((await boris.call('POST', '/spaces/visibility/lock')).body).toEqual({ locked: true });
  expect(await isListed()).toEqual([false, false, false, false, false]);

  // The device receives none of its events either.
  boris.received.length = 0;
  await anna.call('POST', `/conversations/${chatId}/messages`, {
    clientMessageId: '1',
    ciphertext: 'x',
    cryptoFormat: 'STUB_V1',
  });
  await boris.nextEvent('inbox.changed');
  expect(boris.received.map(({ event }) => event)).not.toContain('message.new');

  // After the space is deleted, the call log still does not reveal its members, whatever else is hidden then.
  const pair = { userId: boris.id, spaceId };
  const conversationId = (await anna.call('POST', '/conversations/direct', pair)).body.conversation.id;
  const socket = await anna.connect();
  await socket.emitWithAck('call.invite', { callId: randomUUID(), conversationId, media: 'AUDIO' });
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(boris.received.map(({ event }) => event)).not.toContain('call.incoming');
  const now = server.core.clock.iso();
  recordCall(server.core, {
    id: 'call',
    conversationId,
    callerId: anna.id,
    calleeId: boris.id,
    media: 'AUDIO',
    endReason: 'HANGUP',
    durationSeconds: 5,
    createdAt: now,
    connectedAt: now,
    endedAt: now,
  });
  await anna.call('DELETE', `/spaces/${spaceId}`);
  const other = await createSpace(boris);
  server.core.clock.advance(60_000);
  const secondRequest = (await requestHiding([other])).body;
  const code = await server.getMailedCode(boris.email);
  await boris.call('POST', '/spaces/visibility/confirm', { requestId: secondRequest.requestId, code });
  expect(await loadSpaceIds(boris)).toEqual([GLOBAL]);
  expect((await boris.call('GET', '/calls')).body.calls).toEqual([]);
});
