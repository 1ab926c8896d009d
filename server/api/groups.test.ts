import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { asDataUri, createSolidWebp } from '../../tests/helpers/solid-image';

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
let eva: ApiUser;
beforeEach(async () => {
  server = await startServer();
  [anna, boris, eva] = [await signIn(server), await signIn(server), await signIn(server)];
});
afterEach(() => server.close());

async function createGroup(more: object = {}) {
  const { status, body } = await anna.call('POST', '/conversations/group', {
    memberIds: [boris.id],
    ...more,
  });
  expect(status, JSON.stringify(body)).toBe(200);
  return body.conversation.id as string;
}
const post = (user: ApiUser, chatId: string, text: string, more: object = {}) =>
  user.call('POST', `/conversations/${chatId}/messages`, {
    clientMessageId: randomUUID(),
    ciphertext: text,
    cryptoFormat: 'STUB_V1',
    ...more,
  });
const loadChat = async (user: ApiUser, chatId: string) =>
  (await user.call('GET', `/conversations/${chatId}`)).body.conversation;
const loadTexts = async (user: ApiUser, chatId: string) => {
  const { messages } = (await user.call('GET', `/conversations/${chatId}/messages`)).body;
  return messages.flatMap((message: { ciphertext?: string }) => message.ciphertext ?? []);
};
const getStatuses = async (user: ApiUser, calls: [string, string, object?][]) => {
  const statuses = [];
  for (const [method, path, body] of calls) statuses.push((await user.call(method, path, body)).status);
  return statuses;
};
const loadEntriesSince = async (user: ApiUser, since: string) =>
  (await user.call('GET', `/inbox/delta?since=${since}&include=last`)).body.conversations;
const loadRevision = async (user: ApiUser) => (await user.call('GET', '/inbox/delta')).body.revision;

test('only administrators add and remove members, and a removed member is notified and loses access', async () => {
  const chatId = await createGroup();
  await post(boris, chatId, 'до Евы');
  const path = `/conversations/${chatId}/members`;
  expect(
    await getStatuses(boris, [
      ['POST', path, { userId: eva.id }],
      ['DELETE', `${path}/${anna.id}`],
    ]),
  ).toEqual([403, 403]);
  expect(
    await getStatuses(anna, [
      ['POST', path, { userId: eva.id }],
      ['POST', path, { userId: eva.id }],
    ]),
  ).toEqual([200, 409]);
  // History of a closed group is hidden from new members: Eva first sees the notice that she joined.
  const { messages } = (await eva.call('GET', `/conversations/${chatId}/messages`)).body;
  expect(messages).toMatchObject([{ contentKind: 'SYSTEM_NOTICE', prevSequence: null }]);
  expect((await loadChat(eva, chatId)).members).toHaveLength(3);

  const revision = await loadRevision(eva);
  const { groupStateVersion } = await loadChat(anna, chatId);
  await anna.call('DELETE', `${path}/${eva.id}`);
  expect(await loadEntriesSince(eva, revision)).toMatchObject([{ conversationId: chatId, removed: true }]);
  expect((await post(eva, chatId, 'ещё тут')).status).toBe(404);
  expect((await loadChat(anna, chatId)).groupStateVersion).toBeGreaterThan(groupStateVersion);

  // The owner must hand over to an administrator before leaving.
  const leave = () => anna.call('DELETE', `${path}/${anna.id}`);
  expect((await leave()).status).toBe(400);
  await anna.call('PATCH', `${path}/${boris.id}/role`, { role: 'ADMIN' });
  expect((await leave()).status).toBe(204);
  expect(await loadChat(boris, chatId)).toMatchObject({ myRole: 'OWNER', memberCount: 1 });
});

