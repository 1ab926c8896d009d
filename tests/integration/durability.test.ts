import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { TestClient } from '../helpers/client.ts';
import {
  createNumberedTexts,
  disableLongTimers,
  openChat,
  readShownTexts,
  sendAll,
  startTwoPeople,
  type TwoPeople,
} from '../helpers/two-people.ts';

let people: TwoPeople;
const serverFolder = mkdtempSync(path.join(tmpdir(), 'kestrup-server-'));

const setSwitches = (changes: object) => people.server.control('PATCH', '/switches', changes);
const dropConnections = () => people.server.control('POST', '/drop-connections', {});

async function signInOnNewDevice({ email, password }: { email: string; password: string }) {
  const client = await TestClient.start(people.server.url);
  await client.signIn(email, password);
  return client;
}

const countKeyBackups = async () => {
  const path = '/account-keys/chat-keys';
  const log = await people.server.control<{ requests: { method: string }[] }>('GET', `/log?path=${path}`);
  return log.requests.filter(({ method }) => method === 'POST').length;
};

/** Returns a chat as it is in the client's list. */
const readListedChat = (client: TestClient, conversationId: string) =>
  client.run(async ({ list }, id) => {
    const chat = list().conversations.find((chat) => chat.conversationId === id);
    return chat ? { pinned: chat.pinned, muted: chat.muted } : 'not listed';
  }, conversationId);

beforeAll(async () => {
  people = await startTwoPeople({ dataFolder: serverFolder });
});
afterEach(() => setSwitches({ failNext: null, delayMs: 0 }));
afterAll(async () => {
  await people?.close();
  rmSync(serverFolder, { recursive: true, force: true });
});

test('messages from one device appear on all others, and the server never stores their plain text', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const [annasSecondDevice, borissSecondDevice] = await Promise.all([
    signInOnNewDevice(anna),
    signInOnNewDevice(boris),
  ]);
  await disableLongTimers(anna.client); // the backup of the chat key must not wait for one
  const texts = ['Ключ под ковриком', 'Возьму', 'Не забудь полить фикус', 'И кактус'];
  const writers = [
    [anna.client, withBoris],
    [boris.client, withAnna],
    [annasSecondDevice, withBoris],
    [borissSecondDevice, withAnna],
  ] as const;
  for (const [index, [writer, chat]] of writers.entries()) {
    await writer.sendText(chat, texts[index]!);
    for (const [reader, sameChat] of writers) await reader.waitForText(sameChat, texts[index]!);
  }
  for (const [reader, chat] of writers) expect(await readShownTexts(reader, chat)).toEqual(texts);

  // The device that created the chat key has backed it up immediately.
  await expect.poll(countKeyBackups).toBeGreaterThan(0);
  await Promise.all([
    annasSecondDevice.close(),
    borissSecondDevice.close(),
    anna.client.kill(),
    boris.client.kill(),
  ]);
  const newDevice = await signInOnNewDevice(anna);
  await newDevice.waitForText(withBoris, texts[0]!);
  expect(await readShownTexts(newDevice, withBoris)).toEqual(texts);
  await newDevice.close();

  const files = readdirSync(serverFolder).map((name) => readFileSync(path.join(serverFolder, name)));
  expect(files.some((file) => file.includes(withBoris.conversationId))).toBe(true);
  for (const text of texts) expect(files.filter((file) => file.includes(text))).toEqual([]);

  anna.client = await TestClient.start(people.server.url, anna.client.folder);
  boris.client = await TestClient.start(people.server.url, boris.client.folder);
  await Promise.all([
    anna.client.signIn(anna.email, anna.password),
    boris.client.signIn(boris.email, boris.password),
  ]);
});

test('a thousand messages sent over an unstable connection arrive once and in order', async () => {
  const { anna, boris, server, withAnna, withBoris } = people;
  await Promise.all([openChat(anna.client, withBoris), openChat(boris.client, withAnna)]);
  const texts = createNumberedTexts('строка', 1000);
  const countStored = () =>
    server.core.db.all('SELECT 1 FROM messages WHERE conversationId = ?', withBoris.conversationId).length;
  const sending = sendAll(anna.client, withBoris, texts);
  for (let storedCount = 100; storedCount < texts.length; storedCount += 100) {
    await vi.waitFor(() => expect(countStored()).toBeGreaterThan(storedCount), 60_000);
    const status = (['drop', 503, 'drop', 429] as const)[(storedCount / 100) % 4];
    await setSwitches({ failNext: { count: 2, status, path: '/conversations' } });
    await dropConnections();
  }
  await sending;
  await setSwitches({ failNext: null });
  await anna.client.run(({ messages }) => messages().flushPendingOutgoing());
  // Once a client is far behind, the newest messages wait until its screen loads them.
  const loadNewer = async () => {
    await boris.client.run(({ messages }, context) => messages().loadNewerHistory(context), withAnna);
    return (await readShownTexts(boris.client, withAnna)).at(-1);
  };
  await expect.poll(loadNewer, { timeout: 120_000, interval: 20 }).toBe(texts.at(-1));
  for (const [client, chat] of [
    [anna.client, withBoris],
    [boris.client, withAnna],
  ] as const) {
    await client.run(async ({ messages }, context) => {
      const timeline = () => messages().byConversation[context.conversationId]!;
      for (let pages = 0; timeline().hasMoreOlder && pages < 60; pages++) {
        await messages().loadOlderHistory(context);
      }
    }, chat);
    const shown = (await readShownTexts(client, chat)).filter((text) => text.includes('строка'));
    expect(shown).toEqual(texts);
  }
}, 240_000);

