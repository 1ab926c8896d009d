import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppAccess } from '../helpers/client-process.ts';
import { startTwoPeople, type TwoPeople } from '../helpers/two-people.ts';

let people: TwoPeople;
beforeAll(async () => {
  people = await startTwoPeople();
});
afterAll(() => people?.close());

/** Drops the next response, and that of the automatic retry. */
const dropNextResponses = (path: string) =>
  people.server.control('PATCH', '/switches', {
    failNext: { count: 2, status: 'drop', method: 'POST', path },
  });

/** Counts how often each text appears in the notices of a space. */
const countNotices = (spaceId: string, texts: string[]) =>
  people.anna.client.run(
    async ({ list, messagesApi }, args) => {
      await list().syncFromServer({ full: true });
      const notices = list().conversations.find(
        (chat) => chat.type === 'system' && chat.spaceId === args.spaceId,
      )!;
      const { messages } = await messagesApi.getMessages(notices.conversationId, {});
      return args.texts.map(
        (text) => messages.filter((message) => JSON.stringify(message).includes(text)).length,
      );
    },
    { spaceId, texts },
  );

test('repeating a request after a lost response creates one topic, one space and one notice', async () => {
  const { anna, boris } = people;
  const [groupId, spaceId] = await anna.client.run(async ({ conversationsApi, spacesApi }, memberId) => {
    const group = await conversationsApi.createGroupConversation({ title: 'Кино', memberIds: [memberId] });
    await conversationsApi.changeGroup(group.id, { topicsEnabled: true });
    return [group.id, (await spacesApi.createSpace('Театр')).id] as const;
  }, boris.id);
  const sendTwice = async (path: string, send: (app: AppAccess, id: string) => Promise<unknown>, id = '') => {
    await dropNextResponses(path);
    await expect(anna.client.run(send, id)).rejects.toThrow();
    await anna.client.run(send, id);
  };
  await sendTwice(
    `/conversations/${groupId}/topics`,
    ({ groupTopicsApi }, id) => groupTopicsApi.createGroupTopic(id, 'Билеты'),
    groupId,
  );
  await sendTwice('/spaces', ({ spacesApi }) => spacesApi.createSpace('Цирк'));
  await sendTwice(
    '/spaces',
    ({ spacesApi }, id) => spacesApi.postSpaceAnnouncement(id, 'Завтра в семь'),
    spaceId,
  );
  const counts = await anna.client.run(async ({ groupTopicsApi, spacesApi }, id) => {
    const spaces = await spacesApi.getSpaces();
    return {
      topics: (await groupTopicsApi.listGroupTopics(id)).length,
      spaces: spaces.filter(({ nameCiphertext }) => nameCiphertext !== undefined).length,
    };
  }, groupId);
  expect(counts).toEqual({ topics: 1, spaces: 3 }); // the two created here and the global one
  expect(await countNotices(spaceId, ['Завтра в семь'])).toEqual([1]);
});

test('a new notice is not mistaken for a retry of the previous one, whose response was lost', async () => {
  await dropNextResponses('/spaces/');
  const spaceId = await people.anna.client.run(async ({ spacesApi }) => {
    const { id } = await spacesApi.createSpace('Хор');
    await spacesApi.postSpaceAnnouncement(id, 'Сбор в шесть').catch(() => {});
    await spacesApi.postSpaceAnnouncement(id, 'Сбор в восемь');
    return id;
  });
  expect(await countNotices(spaceId, ['Сбор в шесть', 'Сбор в восемь'])).toEqual([1, 1]);
});