test('messages of a closed group stay hidden from new members after it is opened, unless the history is made visible', async () => {
  const loadTextsAfterJoining = async (settings: object) => {
    const chatId = await createGroup();
    await post(boris, chatId, 'между нами');
    await anna.call('PATCH', `/conversations/${chatId}/metadata`, { isOpen: true, ...settings });
    await eva.call('POST', `/conversations/${chatId}/join`);
    return loadTexts(eva, chatId);
  };
  expect(await loadTextsAfterJoining({})).toEqual([]);
  expect(await loadTextsAfterJoining({ historyVisibleToNewMembers: true })).toEqual(['между нами']);
});

test('a user who is added again can read the history if it has become visible to new members', async () => {
  const chatId = await createGroup();
  const members = `/conversations/${chatId}/members`;
  await post(anna, chatId, 'до Евы');
  await anna.call('POST', members, { userId: eva.id });
  expect(await loadTexts(eva, chatId)).toEqual([]);
  await anna.call('DELETE', `${members}/${eva.id}`);
  await anna.call('PATCH', `/conversations/${chatId}/metadata`, { historyVisibleToNewMembers: true });
  await anna.call('POST', members, { userId: eva.id });
  expect(await loadTexts(eva, chatId)).toEqual(['до Евы']);
});

test('members are not notified of changes to messages from before they joined', async () => {
  const chatId = await createGroup();
  const path = `/conversations/${chatId}/messages`;
  const old = (await post(anna, chatId, 'до Евы')).body.message;
  await anna.call('POST', `/conversations/${chatId}/members`, { userId: eva.id });
  const recent = (await post(anna, chatId, 'при Еве')).body.message;
  await eva.connect();
  for (const { id } of [old, recent]) {
    await anna.call('POST', `/conversations/${chatId}/pin`, { messageId: id });
    await boris.call('PUT', `${path}/${id}/reactions`, { emoji: '👍' });
    await anna.call('PATCH', `${path}/${id}`, { ciphertext: 'тайна' });
  }
  expect((await loadChat(eva, chatId)).pinnedMessages).toMatchObject([{ messageId: recent.id }]);
  expect((await loadChat(boris, chatId)).pinnedMessages).toHaveLength(2);
  for (const { id } of [old, recent]) await anna.call('DELETE', `${path}/${id}`);
  await eva.nextEvent('message.deleted');
  const received = JSON.stringify(eva.received);
  expect(received).toContain(recent.id);
  expect(received).not.toContain(old.id);
});

test('a bot that joins a group gets the administrator rights it requested', async () => {
  const chatId = await createGroup();
  const bot = await server.people.create({ bot: { group: ['pin_messages'] } });
  const { body } = await anna.call('POST', `/conversations/${chatId}/members`, { userId: bot.userId });
  expect(body.member).toMatchObject({
    user: { isBot: true },
    botRequestedAdminRights: { group: ['pin_messages'], channel: [] },
    botAdminRights: ['pin_messages'],
  });
});

test('every change of a group increments its metadata version, but only a new name or image posts a notice', async () => {
  const chatId = await createGroup();
  const patch = (body: object) => anna.call('PATCH', `/conversations/${chatId}/metadata`, body);
  const title = (text: string) => ({ titleCiphertext: text, metadataCryptoFormat: 'STUB_V1' });
  const { revision } = (await boris.call('GET', '/inbox/delta')).body;
  await patch({ ...title('a'), isOpen: false });
  const { conversations } = (await boris.call('GET', `/inbox/delta?since=${revision}`)).body;
  expect(conversations).toMatchObject([{ conversationId: chatId, metadataVersion: 1, myRole: 'MEMBER' }]);
  await patch({ ...title('b'), topicsEnabled: true });
  expect((await patch({ ...title('c'), reencryptOnly: true })).body.conversation).toMatchObject({
    titleCiphertext: 'c',
    metadataVersion: 3,
    topicsEnabled: true,
  });
  const loadNotices = async () =>
    (await boris.call('GET', `/conversations/${chatId}/messages`)).body.messages;
  expect(await loadNotices()).toEqual([]);
  await patch(title('d'));
  await patch({ ...title('d'), descriptionCiphertext: 'x' });
  await patch({ ...title('e'), avatarRef: asDataUri(createSolidWebp(9)) });
  const type = 'GROUP_METADATA_UPDATED';
  expect(
    (await loadNotices()).map((notice: { systemNoticePayload: object }) => notice.systemNoticePayload),
  ).toEqual([
    { type, message: 'Фото группы изменено' },
    { type, message: 'Название или описание группы изменено' },
    { type },
  ]);
  expect((await boris.call('PATCH', `/conversations/${chatId}/metadata`, title('e'))).status).toBe(403);
  expect((await boris.call('DELETE', `/conversations/${chatId}`)).status).toBe(403);
});

