import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ConversationContext } from '@/model/types/timeline';
import { TestClient } from '../helpers/client.ts';
import { openChat, readShownTexts, sendAll, startTwoPeople, type TwoPeople } from '../helpers/two-people.ts';

let people: TwoPeople;
const setSwitches = (change: object) => people.server.control('PATCH', '/switches', change);
/** Returns the chat as it is in Anna's list, or undefined if it is not listed. */
const findListedChat = (chatId = people.withBoris.conversationId) =>
  people.anna.client.run(
    ({ list }, id) => list().conversations.find(({ conversationId }) => conversationId === id),
    chatId,
  );
async function restartAnnasApp() {
  const { anna, server } = people;
  await anna.client.kill();
  anna.client = await TestClient.start(server.url, anna.client.folder);
  await anna.client.signIn(anna.email, anna.password);
}

beforeEach(async () => {
  people = await startTwoPeople();
  await openChat(people.anna.client, people.withBoris);
  await openChat(people.boris.client, people.withAnna);
  await sendAll(people.anna.client, people.withBoris, ['раз', 'два', 'три']);
  await people.boris.client.waitForText(people.withAnna, 'три');
});
afterEach(() => people.close());

test('a change survives if the app is killed while its request is in flight', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  await anna.client.run(async ({ requestHold, messages, waitUntil }, chat) => {
    const getMessageId = (text: string) =>
      messages().byConversation[chat.conversationId]!.rows.find((row) => row.renderText === text)!.messageId!;
    requestHold.hold(/^(DELETE|PATCH) .*\/messages\//);
    void messages().deleteMessageAction(chat.conversationId, getMessageId('раз'));
    void messages().editMessage(chat, getMessageId('два'), 'два с половиной', []);
    await waitUntil(() => requestHold.heldCount === 2);
  }, withBoris);
  await restartAnnasApp();
  await openChat(anna.client, withBoris);
  const expected = ['×', 'два с половиной', 'три'];
  await expect.poll(() => readShownTexts(boris.client, withAnna)).toEqual(expected);
  expect(await readShownTexts(anna.client, withBoris)).toEqual(expected);
});

test('a chat removed from the list stays removed if the app is killed during the request', async () => {
  const { anna, withBoris } = people;
  await expect.poll(() => findListedChat()).toMatchObject({ lastPreviewText: 'три' });
  await anna.client.run(async ({ requestHold, list, listPendingOperations, waitUntil }, id) => {
    requestHold.hold(/^PATCH .*\/prefs/);
    await list().hideConversation(id);
    await waitUntil(() => requestHold.heldCount === 1);
    await waitUntil(async () => (await listPendingOperations()).length > 0);
  }, withBoris.conversationId);
  await restartAnnasApp();
  expect(await findListedChat()).toBeUndefined();
  const otherDevice = await TestClient.start(people.server.url);
  await otherDevice.signIn(anna.email, anna.password);
  const isListed = (id: string) =>
    otherDevice.run(async ({ list }, chatId) => {
      await list().syncFromServer({ full: true });
      return list().conversations.some(({ conversationId }) => conversationId === chatId);
    }, id);
  await expect.poll(() => isListed(withBoris.conversationId)).toBe(false);
  await otherDevice.close();
});

test('a deleted chat starts from scratch for the user who deleted it', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  await expect.poll(() => findListedChat()).toMatchObject({ lastPreviewText: 'три' });
  await anna.client.run(async ({ conversationsApi, deleteMessagesForConversation, list, messages }, id) => {
    messages().setActiveConversation(null);
    // Same as `removeChat` in features/chat-actions/chat-actions.ts, which needs a screen.
    await conversationsApi.deleteConversationForAll(id);
    await deleteMessagesForConversation(id);
    await list().hideConversation(id);
  }, withBoris.conversationId);
  await boris.client.sendText(withAnna, 'новое');
  await expect.poll(() => findListedChat()).toMatchObject({ lastPreviewText: 'новое' });
  await openChat(anna.client, withBoris);
  await anna.client.waitForText(withBoris, 'новое');
  expect(await readShownTexts(anna.client, withBoris)).toEqual(['новое']);
});

