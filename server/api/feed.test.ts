import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { sourceKindOf } from '@/model/feed';
import { parseFeedPage, parseFeedPreferences, parseMutedSources } from '@/model/parsers/feed';
import type { FeedPage } from '@/model/types/feed';
import type { MessageEnvelope } from '@/model/types/messages';
import { type ApiUser, callApi, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { findAccount } from '../core/accounts.ts';
import { messageStub } from '../demo/stub-text.ts';
import { startParentalControl } from './parental-store.ts';

type UsersByCount = {
  2: [ApiUser, ApiUser];
  3: [ApiUser, ApiUser, ApiUser];
  4: [ApiUser, ApiUser, ApiUser, ApiUser];
};

let server: TestServer;
beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.close());

const draft = (text: string, more: object = {}) => ({
  clientMessageId: randomUUID(),
  ciphertext: text,
  cryptoFormat: 'STUB_V1',
  ...more,
});
const signInAll = <Count extends 2 | 3 | 4>(count: Count) =>
  Promise.all(Array.from({ length: count }, () => signIn(server))) as Promise<UsersByCount[Count]>;
const say = async (user: ApiUser, chatId: string, text: string, more?: object) =>
  (await callApi(user, `POST /conversations/${chatId}/messages`, draft(text, more))).message;
const openFeed = async (user: ApiUser): Promise<string> =>
  (await callApi(user, 'POST /feed/my', {})).conversationId;
const post = async (user: ApiUser, text: string, more?: object) =>
  say(user, await openFeed(user), text, more);
const loadTexts = async (user: ApiUser, query = '') =>
  (await callApi(user, `GET /feed${query}`)).messages
    .filter(({ contentKind }: MessageEnvelope) => contentKind === 'STANDARD')
    .map(({ ciphertext }: MessageEnvelope) => ciphertext);
async function openSpace(owner: ApiUser, members: ApiUser[]): Promise<string> {
  const { id } = await callApi(owner, 'POST /spaces', {});
  const { token } = await callApi(owner, `GET /spaces/${id}/invite-link`);
  for (const member of members) await callApi(member, `POST /space-invite-links/${token}/accept`);
  return id;
}

test('a post reaches the author’s contacts and the spaces they chose, and no one else', async () => {
  const [anna, friend, colleague, stranger] = await signInAll(4);
  await callApi(anna, `POST /contacts/${friend.id}`);
  await callApi(stranger, `POST /contacts/${anna.id}`); // having the author as a contact is not enough
  const spaceId = await openSpace(anna, [colleague]);
  const otherSpaceId = await openSpace(stranger, []);
  for (const user of [anna, friend, colleague, stranger]) await user.connect();

  const posts = [
    await post(anna, 'контактам'),
    await post(anna, 'пространству', { feedToContacts: false, feedSpaceIds: [spaceId] }),
    await post(anna, 'всем', { feedSpaceIds: [spaceId] }),
    await post(anna, 'себе', { feedToContacts: false }),
  ];
  const expectedTexts: [ApiUser, string[]][] = [
    [anna, ['себе', 'всем', 'пространству', 'контактам']],
    [friend, ['всем', 'контактам']],
    [colleague, ['всем', 'пространству']],
    [stranger, []],
  ];
  for (const [user, texts] of expectedTexts) {
    expect(await loadTexts(user)).toEqual(texts);
    for (const text of texts.toReversed()) {
      const { message } = await user.nextEvent('message.new');
      expect(message).toMatchObject({ ciphertext: text, prevSequence: null });
    }
    expect(user.received.filter(({ event }) => event === 'message.new')).toEqual([]);
  }
  expect(await loadTexts(anna, `?spaceId=${spaceId}`)).toEqual(['всем', 'пространству']);
  expect(posts[1]).toMatchObject({ feedToContacts: false, feedSpaceIds: [spaceId] });

  const chat = `/conversations/${await openFeed(anna)}`;
  await callApi(anna, `DELETE ${chat}/messages/${posts[2].id}`);
  for (const user of [anna, friend, colleague]) {
    expect(await user.nextEvent('message.deleted')).toMatchObject({ messageId: posts[2].id });
    expect(await loadTexts(user)).not.toContain('всем');
  }
  expect(stranger.received.filter(({ event }) => event.startsWith('message.'))).toEqual([]);

  const globalSpaceId = '00000000-0000-4000-8000-000000000001';
  for (const [user, feedSpaceIds, status] of [
    [anna, [otherSpaceId], 403],
    [anna, [globalSpaceId], 400],
    [friend, [], 404],
  ] as const) {
    const response = await user.call('POST', `${chat}/messages`, draft('x', { feedSpaceIds }));
    expect(response.status).toBe(status);
  }
});

