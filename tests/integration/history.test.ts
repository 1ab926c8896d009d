import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ConversationContext } from '@/model/types/timeline';
import { JUMP_CONTEXT_ABOVE, JUMP_CONTEXT_BELOW } from '@/store/message-store/constants';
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
const seenTexts = createNumberedTexts('рано', 50);
const missedTexts = createNumberedTexts('пропущено', 500);

/** Scrolls up to the chat's beginning. */
const scrollToTop = (client: TestClient, context: ConversationContext) =>
  client.run(async ({ messages }, chat) => {
    const timeline = () => messages().byConversation[chat.conversationId]!;
    for (let pages = 0; timeline().hasMoreOlder && pages < 60; pages++)
      await messages().loadOlderHistory(chat);
  }, context);

const scrollToBottom = (client: TestClient, context: ConversationContext) =>
  client.run(async ({ messages }, chat) => {
    const timeline = () => messages().byConversation[chat.conversationId]!;
    for (let pages = 0; timeline().hasMoreNewer && pages < 60; pages++)
      await messages().loadNewerHistory(chat);
  }, context);

beforeAll(async () => {
  people = await startTwoPeople();
  await openChat(people.boris.client, people.withAnna);
  await sendAll(people.anna.client, people.withBoris, seenTexts);
  await people.boris.client.waitForText(people.withAnna, seenTexts.at(-1)!);
});
afterAll(() => people?.close());

test('messages sent while the app was closed arrive without a gap, even if it crashed while catching up', async () => {
  const { anna, boris, server, withAnna, withBoris } = people;
  await boris.client.kill();
  await sendAll(anna.client, withBoris, missedTexts);

  const crashingClient = await TestClient.start(server.url, boris.client.folder);
  await crashingClient.signIn(boris.email, boris.password);
  await crashingClient.run(async ({ requestHold, messages, screen, waitUntil }, chat) => {
    screen.marksAsRead = false;
    // The newest page has arrived, the one with the first unread message has not.
    requestHold.hold(/aroundMessageId=/);
    messages().setActiveConversation(chat.conversationId, chat);
    void messages().openConversation(chat);
    await waitUntil(() => requestHold.heldCount);
  }, withAnna);
  await crashingClient.kill();

  boris.client = await TestClient.start(server.url, boris.client.folder);
  await boris.client.signIn(boris.email, boris.password);
  await openWithoutReading(boris.client, withAnna);
  expect(await readFirstUnreadText(boris.client, withAnna)).toBe(missedTexts[0]);
  await boris.client.run(({ messages }, context) => messages().returnToLiveTail(context), withAnna);
  await boris.client.waitForText(withAnna, missedTexts.at(-1)!);
  await scrollToTop(boris.client, withAnna);
  await expect.poll(() => readShownTexts(boris.client, withAnna)).toEqual([...seenTexts, ...missedTexts]);
});

test('a chat with unread messages opens at the first of them, using only data on the device', async () => {
  const { boris, withAnna } = people;
  const firstRender = await boris.client.run(
    async ({ markConversationReadProgressive, messages }, { conversationId }) => {
      const timeline = () => messages().byConversation[conversationId]!;
      const lastRead = timeline().rows.find((row) => row.renderText === 'пропущено 350')!;
      markConversationReadProgressive(conversationId, lastRead.sequence!, 150);
      await messages().preloadConversation(conversationId);
      const { rows, unreadAnchorSequence, hasMoreNewer } = timeline();
      return { anchor: rows.findIndex((row) => row.sequence === unreadAnchorSequence), rows, hasMoreNewer };
    },
    withAnna,
  );
  expect(firstRender.rows[firstRender.anchor]?.renderText).toBe('пропущено 351');
  expect(firstRender).toMatchObject({ anchor: JUMP_CONTEXT_BELOW, hasMoreNewer: true });
  expect(firstRender.rows).toHaveLength(JUMP_CONTEXT_BELOW + 1 + JUMP_CONTEXT_ABOVE);
});

test('jumping to a message works even while the chat is opening, and scrolling leads back to the end', async () => {
  const { boris, withAnna } = people;
  const { index, text } = await boris.client.run(async ({ messages, waitUntil }, chat) => {
    const target = await waitUntil(async () => {
      let messageIds: string[] = [];
      await messages().searchConversationHistory(
        chat,
        'Пропущено 77',
        (matches) => {
          messageIds = matches.map((match) => match.messageId);
        },
        { cancelled: false },
      );
      return messageIds[0];
    });
    const opening = messages().openConversation(chat);
    const rowIndex = await messages().jumpToMessage(chat, target);
    await opening;
    return {
      index: rowIndex,
      text: messages().byConversation[chat.conversationId]!.rows[rowIndex!]?.renderText,
    };
  }, withAnna);
  expect({ index, text }).toEqual({ index: JUMP_CONTEXT_BELOW, text: 'пропущено 77' });
  await scrollToBottom(boris.client, withAnna);
  const shown = await readShownTexts(boris.client, withAnna);
  expect(shown).toEqual([...seenTexts, ...missedTexts].slice(-shown.length));
  expect(shown.length).toBeGreaterThan(400);
});

test('search finds every message once, including those that are not on the device', async () => {
  const { server, anna, withBoris } = people;
  const newDevice = await TestClient.start(server.url);
  try {
    await newDevice.signIn(anna.email, anna.password);
    await openChat(newDevice, withBoris);
    const reports = await newDevice.run(async ({ messages }, chat) => {
      const results: { ids: string[]; hasMore: boolean }[] = [];
      await messages().searchConversationHistory(
        chat,
        'пропущено 4',
        (matches, hasMore) => results.push({ ids: matches.map((match) => match.messageId), hasMore }),
        { cancelled: false },
      );
      return results;
    }, withBoris);
    const last = reports.at(-1)!;
    // 4, 40 to 49 and 400 to 499
    expect(new Set(last.ids).size).toBe(111);
    expect(last.ids).toHaveLength(111);
    expect(reports.findIndex((report) => !report.hasMore)).toBe(reports.length - 1);
  } finally {
    await newDevice.close();
  }
});
