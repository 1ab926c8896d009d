import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { encodeFeedReplyMessage } from '@/model/contents/feed-quote';
import { encodePollMessage } from '@/model/contents/poll';
import { TestClient } from '../helpers/client.ts';
import {
  createNumberedTexts,
  openChat,
  readShownTexts,
  sendAll,
  startTwoPeople,
  type TwoPeople,
} from '../helpers/two-people.ts';

let people: TwoPeople;
let messageId: string;
let textCount = 0;

const setSwitches = (changes: object) => people.server.control('PATCH', '/switches', changes);
/** Makes changes to messages fail. Loading pages and receiving events still work. */
const failChanges = (status: number, method: string) =>
  setSwitches({ failNext: { count: 1000, status, method, path: `/conversations/${getChatId()}/messages/` } });
const getChatId = () => people.withBoris.conversationId;

/** Returns the current message as it is in a client's open chat. */
const readRow = (client: TestClient) =>
  client.run(
    ({ messages }, { conversationId, id }) => {
      return messages().byConversation[conversationId]?.rows.find((row) => row.messageId === id);
    },
    { conversationId: getChatId(), id: messageId },
  );

const getNewestMessageId = () =>
  people.anna.client.run(
    ({ messages }, id) => messages().byConversation[id]!.rows[0]!.messageId!,
    getChatId(),
  );

const waitForRow = (client: TestClient, expected: object) =>
  expect.poll(() => readRow(client)).toMatchObject(expected);

const reconnect = () => people.server.control('POST', '/drop-connections', {});

beforeAll(async () => {
  people = await startTwoPeople();
  await openChat(people.anna.client, people.withBoris);
  await openChat(people.boris.client, people.withAnna);
});
beforeEach(async () => {
  const text = `исходный ${++textCount}`;
  await people.anna.client.sendText(people.withBoris, text);
  await people.boris.client.waitForText(people.withAnna, text);
  messageId = await getNewestMessageId();
});
afterEach(() => setSwitches({ failNext: null, delayMs: 0 }));
afterAll(() => people?.close());

test('edits, reactions and deletions reach the other user', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  const result = await anna.client.run(
    ({ messages }, { context, id }) => messages().editMessage(context, id, '[b]новый[/b]', []),
    { context: withBoris, id: messageId },
  );
  expect(result).toEqual({ ok: true });
  await waitForRow(boris.client, { renderText: '[b]новый[/b]' });
  await boris.client.run(({ messages }, { chat, id }) => messages().setReaction(chat, id, '👍'), {
    chat: withAnna.conversationId,
    id: messageId,
  });
  await waitForRow(anna.client, { reactions: [{ userId: boris.id, emoji: '👍' }] });
  await anna.client.run(({ messages }, { chat, id }) => messages().deleteMessageAction(chat, id), {
    chat: getChatId(),
    id: messageId,
  });
  await waitForRow(boris.client, { isDeleted: true, renderText: null, reactions: [] });
});

test('an edited reply to a feed post keeps the post it quotes', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  const feedQuote = { conversationId: 'feed', messageId: 'post', authorId: boris.id, snippet: 'Море!' };
  await anna.client.sendText(withBoris, encodeFeedReplyMessage('Где это', feedQuote));
  await boris.client.waitForText(withAnna, 'Где это');
  messageId = await getNewestMessageId();
  await anna.client.run(
    ({ messages }, { context, id }) => messages().editMessage(context, id, 'Где это?', []),
    { context: withBoris, id: messageId },
  );
  const expected = { renderText: 'Где это?', feedQuote };
  await waitForRow(boris.client, expected);
  expect(await readRow(anna.client)).toMatchObject(expected);
});

test('a message deleted while the server is unavailable stays deleted, and is deleted there later', async () => {
  const { anna, boris, withBoris } = people;
  await failChanges(503, 'DELETE');
  const result = await anna.client.run(
    async ({ messages }, { context, id }) => {
      const response = await messages().deleteMessageAction(context.conversationId, id);
      await messages().resyncActiveConversation(context);
      await messages().openConversation(context);
      return response;
    },
    { context: withBoris, id: messageId },
  );
  expect(result).toEqual({ ok: true });
  expect(await readRow(anna.client)).toMatchObject({ isDeleted: true });
  expect(await readRow(boris.client)).toMatchObject({ isDeleted: false });
  await setSwitches({ failNext: null });
  // It is retried automatically: the connection was never lost.
  await waitForRow(boris.client, { isDeleted: true });
});