test('the chat list shows messages that arrived while the connection was lost', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  const { conversationId } = withBoris;
  await anna.client.run(async ({ list, messages }) => {
    messages().setActiveConversation(null);
    await list().syncFromServer({ full: true });
  });
  await setSwitches({ muteEvents: ['message.new', 'inbox.changed', 'unread_count_changed'] });
  await boris.client.sendText(withAnna, 'Ты где?');
  await setSwitches({ muteEvents: [] });
  await dropConnections();
  const readPreview = () =>
    anna.client.run(
      ({ list }, id) => list().conversations.find((chat) => chat.conversationId === id)?.lastPreviewText,
      conversationId,
    );
  await expect.poll(readPreview).toBe('Ты где?');
});

test('the chat list shows the last message, even if the app was killed before decrypting it', async () => {
  const { anna, server, withBoris } = people;
  const readPreview = () =>
    anna.client.run(
      ({ list }, id) => list().conversations.find((chat) => chat.conversationId === id)?.lastPreviewText,
      withBoris.conversationId,
    );
  const preview = await readPreview();
  expect(preview).toBeTruthy();
  await anna.client.run(async ({ database }) => {
    const db = await database();
    await db.exec('DELETE FROM local_message_views');
    await db.exec("UPDATE local_conversations SET lastPreviewText = NULL, lastPreviewStatus = 'pending'");
  });
  await anna.client.kill();
  anna.client = await TestClient.start(server.url, anna.client.folder);
  await anna.client.signIn(anna.email, anna.password);
  await expect.poll(readPreview).toBe(preview);
});

test('the last of several changes to a chat made while the server is unavailable wins on every device', async () => {
  const { anna, withBoris } = people;
  const otherDevice = await signInOnNewDevice(anna);
  const { conversationId } = withBoris;
  await anna.client.run(({ list }) => list().syncFromServer({ full: true }));
  await setSwitches({ failNext: { count: 10_000, status: 503, method: 'PATCH' } });
  await anna.client.run(async ({ list }, id) => {
    await list().setPinned(id, true);
    await list().setMuted(id, true);
    await list().setPinned(id, false);
    await list().setPinned(id, true);
    await list().setMuted(id, false);
    await list().setMuted(id, true, new Date(Date.now() + 3_600_000).toISOString());
    await list().syncFromServer({ full: true });
  }, conversationId);
  const expected = { pinned: true, muted: true };
  expect(await readListedChat(anna.client, conversationId)).toEqual(expected);

  await setSwitches({ failNext: null });
  await dropConnections();
  await expect.poll(() => readListedChat(otherDevice, conversationId)).toEqual(expected);
  expect(await readListedChat(anna.client, conversationId)).toEqual(expected);

  await setSwitches({ failNext: { count: 10_000, status: 503, method: 'PATCH' } });
  await anna.client.run(async ({ list }, id) => {
    await list().archiveConversation(id);
    await list().syncFromServer({ full: true });
  }, conversationId);
  expect(await readListedChat(anna.client, conversationId)).toBe('not listed');
  await setSwitches({ failNext: null });
  await dropConnections();
  await expect.poll(() => readListedChat(otherDevice, conversationId)).toBe('not listed');
  expect(await readListedChat(anna.client, conversationId)).toBe('not listed');
  await otherDevice.close();
});

test('a reaction set while the server is unavailable is kept, and sent later', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  await Promise.all([openChat(anna.client, withBoris), openChat(boris.client, withAnna)]);
  const readReactions = (client: TestClient) =>
    client.run(
      ({ messages }, id) => messages().byConversation[id]!.rows[0]!.reactions.map(({ emoji }) => emoji),
      withBoris.conversationId,
    );
  const path = `/conversations/${withBoris.conversationId}/messages/`;
  await setSwitches({ failNext: { count: 10_000, status: 503, path } });
  await anna.client.run(async ({ messages }, context) => {
    const { messageId } = messages().byConversation[context.conversationId]!.rows[0]!;
    for (const emoji of ['👍', '🔥', '🎉']) {
      await messages().setReaction(context.conversationId, messageId!, emoji);
    }
    await messages().resyncActiveConversation(context);
    await messages().openConversation(context);
  }, withBoris);
  expect(await readReactions(anna.client)).toEqual(['🎉']);
  await setSwitches({ failNext: null });
  await dropConnections();
  await expect.poll(() => readReactions(boris.client)).toEqual(['🎉']);
  expect(await readReactions(anna.client)).toEqual(['🎉']);
});

test('an expired token is refreshed once, however many requests were rejected because of it', async () => {
  const { anna, boris } = people;
  await boris.client.kill();
  await people.server.control('DELETE', '/log');
  await people.server.control('POST', '/clock', { advanceMs: 3_600_000 });
  // Some requests are rejected only after others have succeeded with the new token.
  await setSwitches({ delayMs: 500, delayPath: '/conversations' });
  await anna.client.run(async ({ conversationsApi, list }) => {
    await Promise.all([
      list().syncFromServer(),
      conversationsApi.getConversations(true),
      conversationsApi.getSecretConversations(),
    ]);
  });
  const log = await people.server.control<{ requests: { path: string }[] }>('GET', '/log');
  expect(log.requests.filter(({ path }) => path === '/auth/refresh')).toHaveLength(1);
});
