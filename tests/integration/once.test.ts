import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTwoPeople, type TwoPeople } from '../helpers/two-people.ts';

let people: TwoPeople;
beforeAll(async () => {
  people = await startTwoPeople();
});
afterAll(() => people?.close());

const loseNext = (path: string) =>
  people.server.control('PATCH', '/switches', {
    failNext: { count: 1, status: 'drop', method: 'POST', path },
  });

/** How often each text stands among a space's notices. */
const countNotices = (spaceId: string, texts: string[]) =>
  people.anna.client.run(
    async ({ list, messagesApi }, wanted) => {
      await list().syncFromServer({ full: true });
      const notices = list().conversations.find(
        (chat) => chat.type === 'system' && chat.spaceId === wanted.spaceId,
      )!;
      const { messages } = await messagesApi.getMessages(notices.conversationId, {});
      return wanted.texts.map(
        (text) => messages.filter((message) => JSON.stringify(message).includes(text)).length,
      );
    },
    { spaceId, texts },
  );

test('who asks again after a lost answer gets one topic, one space and one notice', async () => {
  const { anna, boris } = people;
  const [groupId, spaceId] = await anna.client.run(async ({ conversationsApi, load }, other) => {
    const { createSpace } = await load('@/api/spaces-api');
    const group = await conversationsApi.createGroupConversation({ title: 'Кино', memberIds: [other] });
    await conversationsApi.changeGroup(group.id, { topicsEnabled: true });
    return [group.id, (await createSpace('Театр')).id] as [string, string];
  }, boris.id);
  const twice = async (path: string, name: string, ask: string, values: unknown[]) => {
    await loseNext(path);
    return anna.client.run(
      async ({ load }, asked) => {
        const { [asked.ask]: send } = await load(asked.name);
        const first = await send(...asked.values).then(
          () => 'answered',
          () => 'lost',
        );
        await send(...asked.values);
        return first;
      },
      { name, ask, values },
    );
  };
  expect(
    await twice(`/conversations/${groupId}/topics`, '@/api/group-topics-api', 'createGroupTopic', [
      groupId,
      'Билеты',
    ]),
  ).toBe('lost');
  expect(await twice('/spaces', '@/api/spaces-api', 'createSpace', ['Цирк'])).toBe('lost');
  expect(
    await twice('/spaces', '@/api/spaces-api', 'postSpaceAnnouncement', [spaceId, 'Завтра в семь']),
  ).toBe('lost');
  const found = await anna.client.run(async ({ load }, id) => {
    const { listGroupTopics } = await load('@/api/group-topics-api');
    const { getSpaces } = await load('@/api/spaces-api');
    const spaces: { nameCiphertext?: string }[] = await getSpaces();
    return {
      topics: (await listGroupTopics(id)).length,
      spaces: spaces.filter(({ nameCiphertext }) => nameCiphertext !== undefined).length,
    };
  }, groupId);
  expect(found).toEqual({ topics: 1, spaces: 3 }); // the global one, too
  expect(await countNotices(spaceId, ['Завтра в семь'])).toEqual([1]);
});

test('a notice that follows one whose answer was lost is another one', async () => {
  await loseNext('/spaces/');
  const spaceId = await people.anna.client.run(async ({ load }) => {
    const { createSpace, postSpaceAnnouncement } = await load('@/api/spaces-api');
    const { id } = await createSpace('Хор');
    await postSpaceAnnouncement(id, 'Сбор в шесть').catch(() => {});
    await postSpaceAnnouncement(id, 'Сбор в восемь');
    return id as string;
  });
  expect(await countNotices(spaceId, ['Сбор в шесть', 'Сбор в восемь'])).toEqual([1, 1]);
});