test('the last of several edits made while the server is unavailable wins', async () => {
  const { anna, boris, withBoris } = people;
  await failChanges(503, 'PATCH');
  await anna.client.run(
    async ({ messages }, { context, id }) => {
      await messages().editMessage(context, id, 'раз', []);
      await messages().editMessage(context, id, 'два', []);
      await messages().resyncActiveConversation(context);
    },
    { context: withBoris, id: messageId },
  );
  expect(await readRow(anna.client)).toMatchObject({ renderText: 'два' });
  await setSwitches({ failNext: null });
  await reconnect();
  await waitForRow(boris.client, { renderText: 'два' });
  expect(await readRow(anna.client)).toMatchObject({ renderText: 'два' });
});

test('outdated data does not undo an edit that is still being sent', async () => {
  const { anna, withBoris } = people;
  await setSwitches({ muteEvents: ['message.edited', 'inbox.changed'] });
  await anna.client.run(
    async ({ requestHold, messages, messagesApi, messageSync, waitUntil }, { context, id }) => {
      await messages().editMessage(context, id, 'раз', []);
      requestHold.hold(/^PATCH /);
      const edit = messages().editMessage(context, id, 'два', []);
      const { conversationId } = context;
      await waitUntil(() => messages().byConversation[conversationId]!.rows[0]!.renderText === 'два');
      await messages().resyncActiveConversation(context);
      const { ciphertext, editedAt } = await messagesApi.getMessage(conversationId, id);
      await messageSync.handleIncomingEdited({
        conversationId,
        messageId: id,
        ciphertext: ciphertext!,
        editedAt: editedAt!,
      });
      requestHold.release();
      await edit;
      await messages().openConversation(context);
    },
    { context: withBoris, id: messageId },
  );
  await setSwitches({ muteEvents: [] });
  expect(await readRow(anna.client)).toMatchObject({ renderText: 'два' });
});

test('a page that is older than a pending edit does not overwrite the new text', async () => {
  const { anna, withBoris } = people;
  const edit = (text: string) =>
    anna.client.run(({ messages }, { context, id, text }) => messages().editMessage(context, id, text, []), {
      context: withBoris,
      id: messageId,
      text,
    });
  await edit('раз');
  await failChanges(503, 'PATCH');
  await edit('два');
  const editedRow = await readRow(anna.client);
  await anna.client.run(async ({ messages }, context) => {
    await messages().resyncActiveConversation(context);
    await messages().refreshConversationPreview(context);
    await messages().openConversation(context);
  }, withBoris);
  expect(await readRow(anna.client)).toEqual(editedRow);
  expect(editedRow).toMatchObject({ renderText: 'два' });
});

test.each([
  ['while it is being sent', true],
  ['right after it has been sent', false],
])('a message discarded %s is deleted once on the server', async (_when, isHeld) => {
  const { anna, boris, server, withAnna, withBoris } = people;
  const path = `/conversations/${getChatId()}/messages`;
  const countDeletions = async () => {
    const { requests } = await server.control<{ requests: { method: string }[] }>(
      'GET',
      `/log?path=${path}/`,
    );
    return requests.filter(({ method }) => method === 'DELETE').length;
  };
  const earlierDeletions = await countDeletions();
  await anna.client.run(
    async ({ requestHold, messages, waitUntil }, { chat, isHeld }) => {
      const { conversationId } = chat;
      if (isHeld) requestHold.hold(/^POST .*\/messages$/);
      const sendPromise = messages().sendMessage(chat, 'не то');
      if (isHeld) await waitUntil(() => requestHold.heldCount);
      const newest = messages().byConversation[conversationId]!.rows[0]!;
      const id = isHeld ? newest.key.replace('pending:', '') : await sendPromise;
      await messages().discardPendingMessage(conversationId, id!);
      requestHold.release();
    },
    { chat: withBoris, isHeld },
  );
  await expect.poll(countDeletions).toBe(earlierDeletions + 1);
  await anna.client.sendText(withBoris, 'вот это');
  await boris.client.waitForText(withAnna, 'вот это');
  expect(await countDeletions()).toBe(earlierDeletions + 1);
  expect((await readShownTexts(boris.client, withAnna)).slice(-2)).toEqual(['×', 'вот это']);
});