test('in a channel one user posts, and the readers comment but do not see each other', async () => {
  const chatId = await createGroup({ isChannel: true, channelUsername: 'news_of_bridges' });
  await anna.call('PATCH', `/conversations/${chatId}/metadata`, { isOpen: true, discussionsEnabled: true });
  expect((await eva.call('POST', `/conversations/${chatId}/join`)).body).toEqual({ status: 'joined' });
  expect((await post(boris, chatId, 'и я')).status).toBe(403);
  const { message } = (await post(anna, chatId, 'новость')).body;
  expect((await loadChat(boris, chatId)).members.map((member: { userId: string }) => member.userId)).toEqual([
    anna.id,
    boris.id,
  ]);

  await anna.connect();
  const discussionPath = `/conversations/${chatId}/messages/${message.id}/discussion`;
  const threadId = (await boris.call('POST', discussionPath)).body.conversationId;
  expect((await eva.call('POST', discussionPath)).body.conversationId).toBe(threadId);
  expect(await anna.nextEvent('message.discussion_changed')).toMatchObject({ commentCount: 0 });
  expect((await post(eva, threadId, 'ура')).status).toBe(200);
  expect(await anna.nextEvent('message.discussion_changed')).toEqual({
    conversationId: chatId,
    messageId: message.id,
    discussionConversationId: threadId,
    commentCount: 1,
  });
  const loadMessage = async (user: ApiUser) =>
    (await user.call('GET', `/conversations/${chatId}/messages/${message.id}`)).body.message;
  expect(await loadMessage(boris)).toMatchObject({ discussionCommentCount: 1, discussionUnreadCount: 1 });
  expect(await loadMessage(eva)).toMatchObject({ discussionCommentCount: 1, discussionUnreadCount: 0 });
  await eva.connect();
  await boris.call('POST', `/conversations/${chatId}/read`, { messageId: message.id });
  expect(await anna.nextEvent('message.ack')).toMatchObject({ userId: boris.id });
  expect(eva.received.map(({ event }) => event)).not.toContain('message.ack');
  expect(await loadMessage(anna)).toMatchObject({ viewCount: 1 });

  const lists = await Promise.all([boris, eva].map((user) => user.call('GET', '/conversations')));
  for (const { body } of lists) expect(body.conversations).toMatchObject([{ id: chatId, isChannel: true }]);

  // Users who leave the channel lose access to its comments.
  await boris.connect();
  await boris.call('DELETE', `/conversations/${chatId}/members/${boris.id}`);
  await post(eva, threadId, 'где все?');
  await anna.nextEvent('message.discussion_changed');
  expect((await post(boris, threadId, 'и я')).status).toBe(404);
  expect(boris.received.map(({ event }) => event)).not.toContain('message.new');

  // No one would find comments below a deleted post.
  await anna.call('DELETE', `/conversations/${chatId}/messages/${message.id}`);
  expect((await post(eva, threadId, 'поздно')).status).toBe(404);
});

