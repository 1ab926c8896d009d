import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestClient } from '../helpers/client.ts';
import type { AppAccess } from '../helpers/client-process.ts';
import { startTwoPeople, type TwoPeople } from '../helpers/two-people.ts';

let people: TwoPeople;
let phone: TestClient;
let laptop: TestClient;
let ids: { chat: string; space: string; boris: string };

beforeAll(async () => {
  people = await startTwoPeople();
  const { email, password, client } = people.anna;
  phone = client;
  laptop = await TestClient.start(people.server.url);
  await laptop.signIn(email, password);
  await laptop.run(({ blocked }) => blocked().load());
  await phone.sendText(people.withBoris, 'Привет');
  await laptop.waitForText(people.withBoris, 'Привет');
  const space = await phone.run(async ({ spaces }) => (await spaces().createSpace('Работа')).id);
  ids = { chat: people.withBoris.conversationId, space, boris: people.boris.id };
});
afterAll(async () => {
  await laptop?.close();
  await people?.close();
});

type Step = (app: AppAccess, targets: typeof ids) => unknown;

test.each<[string, Step, Step, unknown]>([
  [
    'the name of the user',
    ({ session }) => session().updateDisplayName('Аня'),
    ({ session }) => session().user?.displayName,
    'Аня',
  ],
  [
    'the quiet hours of a chat',
    ({ list }, { chat }) =>
      list().setNotificationSchedule(chat, {
        dndDays: 31,
        dndFromMinutes: 1320,
        dndToMinutes: 420,
        dndTimezone: 'Europe/Moscow',
      }),
    ({ list }, { chat }) => {
      const record = list().conversations.find(({ conversationId }) => conversationId === chat);
      return [record?.dndDays, record?.dndFromMinutes, record?.dndToMinutes, record?.dndTimezone];
    },
    [31, 1320, 420, 'Europe/Moscow'],
  ],
  [
    'a muted space',
    ({ spacesApi }, { space }) => spacesApi.updateSpacePrefs(space, { muted: true }),
    ({ spaces }, { space }) => spaces().spaces.find(({ id }) => id === space)?.muted,
    true,
  ],
  [
    'the new name of a space',
    ({ spacesApi }, { space }) => spacesApi.updateSpace(space, { name: 'Театр' }),
    ({ spaces }, { space }) => spaces().spaceNames[space],
    'Театр',
  ],
  [
    'the order of the spaces',
    async ({ spaces }, { space }) => {
      const { id } = await spaces().createSpace('Дом');
      await spaces().reorder([id, space]);
    },
    ({ spaces }) => spaces().spaces.map(({ id }) => spaces().spaceNames[id]),
    ['Глобальное пространство', 'Дом', 'Театр'],
  ],
  [
    'the name of a contact',
    async ({ contacts }, { boris }) => {
      await contacts().add(boris);
      await contacts().setAlias(boris, 'Боря');
    },
    ({ contacts }, { boris }) => contacts().contactsById[boris]?.displayAlias,
    'Боря',
  ],
  [
    'the last contact removed',
    ({ contacts }, { boris }) => contacts().remove(boris),
    ({ contacts }) => contacts().contacts.length,
    0,
  ],
  [
    'a blocked user',
    ({ blocked }, { boris }) => blocked().block({ id: boris }),
    ({ blocked }, { boris }) => blocked().ids.has(boris),
    true,
  ],
])('a change made on the phone appears on the laptop: %s', async (_, change, read, expected) => {
  await phone.run(change, ids);
  await expect.poll(() => laptop.run(read, ids)).toEqual(expected);
});

test('changes made while the laptop received no events appear there once it has reconnected', async () => {
  const { server } = people;
  await server.control('PATCH', '/switches', { muteEvents: ['contacts.changed', 'space.changed'] });
  await phone.run(async ({ contacts, spacesApi }, { boris, space }) => {
    await contacts().add(boris);
    await spacesApi.updateSpacePrefs(space, { muted: false });
  }, ids);
  await server.control('POST', '/drop-connections', {});
  const hasChanges = ({ contacts, spaces }: AppAccess, { boris, space }: typeof ids) =>
    contacts().isContact(boris) && !spaces().spaces.find(({ id }) => id === space)?.muted;
  await expect.poll(() => laptop.run(hasChanges, ids)).toBe(true);
});

test('a history cleared on the phone disappears from the list on the laptop, even if its first request fails', async () => {
  const { server, withBoris } = people;
  const setSwitches = (changes: object) => server.control('PATCH', '/switches', changes);
  const syncInbox = () => laptop.run(({ messageSync }) => messageSync.runInboxSync('push'));
  const readPreview = () =>
    laptop.run(
      ({ list }, { chat }) =>
        list().conversations.find(({ conversationId }) => conversationId === chat)?.lastPreviewText,
      ids,
    );
  await laptop.run(({ messages }) => messages().setActiveConversation(null));
  await syncInbox();
  expect(await readPreview()).toBe('Привет');
  const path = `/conversations/${withBoris.conversationId}/messages`;
  await setSwitches({
    muteEvents: ['conversation.cleared', 'inbox.changed'],
    failNext: { count: 1000, status: 503, path },
  });
  await phone.run(({ conversationsApi }, { chat }) => conversationsApi.clearConversationHistory(chat), ids);
  await syncInbox();
  await setSwitches({ failNext: null });
  await expect.poll(readPreview, { timeout: 10_000 }).toBeNull();
  await setSwitches({ muteEvents: [] });
});