test('a reaction and a vote wait until the server is available', async () => {
  const { anna, boris, withAnna } = people;
  await failChanges(503, 'PUT');
  const statuses = await boris.client.run(
    async ({ messages }, { chat, id }) => {
      const reaction = messages().setReaction(chat, id, '👍');
      const vote = messages().setReaction(chat, id, '✅', 'poll:0');
      return (await Promise.allSettled([reaction, vote])).map(({ status }) => status);
    },
    { chat: withAnna.conversationId, id: messageId },
  );
  expect(statuses).toEqual(['fulfilled', 'fulfilled']);
  await setSwitches({ failNext: null });
  await reconnect();
  const reactions = [
    { userId: boris.id, emoji: '👍' },
    { userId: boris.id, emoji: '✅', attachmentId: 'poll:0' },
  ];
  await waitForRow(anna.client, { reactions });
});

test('voting on two devices leaves one vote in a single-choice poll, even if one of them had to wait', async () => {
  const { anna, boris, withBoris, withAnna, server } = people;
  const laptop = await TestClient.start(server.url);
  await laptop.signIn(boris.email, boris.password);
  await openChat(laptop, withAnna);
  const options = [{ text: 'На озеро' }, { text: 'В горы' }];
  const poll = { question: 'Куда едем?', description: null, options, multiple: false, showVoters: true };
  await anna.client.sendText(withBoris, encodePollMessage(poll));
  messageId = await getNewestMessageId();
  const vote = (client: TestClient, key: string) =>
    client.run(({ messages }, args) => messages().setReaction(args.chat, args.id, '✅', args.key), {
      chat: getChatId(),
      id: messageId,
      key,
    });
  for (const client of [boris.client, laptop]) await waitForRow(client, { messageId });
  const path = `/conversations/${getChatId()}/messages/`;
  await setSwitches({ failNext: { count: 1, status: 503, method: 'PUT', path } });
  // Delays the retry of the vote, which loads the message first.
  await laptop.run(({ requestHold }) => requestHold.hold(/^GET .*\/messages\/[^/?]+$/));
  await vote(laptop, 'poll:0');
  await vote(boris.client, 'poll:1');
  await laptop.run(({ requestHold }) => requestHold.release());
  const reactions = [{ userId: boris.id, emoji: '✅', attachmentId: 'poll:1' }];
  for (const client of [laptop, boris.client, anna.client]) await waitForRow(client, { reactions });
  await laptop.close();
});

test('a closed poll accepts no more votes', async () => {
  const { anna, boris, withAnna } = people;
  const react = (client: typeof anna.client, chat: string, emoji: string, key: string) =>
    client.run(({ messages }, { chat, id, emoji, key }) => messages().setReaction(chat, id, emoji, key), {
      chat,
      id: messageId,
      emoji,
      key,
    });
  await react(anna.client, getChatId(), '🛑', 'poll:closed');
  const closed = [{ userId: anna.id, emoji: '🛑', attachmentId: 'poll:closed' }];
  await waitForRow(boris.client, { reactions: closed });
  await expect(react(boris.client, withAnna.conversationId, '✅', 'poll:0')).rejects.toThrow();
  await waitForRow(boris.client, { reactions: closed });
});