test('a public name belongs to only one channel or user, ignoring case', async () => {
  const chatId = await createGroup({ isChannel: true, channelUsername: 'Bridges' });
  const checkName = async (name: string, more = '') =>
    (await boris.call('GET', `/conversations/channel-username/check?username=${name}${more}`)).body;
  expect(await checkName('bridges')).toEqual({ available: false, reason: 'taken' });
  expect(await checkName('bridges', `&conversationId=${chatId}`)).toEqual({ available: true });
  expect(await checkName(anna.username.toUpperCase())).toEqual({ available: false, reason: 'taken' });
  expect(await checkName('a.b')).toEqual({ available: false, reason: 'invalid' });
  expect((await boris.call('PATCH', '/users/me', { username: 'BRIDGES' })).status).toBe(409);

  const findByName = () => eva.call('GET', '/conversations/by-channel-username/BRIDGES');
  expect((await findByName()).status).toBe(403);
  await anna.call('PATCH', `/conversations/${chatId}/metadata`, { isOpen: true });
  expect((await findByName()).body).toMatchObject({
    id: chatId,
    isMember: false,
    channelUsername: 'Bridges',
  });
  await anna.call('DELETE', `/conversations/${chatId}`);
  expect((await findByName()).status).toBe(404);
  expect(await checkName('bridges')).toEqual({ available: true });
});

test('an invite link lets users join or creates a join request, and a replaced link does not work', async () => {
  const chatId = await createGroup();
  const link = `/conversations/${chatId}/invite-link`;
  expect((await boris.call('GET', link)).status).toBe(403);
  const { token } = (await anna.call('GET', link)).body;
  expect((await anna.call('GET', link)).body.token).toBe(token);
  await anna.call('PATCH', `/conversations/${chatId}/metadata`, { joinRequestsEnabled: true });
  await anna.connect();
  const accept = (value: string) => eva.call('POST', `/group-invite-links/${value}/accept`);
  expect((await accept(token)).body).toEqual({ status: 'pending' });
  expect((await accept(token)).body).toEqual({ status: 'pending' });
  expect(await anna.nextEvent('conversation.join_request')).toEqual({
    conversationId: chatId,
    pendingCount: 1,
  });
  expect((await loadChat(anna, chatId)).pendingJoinRequestCount).toBe(1);
  const requests = `/conversations/${chatId}/join-requests`;
  expect((await boris.call('POST', `${requests}/${eva.id}/approve`)).status).toBe(403);
  expect((await anna.call('GET', requests)).body.requests).toMatchObject([{ userId: eva.id }]);
  expect((await anna.call('POST', `${requests}/approve-all`)).status).toBe(204);
  expect((await accept(token)).body).toEqual({ status: 'joined' });

  const newToken = (await anna.call('POST', `${link}/reset`)).body.token;
  const outsider = await signIn(server);
  const loadPreview = async (value: string) =>
    (await outsider.call('GET', `/group-invite-links/${value}`)).body;
  expect(await loadPreview(token)).toEqual({ conversationId: chatId, revokedAt: expect.any(String) });
  expect(await loadPreview(newToken)).toMatchObject({
    revokedAt: null,
    alreadyMember: false,
    memberCount: 3,
  });
  expect((await outsider.call('POST', `/group-invite-links/${token}/accept`)).status).toBe(404);
});

test('users can be added only as their privacy rules allow', async () => {
  await eva.call('PATCH', '/users/me/privacy', { groupInvites: 'CONTACTS' });
  const chatId = await createGroup({ memberIds: [boris.id, eva.id] });
  expect((await loadChat(anna, chatId)).memberCount).toBe(2);
  const add = () => anna.call('POST', `/conversations/${chatId}/members`, { userId: eva.id });
  expect(await add()).toMatchObject({ status: 403, body: { message: 'PRIVACY_GROUP_INVITES_RESTRICTED' } });
  await eva.call('POST', `/contacts/${anna.id}`);
  expect((await add()).status).toBe(200);
});

