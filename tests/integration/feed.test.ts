import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { TestClient } from '../helpers/client.ts';
import { startTwoPeople, type TwoPeople } from '../helpers/two-people.ts';

let people: TwoPeople;

/** Calls the API as Anna. */
async function requestAsAnna(method: string, path: string) {
  const username = await people.anna.client.run(({ session }) => session().user!.username);
  await people.server.control('POST', '/act', { as: username, method, path });
}

const openFeed = (client: TestClient) =>
  client.run(async ({ feed, waitUntil, list }) => {
    await waitUntil(() => list().isComplete);
    await feed().loadFromDevice();
    await feed().load(null);
  });

beforeAll(async () => {
  people = await startTwoPeople();
  await requestAsAnna('POST', `/contacts/${people.boris.id}`);
  await Promise.all([openFeed(people.anna.client), openFeed(people.boris.client)]);
});
afterEach(() => people.server.control('PATCH', '/switches', { failNext: null }));
afterAll(() => people?.close());

const publish = (client: TestClient, text: string) =>
  client.run(({ publish }, text) => publish.publishToGlobalFeed(text), text);

const waitForTexts = (client: TestClient, texts: string[]) =>
  client.run(
    ({ feed, waitUntil }, expected) =>
      waitUntil(() => {
        const { lists, pendingPosts } = feed();
        const shown = lists.__all__?.items.filter(({ kind }) => kind === 'contacts').map(({ text }) => text);
        return pendingPosts.length === 0 && JSON.stringify(shown) === JSON.stringify(expected);
      }),
    texts,
  );

test('a post, its reactions, edits and deletion reach the other user without a reload', async () => {
  const { anna, boris } = people;
  await publish(anna.client, 'Первый пост');
  await Promise.all([anna, boris].map(({ client }) => waitForTexts(client, ['Первый пост'])));
  for (const { client } of [anna, boris]) {
    const author = await client.run(({ feed }, id) => feed().users[id]?.id, anna.id);
    expect(author).toBe(anna.id);
  }
  await publish(anna.client, 'Второй');
  await waitForTexts(boris.client, ['Второй', 'Первый пост']);

  await boris.client.run(async ({ feed }) => {
    const { items } = feed().lists.__all__!;
    await feed().toggleReaction(items.find(({ text }) => text === 'Второй')!, '👍');
  });
  const postWithReaction = await anna.client.run(({ feed, waitUntil }) =>
    waitUntil(() => feed().lists.__all__!.items.find(({ reactions }) => reactions.length > 0)),
  );
  expect(postWithReaction).toMatchObject({ text: 'Второй', reactions: [{ userId: boris.id, emoji: '👍' }] });

  const { conversationId, messageId } = postWithReaction;
  await anna.client.run(
    async ({ messages }, post) => {
      const context = {
        ...post,
        conversationType: 'group',
        groupStateVersion: null,
        peerUserId: null,
      } as const;
      await messages().editMessage(context, post.messageId, 'Второй, исправленный', []);
    },
    { conversationId, messageId },
  );
  await waitForTexts(boris.client, ['Второй, исправленный', 'Первый пост']);
  await requestAsAnna('DELETE', `/conversations/${conversationId}/messages/${messageId}`);
  await Promise.all([anna, boris].map(({ client }) => waitForTexts(client, ['Первый пост'])));
});

test('a post written while the server is unavailable waits above the feed, even after a restart, and is sent once', async () => {
  const { anna, boris, server } = people;
  const path = await anna.client.run(async ({ publish }) => {
    const { conversationId } = await publish.openMyFeed();
    return `/conversations/${conversationId}/messages`;
  });
  await server.control('PATCH', '/switches', {
    failNext: { count: 1000, status: 503, method: 'POST', path },
  });
  await publish(anna.client, 'Из туннеля');
  const waitForPendingPost = ({ client }: { client: TestClient }) =>
    client.run(({ feed, waitUntil }) => waitUntil(() => feed().pendingPosts[0]));
  expect(await waitForPendingPost(anna)).toMatchObject({ audience: { toContacts: true, spaceIds: [] } });

  await anna.client.kill();
  anna.client = await TestClient.start(server.url, anna.client.folder);
  await anna.client.signIn(anna.email, anna.password);
  await openFeed(anna.client);
  expect((await waitForPendingPost(anna)).row).toMatchObject({
    renderText: 'Из туннеля',
    sendStatus: 'pending',
  });
  await server.control('PATCH', '/switches', { failNext: null });
  await anna.client.run(({ messages }) => messages().flushPendingOutgoing());
  await Promise.all([anna, boris].map(({ client }) => waitForTexts(client, ['Из туннеля', 'Первый пост'])));
});
