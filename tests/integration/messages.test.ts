import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import {
  createNumberedTexts,
  openChat,
  readShownTexts,
  sendAll,
  startTwoPeople,
  type TwoPeople,
} from '../helpers/two-people.ts';

let people: TwoPeople;

const setSwitches = (changes: object) => people.server.control('PATCH', '/switches', changes);
const getMessagesPath = () => `/conversations/${people.withBoris.conversationId}/messages`;

beforeAll(async () => {
  people = await startTwoPeople();
  await openChat(people.anna.client, people.withBoris);
  await openChat(people.boris.client, people.withAnna);
});
afterEach(() => setSwitches({ failNext: null, delayMs: 0 }));
afterAll(() => people?.close());

test('two users exchange messages, each of which appears once in both chats', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  await anna.client.sendText(withBoris, 'Привет, Борис!');
  await boris.client.waitForText(withAnna, 'Привет, Борис!');
  await boris.client.sendText(withAnna, 'Привет, Анна!');
  await anna.client.waitForText(withBoris, 'Привет, Анна!');
  const texts = ['Привет, Борис!', 'Привет, Анна!'];
  expect(await readShownTexts(anna.client, withBoris)).toEqual(texts);
  expect(await readShownTexts(boris.client, withAnna)).toEqual(texts);
});

test('a rejected message shows the reason, lets the next one pass, and is sent on retry', async () => {
  const { anna, withBoris } = people;
  const body = { message: 'YOU_BLOCKED_USER' };
  await setSwitches({ failNext: { count: 1, status: 403, method: 'POST', path: getMessagesPath(), body } });
  const rejectedId = await anna.client.sendText(withBoris, 'отказано');
  await anna.client.sendText(withBoris, 'следом');
  expect((await readShownTexts(anna.client, withBoris)).slice(-2)).toEqual(['failed: отказано', 'следом']);
  const error = await anna.client.run(
    ({ messages }, id) => messages().byConversation[id]?.rows.find((row) => row.errorMessage)?.errorMessage,
    withBoris.conversationId,
  );
  expect(error).toBe('Вы заблокировали этого пользователя');
  await anna.client.run(({ messages }, args) => messages().retrySend(args.context, args.id!), {
    context: withBoris,
    id: rejectedId,
  });
  expect((await readShownTexts(anna.client, withBoris)).slice(-2)).toEqual(['следом', 'отказано']);
});

test('messages arrive once and in order despite lost responses and broken connections', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const texts = createNumberedTexts('по порядку', 60);
  const { core } = people.server;
  let sending: Promise<void> | undefined;
  for (const status of ['drop', 503, 'drop']) {
    await setSwitches({ failNext: { count: 1, status, method: 'POST', path: getMessagesPath() } });
    sending ??= sendAll(anna.client, withBoris, texts);
    await people.server.control('POST', '/drop-connections', {});
    await vi.waitFor(() => expect(core.switches.failNext).toBeNull());
  }
  await sending;
  await anna.client.run(({ messages }) => messages().flushPendingOutgoing());
  await boris.client.waitForText(withAnna, texts.at(-1)!);
  const filterSentTexts = (shown: string[]) => shown.filter((text) => text.includes('по порядку'));
  expect(filterSentTexts(await readShownTexts(boris.client, withAnna))).toEqual(texts);
  expect(filterSentTexts(await readShownTexts(anna.client, withBoris))).toEqual(texts);
});

test('a pending message is sent even while the decoy PIN hides its chat', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  await setSwitches({ failNext: { count: 1, status: 503, method: 'POST', path: getMessagesPath() } });
  await anna.client.sendText(withBoris, 'до звонка');
  await anna.client.run(({ setDecoyMode }) => setDecoyMode(true));
  await boris.client.waitForText(withAnna, 'до звонка');
  const loadedChatIds = await anna.client.run(({ messages }) => Object.keys(messages().byConversation));
  expect(loadedChatIds).toEqual([]);
  await anna.client.run(({ setDecoyMode }) => setDecoyMode(false));
  await openChat(anna.client, withBoris);
  expect((await readShownTexts(anna.client, withBoris)).at(-1)).toBe('до звонка');
});