test('a message cancelled after it has reached the server is deleted for both users, even after a restart', async () => {
  const { anna, boris, withBoris, withAnna, server } = people;
  const path = `/conversations/${withBoris.conversationId}/messages`;
  // The server accepts it, but neither its response nor its event arrives.
  const muteEvents = ['message.new', 'inbox.changed', 'unread_count_changed'];
  await setSwitches({ failNext: { count: 1, status: 'drop', path, method: 'POST' }, muteEvents });
  await anna.client.sendText(withBoris, 'ой');
  await anna.client.run(async ({ messages, pendingIdOfRow }, id) => {
    const row = messages().byConversation[id]!.rows.find(({ renderText }) => renderText === 'ой')!;
    await messages().discardPendingMessage(id, pendingIdOfRow(row)!);
  }, withBoris.conversationId);
  await restartAnnasApp();
  await setSwitches({ failNext: null, muteEvents: [] });
  await server.control('POST', '/drop-connections', {});
  await openChat(anna.client, withBoris);
  await expect.poll(() => readShownTexts(boris.client, withAnna)).toEqual(['раз', 'два', 'три', '×']);
});

test('a message that another device has edited shows its new text, even if its first device never got a response', async () => {
  const { anna, withBoris, server } = people;
  const path = `/conversations/${withBoris.conversationId}/messages`;
  const muteEvents = ['message.new', 'inbox.changed', 'unread_count_changed'];
  await setSwitches({ failNext: { count: 1, status: 'drop', path, method: 'POST' }, muteEvents });
  await anna.client.sendText(withBoris, 'Встреча в шесть');
  await expect.poll(() => readShownTexts(people.boris.client, people.withAnna)).toHaveLength(3);
  await anna.client.kill();
  await setSwitches({ failNext: null, muteEvents: [] });
  const otherDevice = await TestClient.start(server.url);
  await otherDevice.signIn(anna.email, anna.password);
  await openChat(otherDevice, withBoris);
  await otherDevice.run(async ({ messages, waitUntil }, chat) => {
    const row = await waitUntil(() =>
      messages().byConversation[chat.conversationId]?.rows.find(
        ({ renderText }) => renderText === 'Встреча в шесть',
      ),
    );
    await messages().editMessage(chat, row.messageId!, 'Встреча в семь', []);
  }, withBoris);
  await otherDevice.close();
  await restartAnnasApp();
  await openChat(anna.client, withBoris);
  await expect
    .poll(() => readShownTexts(anna.client, withBoris))
    .toEqual(['раз', 'два', 'три', 'Встреча в семь']);
});

test('clearing the system notices removes their preview from the chat list', async () => {
  const { anna, server } = people;
  const otherDevice = await TestClient.start(server.url);
  await otherDevice.signIn(anna.email, anna.password); // which creates a notice
  const readPreview = () =>
    anna.client.run(
      ({ list }) => list().conversations.find(({ type }) => type === 'system')?.lastPreviewText,
    );
  await expect.poll(readPreview).toBeTruthy();
  await anna.client.run(async ({ conversationsApi, deleteMessagesForConversation, list }) => {
    // Same as `clearHistory` in features/chat-actions/chat-actions.ts.
    const { conversationId } = list().conversations.find(({ type }) => type === 'system')!;
    await conversationsApi.clearConversationHistory(conversationId);
    await deleteMessagesForConversation(conversationId);
  });
  await otherDevice.close();
  await expect.poll(readPreview).toBeNull();
});

/** Runs `action` while Boris has no chat open and his device receives no events. */
async function runWhileBorisIsOffline(action: () => Promise<unknown>) {
  const { boris, server } = people;
  await boris.client.run(({ appState, messages, screen }) => {
    messages().setActiveConversation(null);
    screen.marksAsRead = false;
    appState.setAppStateForTest('background');
  });
  const { connections } = server.core.events;
  await vi.waitFor(() => expect([...connections].map(({ userId }) => userId)).not.toContain(boris.id));
  await action();
  await boris.client.run(({ appState }) => appState.setAppStateForTest('active'));
}

test('a device that was offline does not restore messages of a chat that was deleted for both users', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  await runWhileBorisIsOffline(() =>
    anna.client.run(
      ({ conversationsApi }, id) => conversationsApi.deleteConversationForAll(id),
      withBoris.conversationId,
    ),
  );
  await anna.client.sendText(withBoris, 'начнём сначала');
  await boris.client.waitForText(withAnna, 'начнём сначала');
  await openChat(boris.client, withAnna);
  expect(await readShownTexts(boris.client, withAnna)).toEqual(['начнём сначала']);
});

