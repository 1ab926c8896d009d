import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { rotateChatKey } from '../../server/core/chat-keys.ts';
import { onlineUserIds } from '../../server/core/presence.ts';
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

const setSwitches = (changes: object) => people.server.control('PATCH', '/switches', changes);

/**
 * Sends Anna's app to the background, where it disconnects after 3 s. Waits until she appears offline.
 */
const takeAnnaOffline = async () => {
  await people.anna.client.run(({ appState }) => appState.setAppStateForTest('background'));
  await expect.poll(() => onlineUserIds(people.server.core).has(people.anna.id)).toBe(false);
};
const bringAnnaOnline = () => people.anna.client.run(({ appState }) => appState.setAppStateForTest('active'));

const signOut = (client: TestClient) => client.run(({ session }) => session().logout());

/** Lets Boris read the text, lose his device right after, and get a new one that is not signed in yet. */
async function readAndLoseDevice(text: string) {
  const { server, boris, withAnna } = people;
  await boris.client.waitForText(withAnna, text);
  await boris.client.close();
  boris.client = await TestClient.start(server.url);
}

beforeAll(async () => {
  people = await startTwoPeople();
});
afterAll(() => people?.close());

test('a new device can read a chat, even if the previous one was lost soon after it had received the key', async () => {
  const { anna, boris, server, withAnna, withBoris } = people;
  await disableLongTimers(boris.client); // the backup of the key must not wait for one
  await anna.client.sendText(withBoris, 'Код от подъезда 38');
  const listKeyBackups = () =>
    server.core.db.all('SELECT 1 FROM chat_key_backups WHERE userId = ?', boris.id);
  await boris.client.waitForText(withAnna, 'Код от подъезда 38');
  await vi.waitFor(() => expect(listKeyBackups()).toHaveLength(1));
  await readAndLoseDevice('Код от подъезда 38');
  await takeAnnaOffline();
  await boris.client.signIn(boris.email, boris.password);
  await boris.client.waitForText(withAnna, 'Код от подъезда 38');
  await bringAnnaOnline();
});

test('a device that returns after a password reset restores what only it can still decrypt', async () => {
  const { anna, boris, server } = people;
  const { id: conversationId } = await anna.client.run(({ conversationsApi }) =>
    conversationsApi.getSavedConversation(),
  );
  const savedMessages = { ...people.withBoris, conversationId, peerUserId: null };
  const isBackedUp = () =>
    server.core.db.one(
      `SELECT 1 FROM chat_key_backups JOIN account_keys ON accountKeyId = account_keys.keyId
        WHERE conversationId = ?`,
      conversationId,
    );
  await anna.client.sendText(savedMessages, 'Паспорт в комоде');
  await anna.client.run(async ({ contacts }, id) => {
    await contacts().add(id);
    await contacts().setAlias(id, 'Боря');
  }, boris.id);
  await expect.poll(isBackedUp).toBeTruthy();
  await signOut(anna.client);
  server.core.db.run('DELETE FROM account_archives WHERE userId = ?', anna.id); // as the reset does

  const newDevice = await TestClient.start(server.url);
  await newDevice.signIn(anna.email, anna.password);
  const hasArchive = () => server.core.db.one('SELECT 1 FROM account_archives WHERE userId = ?', anna.id);
  await expect.poll(hasArchive).toBeTruthy();
  await signOut(newDevice);
  expect(isBackedUp()).toBeFalsy();
  await anna.client.signIn(anna.email, anna.password);
  await expect.poll(isBackedUp).toBeTruthy();
  await anna.client.run(({ contacts }) => contacts().refresh());
  await newDevice.signIn(anna.email, anna.password);
  const readAlias = () =>
    newDevice.run(async ({ contacts }, id) => {
      await contacts().refresh();
      return contacts().contactsById[id]?.displayAlias;
    }, boris.id);
  await expect.poll(readAlias).toBe('Боря');
  await signOut(newDevice);
  await newDevice.close();
});