test('two users do not see each other’s posts if one has blocked the other', async () => {
  const [anna, boris] = await signInAll(2);
  await callApi(anna, `POST /contacts/${boris.id}`);
  await callApi(boris, `POST /contacts/${anna.id}`);
  await post(anna, 'от Анны');
  await post(boris, 'от Бориса');
  expect([await loadTexts(anna), await loadTexts(boris)]).toEqual([
    ['от Бориса', 'от Анны'],
    ['от Бориса', 'от Анны'],
  ]);
  await callApi(anna, `POST /blocks/${boris.id}`);
  expect([await loadTexts(anna), await loadTexts(boris)]).toEqual([['от Анны'], ['от Бориса']]);
});

test('access to one post does not extend to anything else in that feed', async () => {
  const [anna, friend, colleague] = await signInAll(3);
  await callApi(anna, `POST /contacts/${friend.id}`);
  const spaceId = await openSpace(anna, [colleague]);
  const feedId = await openFeed(anna);
  const chat = `/conversations/${feedId}`;
  const postFile = async (audience: object) => {
    const { attachmentId } = await callApi(anna, `POST ${chat}/attachments`, { size: 0 });
    await callApi(anna, `POST /attachments/${attachmentId}/complete`);
    const text = messageStub(feedId, ` ATT1 {"c":"","a":[{"attachmentId":"${attachmentId}"}]}`);
    return { ...(await post(anna, text, audience)), attachmentId };
  };
  const visiblePost = await postFile({});
  const hiddenPost = await postFile({ feedToContacts: false, feedSpaceIds: [spaceId] });
  const requests = (targetPost: typeof visiblePost): [string, object?][] => [
    [`GET ${chat}/messages/${targetPost.id}`],
    [`PUT ${chat}/messages/${targetPost.id}/reactions`, { emoji: '👍' }],
    [`PUT ${chat}/messages/${targetPost.id}/reactions`, { emoji: '✅', attachmentId: 'poll:0' }],
    [`POST ${chat}/messages/${targetPost.id}/discussion`, {}],
    ['POST /reports', { reason: 'SPAM', conversationId: feedId, messageId: targetPost.id }],
    [`GET /attachments/${targetPost.attachmentId}/download-url`],
  ];
  const getStatus = async (user: ApiUser, [line, body]: [string, object?]) => {
    const [method, path] = line.split(' ');
    return (await user.call(method!, path!, body)).status;
  };
  const getStatuses = async (user: ApiUser, rows: [string, object?][]) => {
    const statuses = [];
    for (const row of rows) statuses.push(await getStatus(user, row));
    return statuses;
  };

  await friend.connect();
  await anna.connect();
  expect(await getStatuses(friend, requests(hiddenPost))).toEqual([404, 404, 404, 404, 404, 404]);
  expect(await getStatuses(friend, requests(visiblePost))).toEqual([200, 200, 200, 200, 204, 200]);
  const rejectedRequests: [line: string, status: number, body?: object][] = [
    [`GET ${chat}/messages`, 404],
    [`GET ${chat}/messages?aroundMessageId=${visiblePost.id}`, 404],
    [`GET ${chat}/messages/changes`, 403],
    [`GET ${chat}`, 404],
    [`POST ${chat}/messages`, 404, draft('x')],
    [`PATCH ${chat}/messages/${visiblePost.id}`, 403, { ciphertext: 'x' }],
    [`DELETE ${chat}/messages/${visiblePost.id}`, 403],
  ];
  for (const [line, status, body] of rejectedRequests) {
    expect([line, await getStatus(friend, [line, body])]).toEqual([line, status]);
  }

  const thread = (await callApi(friend, `POST ${chat}/messages/${visiblePost.id}/discussion`)).conversationId;
  await say(friend, thread, 'ответ');
  await callApi(anna, `PATCH ${chat}/messages/${visiblePost.id}`, { ciphertext: 'y' });
  const messageRef = { conversationId: feedId, messageId: visiblePost.id };
  for (const user of [anna, friend]) {
    expect(await user.nextEvent('message.reaction_changed')).toMatchObject({
      ...messageRef,
      userId: friend.id,
    });
    await user.nextEvent('message.discussion_changed'); // the comments were opened
    expect(await user.nextEvent('message.discussion_changed')).toMatchObject({
      ...messageRef,
      commentCount: 1,
    });
    expect(await user.nextEvent('message.edited')).toMatchObject({ ...messageRef, ciphertext: 'y' });
  }
  // The edited text no longer contains the file.
  expect(await getStatus(friend, [`GET /attachments/${visiblePost.attachmentId}/download-url`])).toBe(404);
  expect((await callApi(friend, 'GET /feed')).messages).toMatchObject([
    { id: visiblePost.id, discussionCommentCount: 1, reactions: [{ emoji: '👍' }, { emoji: '✅' }] },
  ]);

  // No longer a contact: comments the friend took part in are inaccessible too.
  await callApi(anna, `DELETE /contacts/${friend.id}`);
  friend.received.length = 0;
  await say(anna, thread, 'ещё');
  await callApi(anna, `DELETE ${chat}/messages/${visiblePost.id}`);
  await anna.nextEvent('message.deleted');
  expect(await getStatus(friend, [`GET /conversations/${thread}/messages`])).toBe(404);
  expect(await getStatuses(friend, requests(visiblePost))).toEqual([404, 404, 404, 404, 404, 404]);
  expect(friend.received.map(({ event }) => event)).toEqual([]);
});

