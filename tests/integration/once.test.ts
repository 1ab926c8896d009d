import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTwoPeople, type TwoPeople } from '../helpers/two-people.ts';

let people: TwoPeople;
beforeAll(async () => {
  people = await startTwoPeople();
});
afterAll(() => people?.close());

test('who asks again after a lost answer gets one topic, one space and one notice', async () => {
  const { anna, boris, server } = people;
  const loseNext = (path: string) =>
    server.control('PATCH', '/switches', { failNext: { count: 1, status: 'drop', method: 'POST', path } });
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
  const found = await anna.client.run(
    async ({ list, load, messagesApi }, ids) => {
      const { listGroupTopics } = await load('@/api/group-topics-api');
      const { getSpaces } = await load('@/api/spaces-api');
      await list().syncFromServer({ full: true });
      const notices = list().conversations.find(
        (chat) => chat.type === 'system' && chat.spaceId === ids.spaceId,
      )!;
      const { messages } = await messagesApi.getMessages(notices.conversationId, {});
      return {
        topics: (await listGroupTopics(ids.groupId)).length,
        spaces: (await getSpaces()).filter(
          (space: { nameCiphertext?: string }) => space.nameCiphertext !== undefined,
        ).length,
        notices: messages.filter((one) => JSON.stringify(one).includes('Завтра в семь')).length,
      };
    },
    { groupId, spaceId },
  );
  expect(found).toMatchObject({ topics: 1, notices: 1 });
  expect(found.spaces).toBe(3); // the global one, too
});