test.each([
  ['as soon as a member with its key is back online', false],
  ['when it is opened again, if that member hides their online status', true],
])('a chat whose key was lost can be read %s', async (_, hidesOnlineStatus) => {
  const { anna, boris, withAnna, withBoris } = people;
  await setSwitches({
    missing: ['/account-keys/chat-keys'],
    muteEvents: hidesOnlineStatus ? ['presence.online'] : [],
  });
  const text = `Код сменили ${hidesOnlineStatus}`;
  await anna.client.sendText(withBoris, text);
  await readAndLoseDevice(text);
  await takeAnnaOffline();
  await boris.client.signIn(boris.email, boris.password);
  await openChat(boris.client, withAnna);
  expect(await readShownTexts(boris.client, withAnna)).toContain('null'); // present, but still encrypted
  await bringAnnaOnline();
  if (hidesOnlineStatus) {
    await expect.poll(() => people.server.core.events.isConnected(anna.id)).toBe(true);
    await boris.client.run(({ messages }) => messages().setActiveConversation(null));
  }
  await boris.client.waitForText(withAnna, text);
});

test('a long history can be read and searched even if its key has arrived later', async () => {
  const { anna, boris, withAnna, withBoris } = people;
  await setSwitches({ missing: ['/account-keys/chat-keys'] });
  const texts = createNumberedTexts('Рейс', 150);
  await sendAll(anna.client, withBoris, texts);
  await readAndLoseDevice(texts.at(-1)!);
  await takeAnnaOffline();
  await boris.client.signIn(boris.email, boris.password);
  const countMatches = () =>
    boris.client.run(async ({ messages }, chat) => {
      let count = 0;
      const report = ({ length }: unknown[]) => (count = length);
      await messages().searchConversationHistory(chat, 'Рейс', report, { cancelled: false });
      return count;
    }, withAnna);
  expect(await countMatches()).toBe(0); // has fetched the whole history
  await bringAnnaOnline();
  await boris.client.waitForText(withAnna, texts.at(-1)!);
  await boris.client.run(({ messages }, chat) => messages().loadOlderHistory(chat), withAnna);
  await expect.poll(() => readShownTexts(boris.client, withAnna)).not.toContain('null');
  expect(await countMatches()).toBe(texts.length);
});

test('the chat list decrypts the last message once the server can return its key', async () => {
  const { anna, boris, withBoris, withAnna, server } = people;
  await anna.client.sendText(withBoris, 'Ключ под ковриком');
  await boris.client.close();
  boris.client = await TestClient.start(server.url);
  const path = `/conversations/${withAnna.conversationId}/key-envelopes`;
  await setSwitches({
    missing: ['/account-keys/chat-keys'],
    failNext: { count: 1000, status: 503, path, method: 'GET' },
  });
  await boris.client.signIn(boris.email, boris.password);
  const readPreview = () =>
    boris.client.run(({ list }, id) => {
      const chat = list().conversations.find(({ conversationId }) => conversationId === id);
      return chat?.lastPreviewText ?? chat?.lastPreviewStatus;
    }, withAnna.conversationId);
  await expect.poll(readPreview).toBe('missing_session');
  await setSwitches({ failNext: null });
  await server.control('POST', '/drop-connections', {});
  await expect.poll(readPreview).toBe('Ключ под ковриком');
});

test('a user who was offline can read a message whose sender has signed out since', async () => {
  const { anna, boris, server, withAnna, withBoris } = people;
  await takeAnnaOffline();
  rotateChatKey(server.core, withAnna.conversationId);
  await boris.client.sendText(withAnna, 'До завтра');
  await signOut(boris.client);
  await bringAnnaOnline();
  await anna.client.waitForText(withBoris, 'До завтра');
});

test('after a password reset, a new device gets the account key as soon as the previous one is back online', async () => {
  const { anna, server } = people;
  await takeAnnaOffline();
  server.core.db.run('DELETE FROM account_archives WHERE userId = ?', anna.id); // as the reset does
  const newDevice = await TestClient.start(server.url);
  await newDevice.signIn(anna.email, anna.password);
  const countDevicesWithKey = () =>
    server.core.db.all(
      'SELECT 1 FROM account_key_envelopes JOIN devices ON id = deviceId WHERE userId = ?',
      anna.id,
    ).length;
  expect(countDevicesWithKey()).toBe(1);
  await bringAnnaOnline();
  await expect.poll(countDevicesWithKey).toBe(2);
  await signOut(newDevice);
  await newDevice.close();
});