test('the feed merges all sources page by page, without muted, blocked or hidden ones', async () => {
  const [anna, boris] = await signInAll(2);
  await callApi(boris, `POST /contacts/${anna.id}`);
  const bot = await server.people.create({ username: 'feed_bot', bot: {} });
  const spaceId = await openSpace(boris, [anna]);
  const createGroup = async (more: object): Promise<string> =>
    (await callApi(boris, 'POST /conversations/group', { memberIds: [anna.id], ...more })).conversation.id;
  const [channel, group] = [await createGroup({ isChannel: true, spaceId }), await createGroup({})];
  const posts = [await post(boris, 'пост'), await say(boris, channel, 'в канале')];
  await say(boris, group, 'не для ленты');
  posts.push(await say(boris, group, 'из группы', { toFeed: true }));
  await callApi(boris, `POST /spaces/${spaceId}/announce`, { text: 'объявление' });
  await say(
    anna,
    (await callApi(anna, 'POST /conversations/direct', { userId: boris.id })).conversation.id,
    'x',
  );
  const { message } = await server.control<{ message: { conversationId: string; id: string } }>(
    'POST',
    '/say',
    {
      as: 'feed_bot',
      to: anna.username,
      text: 'от бота',
    },
  );
  await say(anna, message.conversationId, 'боту');

  const pages = [];
  for (let cursor: string | null = ''; cursor !== null; cursor = pages.at(-1)!.nextCursor) {
    const response = await callApi(anna, `GET /feed?limit=2&beforeSequence=${cursor}`);
    const page = parseFeedPage(response)!;
    expect(page).toEqual(response);
    pages.push(page);
  }
  const messages = pages.flatMap((page) => page.messages);
  const kinds = pages.flatMap(({ messages, conversations }) =>
    messages.map((entry) => sourceKindOf(conversations.find(({ id }) => id === entry.conversationId)!)),
  );
  expect(kinds).toEqual(['bot', 'system', 'group', 'channel', 'contacts']);
  expect(messages.map(({ id }) => id)).toEqual([
    message.id,
    messages[1]!.id,
    ...posts.reverse().map(({ id }) => id),
  ]);
  const people = pages.flatMap(({ users }) => users.map(({ id }) => id));
  expect(people).toEqual(expect.arrayContaining([bot.userId, boris.id]));

  const loadKinds = async () => {
    const page: FeedPage = await callApi(anna, 'GET /feed');
    return page.conversations.map(sourceKindOf);
  };
  const mutedConversationIds = [message.conversationId];
  await callApi(anna, 'PUT /feed/preferences', { mutedConversationIds });
  await callApi(anna, 'PUT /feed/preferences', { hiddenKinds: ['system'] });
  expect(parseFeedPreferences(await callApi(anna, 'GET /feed/preferences'))).toEqual({
    hiddenKinds: ['system'],
    mutedConversationIds,
  });
  expect(parseMutedSources(await callApi(anna, 'GET /feed/muted'))).toMatchObject({
    conversations: [{ id: message.conversationId, botUserId: bot.userId }],
    users: [{ id: bot.userId }],
  });
  expect(await loadKinds()).toEqual(['system', 'group', 'channel', 'contacts']);

  const hideSpaceQuery = 'INSERT INTO hidden_spaces (deviceId, spaceId) VALUES (?, ?)';
  await callApi(anna, 'PUT /feed/preferences', { mutedConversationIds: [channel] });
  server.core.db.run(hideSpaceQuery, anna.deviceId, spaceId);
  expect(await loadKinds()).toEqual(['bot', 'group', 'contacts']);
  // A device that hides the space does not see its muted channel, and leaves it muted.
  expect((await callApi(anna, 'GET /feed/preferences')).mutedConversationIds).toEqual([]);
  await callApi(anna, 'PUT /feed/preferences', { mutedConversationIds: [] });
  await anna.connect();
  await post(boris, 'в скрытое', { feedToContacts: false, feedSpaceIds: [spaceId] });
  const { id } = await post(boris, 'контактам', { feedSpaceIds: [spaceId] });
  expect((await anna.nextEvent('message.new')).message.id).toBe(id);
  server.core.db.run('DELETE FROM hidden_spaces');
  expect((await callApi(anna, 'GET /feed/preferences')).mutedConversationIds).toEqual([channel]);

  await callApi(anna, `POST /blocks/${boris.id}`);
  expect(await loadKinds()).toEqual(['bot', 'system']);
});

test('a child exchanges posts only with people its guardians allow it to message', async () => {
  const [mother, fan, idol] = await signInAll(3);
  const child = await signIn(server, await server.createAccount({ birthday: '2016-03-11' }));
  const contacts: [ApiUser, ApiUser][] = [
    [mother, child],
    [child, mother],
    [fan, child],
    [child, idol],
  ];
  for (const [owner, { id }] of contacts) await callApi(owner, `POST /contacts/${id}`);
  startParentalControl(
    server.core,
    findAccount(server.core, child.id)!,
    findAccount(server.core, mother.id)!,
  );
  await post(mother, 'от мамы');
  await post(fan, 'от чужого');
  await post(child, 'от ребёнка');
  expect(await loadTexts(child)).toEqual(['от ребёнка', 'от мамы']);
  expect(await loadTexts(mother)).toEqual(['от ребёнка', 'от мамы']);
  expect(await loadTexts(idol)).toEqual([]);
});
