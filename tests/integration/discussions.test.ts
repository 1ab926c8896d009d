import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ConversationContext } from '@/model/types/timeline';
import {
  openChat,
  openWithoutReading,
  readFirstUnreadText,
  startTwoPeople,
  type TwoPeople,
} from '../helpers/two-people.ts';

let people: TwoPeople;
let group: ConversationContext;
let thread: { context: ConversationContext; postId: string };

beforeAll(async () => {
  people = await startTwoPeople();
  group = await people.anna.client.run(async ({ conversationsApi, list }, memberId) => {
    const group = await conversationsApi.createGroupConversation({
      title: 'Книжный клуб',
      memberIds: [memberId],
    });
    await conversationsApi.changeGroup(group.id, { discussionsEnabled: true });
    await list().syncFromServer({ full: true });
    return {
      conversationId: group.id,
      conversationType: 'group' as const,
      groupStateVersion: group.groupStateVersion ?? null,
      peerUserId: null,
    };
  }, people.boris.id);
  await openChat(people.anna.client, group);
  await openChat(people.boris.client, group);
});
afterAll(() => people?.close());

test('comments reach other users, and the post shows how many there are', async () => {
  const { anna, boris } = people;
  await anna.client.sendText(group, 'Что читаем в мае?');
  await boris.client.waitForText(group, 'Что читаем в мае?');
  thread = await anna.client.run(async ({ messages }, chat) => {
    const post = messages().byConversation[chat.conversationId]!.rows.find((row) => row.renderText)!;
    const conversationId = await messages().openMessageDiscussion(chat.conversationId, post.messageId!);
    return { context: { ...chat, conversationId }, postId: post.messageId! };
  }, group);
  await openChat(boris.client, thread.context);
  await boris.client.sendText(thread.context, 'Давайте сказки');
  await boris.client.sendText(thread.context, 'Или стихи');
  const readCommentCount = () =>
    anna.client.run(
      ({ messages }, { chat, id }) =>
        messages().byConversation[chat]!.rows.find((row) => row.messageId === id)?.discussionCommentCount,
      { chat: group.conversationId, id: thread.postId },
    );
  await expect.poll(readCommentCount).toBe(2);
  await anna.client.waitForText(thread.context, 'Давайте сказки');
});

test('comments open at the first unread one, and the post shows how many are unread until they have been read', async () => {
  const { anna, boris } = people;
  await openChat(boris.client, group);
  const countUnreadComments = () =>
    boris.client.run(
      ({ messages }, { chat, id }) =>
        messages().byConversation[chat]!.rows.find((row) => row.messageId === id)?.discussionUnreadCount,
      { chat: group.conversationId, id: thread.postId },
    );
  for (const text of ['Стихи читали в марте', 'Тогда сказки', 'Решено']) {
    await anna.client.sendText(thread.context, text);
  }
  await expect.poll(countUnreadComments).toBe(3);
  await openWithoutReading(boris.client, thread.context);
  expect(await readFirstUnreadText(boris.client, thread.context)).toBe('Стихи читали в марте');
  expect(await countUnreadComments()).toBe(3);
  await openChat(boris.client, thread.context);
  await expect.poll(countUnreadComments).toBe(0);
});

test('the first comment counts as unread for the author of the post', async () => {
  const { anna, boris } = people;
  const channel = await anna.client.run(async ({ conversationsApi, list }, memberId) => {
    const options = { title: 'Канал', memberIds: [memberId], isChannel: true };
    const { id } = await conversationsApi.createGroupConversation(options);
    await conversationsApi.changeGroup(id, { discussionsEnabled: true });
    await list().syncFromServer({ full: true });
    return id;
  }, boris.id);
  const context = { ...group, conversationId: channel };
  await openChat(anna.client, context);
  await openChat(boris.client, context);
  await anna.client.sendText(context, 'Читаем стихи');
  await boris.client.waitForText(context, 'Читаем стихи');
  const commentsId = await boris.client.run(({ messages }, id) => {
    const post = messages().byConversation[id]!.rows.find((row) => row.renderText)!;
    return messages().openMessageDiscussion(id, post.messageId!);
  }, channel);
  await boris.client.sendText({ ...group, conversationId: commentsId }, 'Ура');
  const countUnreadComments = () =>
    anna.client.run(
      ({ messages }, id) =>
        messages().byConversation[id]!.rows.find((row) => row.renderText)?.discussionUnreadCount,
      channel,
    );
  await expect.poll(countUnreadComments).toBe(1);
});