test.each([
  [
    'deleted for both users and started again',
    async ({ conversationId }: ConversationContext) => {
      const { anna, withBoris } = people;
      await anna.client.run(
        ({ conversationsApi }, id) => conversationsApi.deleteConversationForAll(id),
        conversationId,
      );
      await anna.client.sendText(withBoris, 'ой');
      await anna.client.run(async ({ messages, waitUntil }, id) => {
        const findRow = () =>
          messages().byConversation[id]!.rows.find(({ renderText }) => renderText === 'ой');
        const messageId = await waitUntil(() => findRow()?.messageId);
        await messages().deleteMessageAction(id, messageId);
      }, conversationId);
    },
  ],
  [
    'cleared on another device',
    async ({ conversationId }: ConversationContext) => {
      const { boris, server } = people;
      const { username } = server.people.list().find(({ email }) => email === boris.email)!;
      const body = { as: username, method: 'POST', path: `/conversations/${conversationId}/clear-history` };
      await server.control('POST', '/act', body);
    },
  ],
])('the chat list shows no preview for a chat that was %s while the device was offline', async (_, clear) => {
  const { boris, withAnna } = people;
  const readPreview = () =>
    boris.client.run(
      ({ list }, id) =>
        list().conversations.find(({ conversationId }) => conversationId === id)?.lastPreviewText,
      withAnna.conversationId,
    );
  await expect.poll(readPreview).toBe('три');
  await runWhileBorisIsOffline(() => clear(withAnna));
  await expect.poll(readPreview).toBeNull();
});

const hasPendingOperation = () =>
  people.anna.client.run(async ({ database }) =>
    Boolean(await (await database()).getFirst('SELECT 1 FROM pending_operations')),
  );
const failPrefsChanges = (chatId: string) =>
  setSwitches({ failNext: { count: 1000, status: 503, path: `/conversations/${chatId}/prefs` } });

test.each([
  ['while the request to hide it is queued', false],
  ['while the request to hide it is in flight', true],
])('a hidden chat returns to the list if a message arrives %s', async (_, isHeld) => {
  const { anna, boris, server, withBoris, withAnna } = people;
  const { conversationId } = withBoris;
  await failPrefsChanges(conversationId);
  await expect.poll(() => findListedChat()).toMatchObject({ lastPreviewText: 'три' });
  await anna.client.run(
    ({ requestHold, list }, { id, isHeld }) => {
      if (isHeld) requestHold.hold(/\/prefs$/);
      return list().hideConversation(id);
    },
    { id: conversationId, isHeld },
  );
  expect(await findListedChat()).toBeUndefined();
  if (!isHeld) await expect.poll(hasPendingOperation).toBe(true);
  await boris.client.sendText(withAnna, 'Ты где?');
  await expect.poll(() => findListedChat()).toBeDefined();
  await anna.client.run(({ requestHold }) => requestHold.release());
  await expect.poll(hasPendingOperation).toBe(true);
  await setSwitches({ failNext: null });
  await server.control('POST', '/drop-connections', {}); // pending changes are sent on the next connection
  await expect.poll(hasPendingOperation).toBe(false);
  await anna.client.run(({ list }) => list().syncFromServer({ full: true }));
  expect(await findListedChat()).toBeDefined();
});

test('a hidden chat returns to the list if a message reached the server before the request to hide it', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  await expect.poll(() => findListedChat()).toMatchObject({ lastPreviewText: 'три' });
  await anna.client.run(async ({ requestHold, list, waitUntil }, id) => {
    requestHold.hold(/^PATCH .*\/prefs/);
    await list().hideConversation(id);
    await waitUntil(() => requestHold.heldCount === 1);
  }, withBoris.conversationId);
  await boris.client.sendText(withAnna, 'Ты где?');
  await boris.client.waitForText(withAnna, 'Ты где?');
  await anna.client.run(({ requestHold }) => requestHold.release());
  await expect.poll(hasPendingOperation).toBe(false);
  await anna.client.run(({ list }) => list().syncFromServer({ full: true }));
  expect(await findListedChat()).toBeDefined();
});