test('a message is sent immediately, even if another device has just changed how the chat is encrypted', async () => {
  const { anna, withBoris } = people;
  const body = { message: 'E2E_REQUIRED' };
  await setSwitches({ failNext: { count: 1, status: 409, method: 'POST', path: getMessagesPath(), body } });
  await anna.client.sendText(withBoris, 'нового образца');
  expect((await readShownTexts(anna.client, withBoris)).at(-1)).toBe('нового образца');
});

test('a message whose key is outdated twice in a row is sent later instead of being rejected', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const body = { message: 'E2E_REQUIRED' };
  await setSwitches({ failNext: { count: 2, status: 409, method: 'POST', path: getMessagesPath(), body } });
  await anna.client.sendText(withBoris, 'под третьим ключом');
  await boris.client.waitForText(withAnna, 'под третьим ключом');
});

test('a burst of messages updates the open chat once or twice, not once for each', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const texts = createNumberedTexts('залп', 100);
  await setSwitches({ muteEvents: ['message.new', 'inbox.changed', 'unread_count_changed'] });
  await sendAll(anna.client, withBoris, texts);
  await setSwitches({ muteEvents: [] });
  const updateCount = await boris.client.run(
    async ({ messagesApi, messageSync, useMessageStore }, conversationId) => {
      const page = await messagesApi.getMessages(conversationId, { limit: 100 });
      let count = 0;
      const stop = useMessageStore.subscribe((state, previousState) => {
        if (state.byConversation !== previousState.byConversation) count += 1;
      });
      const events = page.messages.reverse().map((message) => ({ conversationId, message }));
      await Promise.all(events.map((event) => messageSync.handleIncomingNew(event)));
      stop();
      return count;
    },
    withAnna.conversationId,
  );
  // A sync may have delivered some of them at the same time.
  const readLastTexts = async () => (await readShownTexts(boris.client, withAnna)).slice(-100);
  await expect.poll(readLastTexts).toEqual(texts);
  expect(updateCount).toBeLessThan(4);
});

test('messages that two users write offline appear once for each of them when they are back online', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  await setSwitches({ failNext: { count: 1000, status: 'drop', method: 'POST', path: getMessagesPath() } });
  const [annasTexts, borissTexts] = [createNumberedTexts('её', 25), createNumberedTexts('его', 25)];
  await Promise.all([
    sendAll(anna.client, withBoris, annasTexts),
    sendAll(boris.client, withAnna, borissTexts),
  ]);
  await setSwitches({ failNext: null });
  await people.server.control('POST', '/drop-connections', {});
  for (const [client, chat] of [
    [anna.client, withBoris],
    [boris.client, withAnna],
  ] as const) {
    // If many messages arrive before a client has caught up, the newest ones wait until its screen loads
    // them.
    const loadNewestTexts = async () => {
      await client.run(({ messages }, context) => messages().loadNewerHistory(context), chat);
      return (await readShownTexts(client, chat)).slice(-50).sort();
    };
    await expect.poll(loadNewestTexts).toEqual([...annasTexts, ...borissTexts].sort());
  }
});

test('fifty pending messages do not each cause an extra request by the sender or the recipient', async () => {
  const { anna, boris, server, withAnna, withBoris } = people;
  await setSwitches({ failNext: { count: 1000, status: 503, method: 'POST', path: getMessagesPath() } });
  const texts = createNumberedTexts('из туннеля', 50);
  await sendAll(anna.client, withBoris, texts);
  await setSwitches({ failNext: null, delayMs: 50 });
  await server.control('DELETE', '/log');
  await anna.client.run(({ messages }) => messages().flushPendingOutgoing());
  await boris.client.waitForText(withAnna, texts.at(-1)!);
  await setSwitches({ delayMs: 0 });
  const { requests } = await server.control<{ requests: { method: string; path: string }[] }>('GET', '/log');
  const otherRequests = requests.filter(
    ({ method, path }) => method !== 'EVENT' && path !== getMessagesPath(),
  );
  // The server emits changes at its own pace: the longer the messages take, the more there are.
  const changeEvents = requests.filter(({ path }) => path === 'inbox.changed');
  expect(otherRequests.length).toBeLessThan(texts.length / 2 + 2 * changeEvents.length);
});