test('the privacy rule for spaces applies when joining a group would also mean joining its space', async () => {
  await eva.call('PATCH', '/users/me/privacy', { spaceInvites: 'NOBODY' });
  const { id: spaceId } = (await anna.call('POST', '/spaces', {})).body;
  const chatId = await createGroup({ memberIds: [], spaceId });
  const response = await anna.call('POST', `/conversations/${chatId}/members`, { userId: eva.id });
  expect(response).toMatchObject({ status: 403, body: { message: 'PRIVACY_GROUP_INVITES_RESTRICTED' } });
});

test('a closed topic accepts messages only from its creator and administrators', async () => {
  const chatId = await createGroup({ memberIds: [boris.id, eva.id] });
  await anna.call('PATCH', `/conversations/${chatId}/metadata`, { topicsEnabled: true });
  await eva.connect();
  const topics = `/conversations/${chatId}/topics`;
  const { topic } = (await boris.call('POST', topics, { titleCiphertext: 't', iconEmoji: '🚲' })).body;
  expect(await eva.nextEvent('conversation.topics_changed')).toEqual({ conversationId: chatId });
  expect((await eva.call('PATCH', `${topics}/${topic.id}`, { closed: true })).status).toBe(403);
  const closed = (await boris.call('PATCH', `${topics}/${topic.id}`, { closed: true, iconEmoji: null })).body;
  expect(closed.topic).toMatchObject({ titleCiphertext: 't', iconEmoji: null, closedAt: expect.any(String) });
  const postInTopic = (user: ApiUser) => post(user, chatId, 'x', { threadId: topic.id });
  const getPostStatus = async (user: ApiUser) => (await postInTopic(user)).status;
  expect(await postInTopic(eva)).toMatchObject({ status: 403, body: { message: 'TOPIC_CLOSED' } });
  expect([await getPostStatus(boris), await getPostStatus(anna)]).toEqual([200, 200]);
  await anna.call('DELETE', `${topics}/${topic.id}`);
  expect((await eva.call('GET', topics)).body).toEqual({ topics: [] });
  expect(await getPostStatus(eva)).toBe(200);
});

test('a group can have 200 topics and 200 pinned messages, not more', async () => {
  const id = await createGroup();
  await anna.call('PATCH', `/conversations/${id}/metadata`, { topicsEnabled: true });
  const statuses = [];
  for (let count = 0; count <= 200; count += 1) {
    const { message } = (await post(anna, id, 'x')).body;
    statuses.push(
      ...(await getStatuses(anna, [
        ['POST', `/conversations/${id}/topics`, { titleCiphertext: 'x' }],
        ['POST', `/conversations/${id}/pin`, { messageId: message.id }],
      ])),
    );
  }
  expect(statuses).toEqual([...Array(200).fill([200, 204]).flat(), 403, 403]);
  // Pinning a pinned message again adds nothing.
  const [{ messageId }] = (await loadChat(boris, id)).pinnedMessages;
  expect((await anna.call('POST', `/conversations/${id}/pin`, { messageId })).status).toBe(204);
});

test('the author or an administrator adds a message to the feed and removes it again', async () => {
  const chatId = await createGroup({ memberIds: [boris.id, eva.id] });
  const { message } = (await post(boris, chatId, 'всем полезно')).body;
  const path = `/conversations/${chatId}/messages/${message.id}`;
  await eva.connect();
  expect(await getStatuses(eva, [['PUT', `${path}/feed`]])).toEqual([403]);
  expect(
    await getStatuses(boris, [
      ['PUT', `${path}/feed`],
      ['PUT', `${path}/feed`],
    ]),
  ).toEqual([204, 204]);
  const { feedAt } = (await eva.call('GET', path)).body.message;
  expect(await eva.nextEvent('message.feed_changed')).toEqual({
    conversationId: chatId,
    messageId: message.id,
    feedAt,
  });
  expect(await getStatuses(anna, [['DELETE', `${path}/feed`]])).toEqual([204]);
  expect((await eva.nextEvent('message.feed_changed')).feedAt).toBeNull();
});