test('a hidden chat returns to the list with new messages, even if the device missed an earlier deletion there', async () => {
  const { anna, boris, withBoris, withAnna } = people;
  await boris.client.sendText(withAnna, 'ой');
  await expect.poll(() => findListedChat()).toMatchObject({ lastPreviewText: 'ой' });
  await anna.client.run(({ list, messages }, id) => {
    messages().setActiveConversation(null);
    return list().hideConversation(id);
  }, withBoris.conversationId);
  await expect.poll(hasPendingOperation).toBe(false);
  await setSwitches({ muteEvents: ['message.deleted'] });
  await boris.client.run(({ messages }, id) => {
    const { messageId } = messages().byConversation[id]!.rows.find(({ renderText }) => renderText === 'ой')!;
    return messages().deleteMessageAction(id, messageId!);
  }, withAnna.conversationId);
  for (const text of ['Ты где?', 'Ау!']) {
    await boris.client.sendText(withAnna, text);
    await expect.poll(() => findListedChat()).toMatchObject({ lastPreviewText: text });
  }
});

test('a deleted message disappears from the chat list, even if the request for its author never completes', async () => {
  const { anna, boris, withAnna } = people;
  await anna.client.run(({ requestHold, messages }) => {
    messages().setActiveConversation(null);
    requestHold.hold(/\/public-profile/); // for the notification
  });
  await boris.client.sendText(withAnna, 'ой');
  await anna.client.run(({ requestHold, waitUntil }) => waitUntil(() => requestHold.heldCount === 1));
  await boris.client.run(({ messages }, id) => {
    const { messageId } = messages().byConversation[id]!.rows.find(({ renderText }) => renderText === 'ой')!;
    return messages().deleteMessageAction(id, messageId!);
  }, withAnna.conversationId);
  await expect.poll(() => findListedChat()).toMatchObject({ lastPreviewText: 'три' });
});

test('a hidden chat that was opened by its URL can be hidden again', async () => {
  const { anna, withBoris } = people;
  const hide = async () => {
    await anna.client.run(({ list }, id) => list().hideConversation(id), withBoris.conversationId);
    await expect.poll(hasPendingOperation).toBe(false);
  };
  await hide();
  await openChat(anna.client, withBoris);
  await hide();
  await anna.client.run(({ list }) => list().syncFromServer({ full: true }));
  expect(await findListedChat()).toBeUndefined();
});

test('an empty chat hidden while the server is unavailable returns to the list with its first message', async () => {
  const { anna, server } = people;
  const vera = await server.createAccount();
  const { conversationId } = await anna.client.chatWith(vera.userId);
  await anna.client.run(({ list }) => list().syncFromServer({ full: true }));
  expect(await findListedChat(conversationId)).toMatchObject({ lastMessageSequence: null });
  await failPrefsChanges(conversationId);
  await anna.client.run(({ list }, id) => list().hideConversation(id), conversationId);
  await expect.poll(hasPendingOperation).toBe(true);
  await server.control('POST', '/say', { as: vera.username, to: conversationId, text: 'Привет' });
  await expect.poll(() => findListedChat(conversationId)).toBeDefined();
});

test('the first message from a new user appears in the chat list, even if loading the chat failed at first', async () => {
  const { anna, server } = people;
  const { username } = await server.createAccount();
  const request = { method: 'POST', path: '/conversations/direct', body: { userId: anna.id } };
  const response = await server.control<{ body: { conversation: { id: string } } }>('POST', '/act', {
    as: username,
    ...request,
  });
  const { id } = response.body.conversation;
  await anna.client.run(({ list }) => list().syncFromServer({ full: true }));
  await setSwitches({ failNext: { count: 1, status: 503, method: 'GET', path: `/conversations/${id}` } });
  await server.control('POST', '/say', { as: username, to: id, text: 'Привет' });
  await expect.poll(() => findListedChat(id)).toMatchObject({ lastPreviewText: 'Привет' });
});

