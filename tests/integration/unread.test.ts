import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { ConversationContext } from '@/model/types/timeline';
import { TestClient } from '../helpers/client.ts';
import {
  createNumberedTexts,
  openChat,
  openWithoutReading,
  readFirstUnreadText,
  readShownTexts,
  sendAll,
  startTwoPeople,
  type TwoPeople,
} from '../helpers/two-people.ts';

let people: TwoPeople;

const setSwitches = (changes: object) => people.server.control('PATCH', '/switches', changes);
const MUTED_EVENTS = ['message.new', 'inbox.changed', 'unread_count_changed', 'conversation_read_updated'];

/** Returns how far a user has read, according to the server. */
const getReadSequence = (client: TestClient, context: ConversationContext, userId: string) =>
  client.run(
    async ({ messagesApi }, { chatId, userId }) => {
      const cursors = await messagesApi.getReadCursors(chatId);
      return cursors.find((cursor) => cursor.userId === userId)?.lastReadSeq;
    },
    { chatId: context.conversationId, userId },
  );

/** Lets Boris read everything up to a message from Anna, and leave the chat. Returns how far he has read. */
async function readAndLeave(text: string) {
  const { anna, boris, withAnna, withBoris } = people;
  await openChat(boris.client, withAnna);
  await boris.client.run(({ messages }, chat) => messages().returnToLiveTail(chat), withAnna);
  await anna.client.sendText(withBoris, text);
  await boris.client.waitForText(withAnna, text);
  await boris.client.run(({ messages }) => messages().setActiveConversation(null));
  const sequence = await getNewestSequence();
  await expect.poll(() => getReadSequence(boris.client, withAnna, boris.id)).toBe(sequence);
  return sequence;
}

const getNewestSequence = () =>
  people.anna.client.run(
    ({ messages }, id) => messages().byConversation[id]!.rows[0]!.sequence,
    people.withBoris.conversationId,
  );

/** Returns the unread count of the chat in Boris's list. */
const countUnread = () =>
  people.boris.client.run(
    ({ list }, id) => list().conversations.find((chat) => chat.conversationId === id)?.unreadCount,
    people.withAnna.conversationId,
  );

beforeAll(async () => {
  people = await startTwoPeople();
  await openChat(people.boris.client, people.withAnna);
});
afterEach(() => setSwitches({ muteEvents: [], failNext: null }));
afterAll(() => people?.close());

test.each([
  ['a few', 5],
  ['more than a page of', 70],
])(
  'a chat opens where it was last read, even if the list does not know about %s new messages',
  async (_, count) => {
    const { anna, boris, withAnna, withBoris } = people;
    const readSequence = await readAndLeave(`прочитано ${count}`);
    await setSwitches({ muteEvents: MUTED_EVENTS });
    const texts = createNumberedTexts(`новое из ${count}`, count);
    await sendAll(anna.client, withBoris, texts);
    await openWithoutReading(boris.client, withAnna);
    await boris.client.run(({ messages }, chat) => messages().loadNewerHistory(chat), withAnna);
    const shown = await readShownTexts(boris.client, withAnna);
    const firstUnreadIndex = shown.indexOf(`прочитано ${count}`) + 1;
    expect(shown.slice(firstUnreadIndex, firstUnreadIndex + 5)).toEqual(texts.slice(0, 5));
    expect(await getReadSequence(boris.client, withAnna, boris.id)).toBe(readSequence);
  },
);

test('messages read offline count as read everywhere afterwards', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  await readAndLeave('до метро');
  const path = `/conversations/${withAnna.conversationId}/read`;
  await setSwitches({ failNext: { count: 1000, status: 'drop', path } });
  await anna.client.sendText(withBoris, 'в метро');
  await boris.client.waitForText(withAnna, 'в метро');
  await boris.client.kill();
  await setSwitches({ failNext: null });
  boris.client = await TestClient.start(people.server.url, boris.client.folder);
  await boris.client.signIn(boris.email, boris.password);
  await expect.poll(() => getReadSequence(anna.client, withBoris, boris.id)).toBe(await getNewestSequence());
});

test('a chat that was read on another device opens at its end, even before the list has been updated', async () => {
  const { anna, boris, server, withAnna, withBoris } = people;
  const otherDevice = await TestClient.start(server.url);
  await otherDevice.signIn(boris.email, boris.password);
  await readAndLeave('на одном устройстве');
  await sendAll(anna.client, withBoris, createNumberedTexts('на двух устройствах', 10));
  await expect.poll(countUnread).toBe(10);
  await setSwitches({ muteEvents: MUTED_EVENTS });
  await openWithoutReading(otherDevice, withAnna);
  expect(await readFirstUnreadText(otherDevice, withAnna)).toBe('на двух устройствах 1');
  await openChat(otherDevice, withAnna);
  await expect.poll(() => getReadSequence(otherDevice, withAnna, boris.id)).toBe(await getNewestSequence());
  await boris.client.run(async ({ list }) => list().syncFromServer({ full: true }));
  await openWithoutReading(boris.client, withAnna);
  expect(await readFirstUnreadText(boris.client, withAnna)).toBeNull();
  await otherDevice.close();
});

test('only messages that arrive after reading count as unread, even before the server knows what was read', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  await readAndLeave('на бегу');
  await sendAll(anna.client, withBoris, createNumberedTexts('прочитано на бегу', 3));
  await expect.poll(countUnread).toBe(3);
  await boris.client.run(({ requestHold }) => requestHold.hold(/\/read$/));
  await openChat(boris.client, withAnna);
  await expect.poll(countUnread).toBe(0);
  await boris.client.run(({ messages }) => messages().setActiveConversation(null));
  await anna.client.sendText(withBoris, 'и ещё одно');
  await expect.poll(countUnread).toBe(1);
  await boris.client.run(({ requestHold }) => requestHold.release());
});
