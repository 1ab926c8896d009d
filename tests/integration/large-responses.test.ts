import { expect, test } from 'vitest';
import type { ConversationContext } from '@/model/types/timeline';
import { TestClient } from '../helpers/client.ts';
import { openWithoutReading, readShownTexts, startTwoPeople } from '../helpers/two-people.ts';

/** Creates texts of which two fit into a response. The last one is too large for that even on its own. */
const createLongTexts = (name: string) =>
  [35_000, 35_000, 35_000, 85_000].map((length, index) => `${name}${index} `.padEnd(length, 'x'));
const getTextNames = (texts: string[]) => texts.map((text) => text.split(' ', 1)[0]);

/** Loads page after page until the chat has no more messages in this direction. */
const scrollToEnd = (client: TestClient, context: ConversationContext, direction: 'up' | 'down') =>
  client.run(
    async ({ messages }, { chat, isUp }) => {
      const hasMore = () => {
        const timeline = messages().byConversation[chat.conversationId]!;
        return isUp ? timeline.hasMoreOlder : timeline.hasMoreNewer;
      };
      for (let pages = 0; pages < 60 && hasMore(); pages++) {
        await (isUp ? messages().loadOlderHistory(chat) : messages().loadNewerHistory(chat));
      }
    },
    { chat: context, isUp: direction === 'up' },
  );

test('all long messages arrive, however few of them fit into a response', async () => {
  const { server, anna, boris, withAnna, withBoris, close } = await startTwoPeople({
    switches: { pageBytes: 100_000 },
  });
  const sendTexts = async (texts: string[]) => {
    for (const text of texts) await anna.client.sendText(withBoris, text);
  };
  const readShownNames = async () => getTextNames(await readShownTexts(boris.client, withAnna));
  await boris.client.kill();
  const missedTexts = ['раз', ...createLongTexts('a'), 'два', ...createLongTexts('b').slice(2)];
  await sendTexts(missedTexts);

  boris.client = await TestClient.start(server.url, boris.client.folder);
  await boris.client.signIn(boris.email, boris.password);
  await boris.client.run(({ list, waitUntil }) =>
    waitUntil(() => list().conversations.some((chat) => chat.lastPreviewText?.startsWith('b3'))),
  );
  await openWithoutReading(boris.client, withAnna);
  await boris.client.run(({ messages }, chat) => messages().returnToLiveTail(chat), withAnna);
  await scrollToEnd(boris.client, withAnna, 'up');
  expect(await readShownNames()).toEqual(getTextNames(missedTexts));

  await server.control('PATCH', '/switches', { muteEvents: ['message.new', 'inbox.changed'] });
  const laterTexts = [...createLongTexts('c'), 'три'];
  await sendTexts(laterTexts);
  await server.control('PATCH', '/switches', { muteEvents: [] });
  await server.control('POST', '/drop-connections', {});
  const scrollDown = async () => {
    await scrollToEnd(boris.client, withAnna, 'down');
    return readShownNames();
  };
  await expect.poll(scrollDown).toEqual(getTextNames([...missedTexts, ...laterTexts]));
  await close();
});