test.each([
  ['far above the newest messages', true],
  ['in a chat that was never opened here', false],
])('a deletion whose event was missed is still applied %s', async (_where, isOpen) => {
  const { anna, boris, server, withAnna, withBoris } = people;
  const client = isOpen ? boris.client : await TestClient.start(server.url);
  if (isOpen) await openChat(client, withAnna);
  else await client.signIn(boris.email, boris.password);
  const texts = createNumberedTexts(`живьём ${isOpen}`, 60);
  await sendAll(anna.client, withBoris, texts);
  const readPreview = () =>
    client.run(
      ({ list }, id) => list().conversations.find((chat) => chat.conversationId === id)?.lastPreviewText,
      getChatId(),
    );
  await expect.poll(readPreview).toBe(texts.at(-1));
  await setSwitches({ muteEvents: ['message.deleted', 'inbox.changed'] });
  messageId = await anna.client.run(
    async ({ messages }, { id, text }) => {
      const first = messages().byConversation[id]!.rows.find((row) => row.renderText === text)!;
      await messages().deleteMessageAction(id, first.messageId!);
      return first.messageId!;
    },
    { id: getChatId(), text: texts[0] },
  );
  await setSwitches({ muteEvents: [] });
  if (isOpen) await client.run(({ messages }, chat) => messages().resyncActiveConversation(chat), withAnna);
  else await openChat(client, withAnna);
  const scrollUp = async () => {
    await client.run(({ messages }, chat) => messages().loadOlderHistory(chat), withAnna);
    return readRow(client);
  };
  await expect.poll(scrollUp).toMatchObject({ isDeleted: true });
  if (!isOpen) await client.close();
});

test('changes that the server rejects are reverted', async () => {
  const { anna, boris, withAnna } = people;
  const originalRow = await readRow(boris.client);
  const results = await boris.client.run(
    async ({ messages }, { context, id }) => {
      const edit = await messages().editMessage(context, id, 'чужое', []);
      const deletion = await messages().deleteMessageAction(context.conversationId, id);
      return { edit, deletion };
    },
    { context: withAnna, id: messageId },
  );
  expect(results).toEqual({
    edit: { ok: false, error: 'Редактировать можно только свои сообщения' },
    deletion: { ok: false, error: 'Удалять можно только свои сообщения' },
  });
  expect(await readRow(boris.client)).toEqual(originalRow);
  expect(await readRow(anna.client)).toMatchObject({ isDeleted: false });
});

test.each([
  ['an edit', 'PATCH', { renderText: 'другое' }],
  ['a deletion', 'DELETE', { isDeleted: true }],
  ['a reaction', 'PUT', { reactions: [{ emoji: '👍' }] }],
])('%s is reverted if the server rejects it after it was pending', async (_, method, expectedRow) => {
  const { client } = people.anna;
  const originalRow = await readRow(client);
  await failChanges(503, method);
  await client.run(
    async ({ messages }, { context, id, method }) => {
      const { editMessage, deleteMessageAction, setReaction } = messages();
      if (method === 'PATCH') await editMessage(context, id, 'другое', []);
      else if (method === 'DELETE') await deleteMessageAction(context.conversationId, id);
      else await setReaction(context.conversationId, id, '👍');
    },
    { context: people.withBoris, id: messageId, method },
  );
  await waitForRow(client, expectedRow);
  await failChanges(403, method);
  await reconnect();
  const { renderText, isDeleted, reactions } = originalRow!;
  await waitForRow(client, { renderText, isDeleted, reactions });
  const readPreview = () =>
    client.run(
      ({ list }, id) => list().conversations.find((chat) => chat.conversationId === id)?.lastPreviewText,
      getChatId(),
    );
  await expect.poll(readPreview).toBe(renderText);
});

test('a chat is unpinned again if the server rejects the pending change', async () => {
  const { client } = people.anna;
  const isPinned = () =>
    client.run(
      ({ list }, id) => Boolean(list().conversations.find((chat) => chat.conversationId === id)?.pinned),
      getChatId(),
    );
  const failPrefsChanges = (status: number) =>
    setSwitches({
      failNext: { count: 1000, status, method: 'PATCH', path: `/conversations/${getChatId()}/prefs` },
    });
  await failPrefsChanges(503);
  await client.run(({ list }, id) => list().setPinned(id, true), getChatId());
  expect(await isPinned()).toBe(true);
  await failPrefsChanges(400);
  await expect.poll(isPinned).toBe(false);
});