test('a pending edit that adds a photo does not undo photo changes made on another device in the meantime', async () => {
  const { anna, boris, withBoris, withAnna, server } = people;
  const laptop = await TestClient.start(server.url);
  await laptop.signIn(anna.email, anna.password);
  const createPhoto = (name: string) => ({
    attachmentId: `${name}-0000-4000-8000-000000000000`.padStart(36, '0'),
    keyB64: 'AAAA',
    name: `${name}.jpg`,
    mime: 'image/jpeg',
    size: 9,
    plainSize: 9,
    kind: 'image' as const,
  });
  const [keptPhoto, deletedPhoto, addedPhoto, otherPhoto] = [
    createPhoto('aa'),
    createPhoto('bb'),
    createPhoto('cc'),
    createPhoto('dd'),
  ];
  const edit = (client: TestClient, text: string, attachments: (typeof keptPhoto)[]) =>
    client.run(
      async ({ messages, waitUntil }, args) => {
        const rows = () => messages().byConversation[args.chat.conversationId]?.rows ?? [];
        const row = await waitUntil(() =>
          rows().find(({ renderText, attachments }) => renderText === 'раз' || attachments.length > 0),
        );
        return messages().editMessage(args.chat, row.messageId!, args.text, args.attachments as never);
      },
      { chat: withBoris, text, attachments },
    );
  await edit(anna.client, 'Озеро', [keptPhoto, deletedPhoto]);
  await openChat(laptop, withBoris);
  const path = `/conversations/${withBoris.conversationId}/messages/`;
  await setSwitches({ failNext: { count: 1, status: 503, method: 'PATCH', path } });
  // Delays the retry of the edit, which loads the message first.
  await laptop.run(({ requestHold }) => requestHold.hold(/^GET .*\/messages\/[^/?]+$/));
  await edit(laptop, 'Озеро утром', [keptPhoto, deletedPhoto, addedPhoto]);
  await edit(anna.client, 'Озеро', [keptPhoto, otherPhoto]);
  await laptop.run(({ requestHold }) => requestHold.release());
  for (const client of [boris.client, anna.client, laptop]) {
    const readShownPhotos = () =>
      client.run(
        ({ messages }, id) =>
          messages()
            .byConversation[id]!.rows.filter(({ attachments }) => attachments.length > 0)
            .map(({ renderText, attachments }) => [renderText, ...attachments.map(({ name }) => name)]),
        withAnna.conversationId,
      );
    await expect.poll(readShownPhotos).toEqual([['Озеро утром', 'aa.jpg', 'cc.jpg', 'dd.jpg']]);
  }
  await laptop.close();
});

test.each([
  [
    'ticks are combined with those of another device',
    { pendingText: '☑ хлеб\n☐ соль', newerText: '☐ хлеб\n☑ соль', mergedText: '☑ хлеб\n☑ соль' },
  ],
  [
    'ticks are applied to a newer text',
    {
      pendingText: '☑ хлеб\n☐ соль',
      newerText: '☐ хлеб\n☐ соль\n☐ чай',
      mergedText: '☑ хлеб\n☐ соль\n☐ чай',
    },
  ],
  [
    'a changed text keeps newer ticks',
    {
      pendingText: '☐ хлеб\n☐ соль\n☐ чай',
      newerText: '☑ хлеб\n☐ соль',
      mergedText: '☑ хлеб\n☐ соль\n☐ чай',
    },
  ],
  [
    'a changed text yields to a newer one',
    { pendingText: 'хлеб и соль', newerText: 'хлеб, соль и спички', mergedText: 'хлеб, соль и спички' },
  ],
])('in a pending edit, %s', async (_, { pendingText, newerText, mergedText }) => {
  const { anna, boris, withBoris, withAnna, server } = people;
  const laptop = await TestClient.start(server.url);
  await laptop.signIn(anna.email, anna.password);
  const edit = (client: TestClient, text: string) =>
    client.run(
      ({ messages }, args) => {
        const { messageId } = messages().byConversation[args.chat.conversationId]!.rows.at(-1)!;
        return messages().editMessage(args.chat, messageId!, args.text, []);
      },
      { chat: withBoris, text },
    );
  const readFirstText = (client: TestClient) =>
    client.run(
      ({ messages }, id) => messages().byConversation[id]?.rows.at(-1)?.renderText,
      withAnna.conversationId,
    );
  await edit(anna.client, '☐ хлеб\n☐ соль');
  await openChat(laptop, withBoris);
  await expect.poll(() => readFirstText(laptop)).toBe('☐ хлеб\n☐ соль');
  const path = `/conversations/${withBoris.conversationId}/messages/`;
  await setSwitches({ failNext: { count: 1, status: 503, method: 'PATCH', path } });
  // Delays the retry of the edit, which loads the message first.
  await laptop.run(({ requestHold }) => requestHold.hold(/^GET .*\/messages\/[^/?]+$/));
  await edit(laptop, pendingText);
  await edit(anna.client, newerText);
  await laptop.run(({ requestHold }) => requestHold.release());
  for (const client of [boris.client, anna.client, laptop])
    await expect.poll(() => readFirstText(client)).toBe(mergedText);
  await laptop.close();
});