test('an open chat loads the messages it has missed as soon as it receives a later one', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const texts = createNumberedTexts('мимо', 70);
  await setSwitches({ muteEvents: ['message.new', 'inbox.changed'] });
  await sendAll(anna.client, withBoris, texts);
  await setSwitches({ muteEvents: ['inbox.changed'] });
  await anna.client.sendText(withBoris, 'слышно?');
  await boris.client.waitForText(withAnna, 'слышно?');
  await setSwitches({ muteEvents: [] });
  expect((await readShownTexts(boris.client, withAnna)).slice(-71)).toEqual([...texts, 'слышно?']);
});

test('replying in a chat also loads the messages missed before the reply', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const texts = createNumberedTexts('до ответа', 70);
  await setSwitches({ muteEvents: ['message.new', 'inbox.changed'] });
  await sendAll(boris.client, withAnna, texts);
  await anna.client.sendText(withBoris, 'ответ');
  const readLastTexts = async () => (await readShownTexts(anna.client, withBoris)).slice(-71);
  await expect.poll(readLastTexts).toEqual([...texts, 'ответ']);
  await setSwitches({ muteEvents: [] });
});

test('an open chat keeps working after its history was cleared on another device', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const mutedEvents = ['message.new', 'inbox.changed', 'conversation.cleared'];
  await setSwitches({ muteEvents: mutedEvents });
  await boris.client.run(
    ({ conversationsApi }, id) => conversationsApi.clearConversationHistory(id),
    withAnna.conversationId,
  );
  await anna.client.sendText(withBoris, 'с чистого листа');
  await boris.client.run(({ messages }, chat) => messages().resyncActiveConversation(chat), withAnna);
  await setSwitches({ muteEvents: [] });
  expect((await readShownTexts(boris.client, withAnna)).at(-1)).toBe('с чистого листа');
});

test('reopening and syncing a chat keeps every row object', async () => {
  const { boris, withAnna } = people;
  const replacedRows = await boris.client.run(async (app, chat) => {
    const { conversationsApi, list, messages, messageSync, waitUntil } = app;
    const rows = () => messages().byConversation[chat.conversationId]!.rows;
    // While its last message counts as unread, on the server or here, the chat would reopen at that message.
    await waitUntil(
      async () => (await conversationsApi.getConversation(chat.conversationId)).unreadCount === 0,
    );
    await messageSync.runInboxSync('foreground');
    await waitUntil(() =>
      list().conversations.some((item) => item.conversationId === chat.conversationId && !item.unreadCount),
    );
    const originalRows = new Set(rows());
    await messages().resyncActiveConversation(chat);
    await messages().openConversation(chat);
    await messageSync.syncMessageChanges(chat.conversationId);
    return rows().filter((row) => !originalRows.has(row));
  }, withAnna);
  expect(replacedRows).toEqual([]);
});

test('a message with files is sent once all of them are available, with its text and in order', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const uploadError = await anna.client.run(async ({ messages, storedFiles, waitUntil }, context) => {
    const file = { mime: 'application/pdf', kind: 'file' as const, width: null, height: null };
    const names = ['a.pdf', 'b.pdf'];
    const files = names.map((name) => ({ ...file, name, localUri: `file:///${name}` }));
    const id = await messages().sendMessage(context, 'Два письма', null, null, files);
    const row = () => messages().byConversation[context.conversationId]!.rows[0]!;
    await waitUntil(() => row().sendStatus === 'failed');
    const { errorMessage } = row();
    for (const { localUri } of files) storedFiles.addSourceForTest(localUri, new Uint8Array(10));
    await messages().retrySend(context, id!);
    await waitUntil(() => row().sendStatus === 'delivered');
    return errorMessage;
  }, withBoris);
  expect(uploadError).toBeTruthy();
  await boris.client.waitForText(withAnna, 'Два письма');
  const names = await boris.client.run(
    ({ messages }, id) => messages().byConversation[id]!.rows[0]!.attachments.map((file) => file.name),
    withAnna.conversationId,
  );
  expect(names).toEqual(['a.pdf', 'b.pdf']);
});
