import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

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
async function ask(user: ApiUser, line: string, body?: object) {
  const [method, path] = line.split(' ');
  const answer = await user.call(method!, path!, body);
  expect(answer.status, `${line}: ${answer.body?.message}`).toBeLessThan(300);
  return answer.body;
}
const signInAll = (count: number) => Promise.all(Array.from({ length: count }, () => signIn(server)));
const say = async (user: ApiUser, chatId: string, text: string, more?: object) =>
  (await ask(user, `POST /conversations/${chatId}/messages`, draft(text, more))).message;
const ownFeed = async (user: ApiUser): Promise<string> =>
  (await ask(user, 'POST /feed/my', {})).conversationId;
const post = async (user: ApiUser, text: string, more?: object) => say(user, await ownFeed(user), text, more);
const textsFor = async (user: ApiUser, query = '') =>
  (await ask(user, `GET /feed${query}`)).messages.map(({ ciphertext }: { ciphertext: string }) => ciphertext);
async function openSpace(owner: ApiUser, members: ApiUser[]): Promise<string> {
  const { id } = await ask(owner, 'POST /spaces', {});
  const { token } = await ask(owner, `GET /spaces/${id}/invite-link`);
  for (const member of members) await ask(member, `POST /space-invite-links/${token}/accept`);
  return id;
}

test('a post reaches the author’s contacts and the spaces that he names, and nobody else', async () => {
  const [anna, friend, colleague, stranger] = (await signInAll(4)) as [ApiUser, ApiUser, ApiUser, ApiUser];
  await ask(anna, `POST /contacts/${friend.id}`);
  await ask(stranger, `POST /contacts/${anna.id}`); // that he has her is not enough
  const spaceId = await openSpace(anna, [colleague]);
  const foreignSpaceId = await openSpace(stranger, []);
  for (const user of [anna, friend, colleague, stranger]) await user.connect();

  const sent = [
    await post(anna, 'контактам'),
    await post(anna, 'пространству', { feedToContacts: false, feedSpaceIds: [spaceId] }),
    await post(anna, 'всем', { feedSpaceIds: [spaceId] }),
    await post(anna, 'себе', { feedToContacts: false }),
  ];
  const seen: [ApiUser, string[]][] = [
    [anna, ['себе', 'всем', 'пространству', 'контактам']],
    [friend, ['всем', 'контактам']],
    [colleague, ['всем', 'пространству']],
    [stranger, []],
  ];
  for (const [user, texts] of seen) {
    expect(await textsFor(user)).toEqual(texts);
    for (const text of texts.toReversed()) {
      const { message } = await user.event('message.new');
      expect(message).toMatchObject({ ciphertext: text, prevSequence: null });
    }
    expect(user.received.filter(({ event }) => event === 'message.new')).toEqual([]);
  }
  expect(await textsFor(anna, `?spaceId=${spaceId}`)).toEqual(['всем', 'пространству']);
  expect(sent[1]).toMatchObject({ feedToContacts: false, feedSpaceIds: [spaceId] });

  const chat = `/conversations/${await ownFeed(anna)}`;
  const global = '00000000-0000-4000-8000-000000000001';
  for (const [user, feedSpaceIds, status] of [
    [anna, [foreignSpaceId], 403],
    [anna, [global], 400],
    [friend, [], 404],
  ] as const) {
    const answer = await user.call('POST', `${chat}/messages`, draft('x', { feedSpaceIds }));
    expect(answer.status).toBe(status);
  }
});