test('deleting a message that another device has already deleted shows an error, and removes it here, too', async () => {
  const { anna } = people;
  await anna.client.run(({ messageSync }, id) => messageSync.syncMessageChanges(id), getChatId());
  const result = await anna.client.run(
    async ({ messages, messagesApi }, { chat, id }) => {
      await messagesApi.deleteMessage(chat, id);
      return messages().deleteMessageAction(chat, id);
    },
    { chat: getChatId(), id: messageId },
  );
  expect(result).toEqual({ ok: false, error: 'Сообщение не найдено или уже удалено' });
  await waitForRow(anna.client, { isDeleted: true });
});

test("deleting a selection deletes the user's own messages for everyone, and hides those of other users", async () => {
  const { anna, boris, withAnna, withBoris } = people;
  await sendAll(boris.client, withAnna, ['от Бориса']);
  await anna.client.waitForText(withBoris, 'от Бориса');
  await anna.client.run(async ({ messages }, id) => {
    const selected = messages().byConversation[id]!.rows.slice(0, 2);
    await messages().deleteMessagesAction(
      id,
      selected.map((row) => ({ messageId: row.messageId!, isOwn: row.isOwn })),
    );
  }, getChatId());
  expect((await readShownTexts(anna.client, withBoris)).slice(-1)).toEqual(['×']);
  await waitForRow(boris.client, { isDeleted: true });
  expect((await readShownTexts(boris.client, withAnna)).slice(-2)).toEqual(['×', 'от Бориса']);

  // The hidden message still connects later messages with earlier ones.
  await sendAll(boris.client, withAnna, ['дальше']);
  await anna.client.waitForText(withBoris, 'дальше');
  expect((await readShownTexts(anna.client, withBoris)).slice(-2)).toEqual(['×', 'дальше']);
});

test('reading moves the read cursor that the sender sees', async () => {
  const { anna, boris } = people;
  const sequence = (await readRow(anna.client))!.sequence;
  await expect
    .poll(() => anna.client.run(({ messages }, id) => messages().readCursorsByConversation[id], getChatId()))
    .toMatchObject({ [boris.id]: { lastReadSeq: sequence } });
});

test('changes to a message that is still being processed are applied after it, in order', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  await setSwitches({ muteEvents: ['message.new', 'message.edited', 'message.deleted', 'inbox.changed'] });
  await sendAll(anna.client, withBoris, ['пишу…', 'лишнее']);
  const shown = await boris.client.run(async ({ messages, messagesApi, messageSync }, conversationId) => {
    const page = await messagesApi.getMessages(conversationId, { limit: 2 });
    const [extra, message] = page.messages;
    const edit = (ciphertext: string, second: number) =>
      messageSync.handleIncomingEdited({
        conversationId,
        messageId: message!.id,
        ciphertext,
        editedAt: `2030-01-01T00:00:0${second}.000Z`,
      });
    await Promise.all([
      messageSync.handleIncomingNew({ conversationId, message: message! }),
      edit('unreadable', 1),
      edit(message!.ciphertext!, 2),
      messageSync.handleIncomingNew({ conversationId, message: extra! }),
      messageSync.handleIncomingDeleted({
        conversationId,
        messageId: extra!.id,
        deletedAt: '2030-01-01T00:00:00.000Z',
      }),
    ]);
    const rows = messages().byConversation[conversationId]!.rows.slice(0, 2);
    return rows.map(({ renderText, editedAt, isDeleted }) => [renderText, editedAt, isDeleted]);
  }, withAnna.conversationId);
  await setSwitches({ muteEvents: [] });
  expect(shown).toEqual([
    [null, null, true],
    ['пишу…', '2030-01-01T00:00:02.000Z', false],
  ]);
});

test('auto-delete that includes old messages applies to all of them', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  // More than the chat list includes.
  await sendAll(anna.client, withBoris, createNumberedTexts('временное', 15));
  await boris.client.waitForText(withAnna, 'временное 15');
  await anna.client.run(({ list }, id) => list().setAutoDelete(id, 86_400, true), getChatId());
  const listMessagesWithoutExpiry = () =>
    boris.client.run(async ({ database }, id) => {
      const db = await database();
      const condition = 'conversationId = ? AND deletedAt IS NULL AND expiresAt IS NULL';
      return db.getAll(`SELECT messageId FROM local_messages WHERE ${condition}`, [id]);
    }, getChatId());
  await expect.poll(listMessagesWithoutExpiry).toEqual([]);
});
