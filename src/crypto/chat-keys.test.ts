import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ApiUser, callApi, signIn as signInDirectly } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import type { PublicDevice } from './key-envelopes';
import type { OutgoingEnvelope } from './message-envelopes';

type Person = Awaited<ReturnType<TestServer['createAccount']>>;
type Device = Awaited<ReturnType<typeof signIn>>;
/** A message as the server delivers it to the members of the chat. */
type Message = OutgoingEnvelope & { conversationId: string; senderId: string; senderDeviceId: string };

let server: TestServer;
let folders: string[];

beforeEach(async () => {
  server = await startServer();
  folders = [];
});
afterEach(async () => {
  await server.close();
  for (const folder of folders) rmSync(folder, { recursive: true, force: true });
});

/** Signs in on a separate device: reloads the modules with their own key store and database. */
async function signIn({ email, password }: Pick<Person, 'email' | 'password'>) {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-device-'));
  folders.push(folder);
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.resetModules();
  const { authService, revokeDeviceSession } = await import('@/api/auth-service');
  const { setAccessToken } = await import('@/session/secure-vault');
  const { getItem } = await import('@/platform/secure-store');
  const { setActiveAccountScope } = await import('@/core/account-scope');
  const { ensureDeviceRegistered } = await import('./device-registration');
  const accountKey = await import('./account-key');
  const chatKeys = await import('./chat-keys');
  const writingKeys = await import('./writing-keys');
  const { invalidateE2eState } = await import('./e2e-state');
  const keyBackup = await import('./key-backup');
  const { newVersionedKey, encryptKeyForDevices } = await import('./key-envelopes');
  const { createAccountClient } = await import('./account-client');
  const { deleteStoredPasswordKey, forgetPasswordKey } = await import('./password-keys');
  const envelopes = await import('./message-envelopes');
  const metadata = await import('./metadata');
  const keyStore = await import('./key-store');
  const { getConversation } = await import('@/api/conversations-api');

  const session = await authService.login({ email, password: password ?? '' });
  await setAccessToken(session.accessToken);
  setActiveAccountScope(session.user.id);
  const { deviceId } = await ensureDeviceRegistered();
  const bound = await authService.refresh({ refreshToken: session.refreshToken, deviceId });
  await setAccessToken(bound.accessToken);
  const userId = session.user.id;

  return {
    ...accountKey,
    ...chatKeys,
    ...writingKeys,
    invalidateE2eState,
    ...keyBackup,
    ...metadata,
    ...keyStore,
    revokeDeviceSession,
    deleteStoredPasswordKey,
    forgetPasswordKey,
    readStoredPasswordKey: () => getItem(keyStore.getItemName('unfinished_sign_in_v1')),
    newVersionedKey,
    encryptKeyForDevices,
    client: createAccountClient(),
    changePassword: authService.changePassword,
    async resetPassword(email: string, newPassword: string) {
      await authService.requestPasswordReset({ email });
      await authService.verifyEmail({ email, code: await server.getMailedCode(email) });
      await authService.resetPassword({ email, newPassword });
    },
    getConversation,
    userId,
    deviceId,
    setActiveAccountScope,
    async encrypt(conversationId: string, plaintext: string): Promise<Message> {
      const message = { conversationId, conversationType: 'direct' as const, keyVersion: 0, plaintext };
      const envelope = await envelopes.prepareOutgoingEnvelope({ ...message, senderId: userId });
      return { conversationId, senderId: userId, senderDeviceId: deviceId, ...envelope };
    },
    edit: ({ conversationId, ...original }: Message, plaintext: string) =>
      envelopes.prepareEditedCiphertext({
        conversationId,
        conversationType: 'direct',
        keyVersion: 0,
        plaintext,
        original,
      }),
    preview: envelopes.decodeKeyV2Preview,
    decrypt: (message: Message) =>
      envelopes.decodeIncomingEnvelope({ ...message, conversationType: 'direct' as const }),
  };
}

async function createPeople() {
  const people = [await server.createAccount(), await server.createAccount()] as const;
  const first = await signInDirectly(server, people[0], { device: false });
  const { body } = await first.call('POST', '/conversations/direct', { userId: people[1].userId });
  return { people, chat: body.conversation.id as string };
}

const waitForKeyBackup = ({ userId }: { userId: string }) =>
  vi.waitUntil(() => server.core.db.one('SELECT 1 FROM chat_key_backups WHERE userId = ?', userId));

test('two users with two devices each can read all messages of their chat', async () => {
  const { people, chat } = await createPeople();
  const devices: Device[] = [];
  for (const person of [...people, ...people]) devices.push(await signIn(person));
  const messages: Message[] = [];
  for (const [index, device] of devices.entries()) {
    messages.push(await device.encrypt(chat, `Письмо ${index}`));
  }
  expect(new Set(messages.map(({ messageHeader }) => messageHeader?.kid)).size).toBe(1);
  for (const device of devices) {
    for (const [index, message] of messages.entries()) {
      expect(await device.decrypt(message)).toEqual({ status: 'decoded', text: `Письмо ${index}` });
    }
  }
});

test('the first message shares its key without repeating requests made while it was being written', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  await anna.prefetchSendKey(chat, 10_000);
  const fetchSpy = vi.spyOn(globalThis, 'fetch');
  const message = await anna.encrypt(chat, 'Привет');
  const requestPaths = fetchSpy.mock.calls.map(([url]) => String(url).split(chat)[1]);
  fetchSpy.mockRestore();
  expect(requestPaths.filter(Boolean)).toEqual(['/key-envelopes', '/e2e/activate']);
  expect(await boris.decrypt(message)).toMatchObject({ text: 'Привет' });
});

test.each(['stays as it is', 'gets another member'])(
  'after a lost response everyone can read a first message whose key was created in advance, if the group %s',
  async (change) => {
    const { people } = await createPeople();
    const boris = await signIn(people[1]);
    const late = await signIn(await server.createAccount());
    const anna = await signIn(people[0]);
    const creator = await signInDirectly(server, people[0], { device: false });
    const group = { memberIds: [boris.userId] };
    const chat = (await callApi(creator, 'POST /conversations/group', group)).conversation.id;
    // The server rejects keys that leave out older devices.
    await server.control('POST', '/clock', { advanceMs: 61_000 });
    await anna.prefetchSendKey(chat, 10_000);
    const readers = [boris];
    if (change === 'gets another member') {
      await callApi(creator, `POST /conversations/${chat}/members`, { userId: late.userId });
      readers.push(late);
    }
    const { fetch } = globalThis;
    vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
      const response = await fetch(...request);
      if (String(request[0]).endsWith('/activate') && response.ok) throw new TypeError();
      return response;
    });
    await expect(anna.encrypt(chat, 'Привет')).rejects.toThrow();
    vi.unstubAllGlobals();
    const message = await anna.encrypt(chat, 'Привет');
    expect(message).toMatchObject({ keyVersion: 1 });
    for (const reader of readers) expect(await reader.decrypt(message)).toMatchObject({ text: 'Привет' });
  },
);

test('devices that create the first key at the same time end up with one key', async () => {
  const { people, chat } = await createPeople();
  const devices = [await signIn(people[0]), await signIn(people[1]), await signIn(people[1])];
  for (const device of devices) await device.prefetchSendKey(chat, 10_000);
  const messages = await Promise.all(devices.map((device) => device.encrypt(chat, 'Разом')));
  for (const device of devices) {
    for (const message of messages) expect(await device.decrypt(message)).toMatchObject({ text: 'Разом' });
  }
});

test('a new device that signs in with the password can read old messages while no other device is online', async () => {
  const { people, chat } = await createPeople();
  const old = await signIn(people[0]);
  await signIn(people[1]);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  // The first upload fails: the key must not count as backed up.
  server.core.switches.failNext = { count: 1, status: 503, method: 'POST', path: '/account-keys/chat-keys' };
  const message = await old.encrypt(chat, 'Старое');
  const alias = await old.encryptContactAlias('u9', 1, 'Сосед');
  const backups = () => server.core.db.all('SELECT 1 FROM chat_key_backups').length;
  while (backups() === 0) {
    vi.advanceTimersByTime(1000);
    await sleep(10);
  }
  vi.useRealTimers();

  const fresh = await signIn(people[0]);
  expect(await fresh.decrypt(message)).toEqual({ status: 'decoded', text: 'Старое' });
  expect(await fresh.decryptContactAlias('u9', alias)).toBe('Сосед');
  expect(await fresh.decryptContactAlias('u8', alias)).toBeNull();
  expect(await fresh.decryptContactNote('u9', alias)).toBeNull();
});

test.each([
  '/account-keys/chat-keys',
  '/conversations/{chat}/key-envelopes',
  '/devices/account-key',
  '/account-keys/archive',
])('a chat opened while %s fails is decrypted once the server responds', async (path) => {
  const { people, chat } = await createPeople();
  const old = await signIn(people[0]);
  await signIn(people[1]); // a chat gets a key once both users have a device
  const message = await old.encrypt(chat, 'Старое');
  await waitForKeyBackup(old);
  const fresh = await signIn(people[0]);
  const listener = vi.fn();
  fresh.onChatKeysChanged(listener);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const failure = { count: 2, status: 503, method: 'GET', path: path.replace('{chat}', chat) };
  server.core.switches.failNext = failure;
  expect(await fresh.decrypt(message)).toMatchObject({ status: 'missing_session' });
  await vi.waitFor(() => {
    vi.advanceTimersByTime(1000);
    expect(listener).toHaveBeenCalledWith(chat);
  });
  vi.useRealTimers();
  expect(await fresh.decrypt(message)).toEqual({ status: 'decoded', text: 'Старое' });
});

test('key requests to an unresponsive server back off', async () => {
  const { people, chat } = await createPeople();
  const old = await signIn(people[0]);
  await signIn(people[1]); // a chat gets a key once both users have a device
  const message = await old.encrypt(chat, 'Старое');
  await waitForKeyBackup(old);
  const fresh = await signIn(people[0]);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const path = '/account-keys/chat-keys';
  server.core.switches.failNext = { count: 1000, status: 503, method: 'GET', path };
  await fresh.decrypt(message);
  for (let seconds = 0; seconds < 600; seconds += 5) {
    vi.advanceTimersByTime(5000);
    await sleep(10);
  }
  vi.useRealTimers();
  const requestCount = 1000 - (server.core.switches.failNext?.count ?? 0);
  expect(requestCount).toBeLessThan(12);
});

test('a device that lacks a key receives it from another one', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const message = await anna.encrypt(chat, 'Привет');
  const late = await signIn(people[1]);
  const listener = vi.fn();
  late.onChatKeysChanged(listener);
  const requests = vi.spyOn(globalThis, 'fetch');
  expect(await late.withLocalKeysOnly(() => late.decrypt(message))).toMatchObject({
    status: 'missing_session',
  });
  expect(requests).not.toHaveBeenCalled();
  expect(await late.decrypt(message)).toMatchObject({ status: 'missing_session' });
  await boris.serviceKeyRequest(chat);
  await late.onE2eUpdated(chat);
  expect(listener).toHaveBeenCalledWith(chat);
  expect(await late.decrypt(message)).toMatchObject({ text: 'Привет' });
});

test('a device that lacks a requested key does not request it as well', async () => {
  const { people, chat } = await createPeople();
  const anna = await signIn(people[0]);
  await signIn(people[1]); // a chat gets a key once both users have a device
  await anna.encrypt(chat, 'Привет');
  const late = await signIn(people[1]);
  await late.serviceKeyRequest(chat);
  await sleep(100); // it would not wait for the response
  expect(server.core.db.all('SELECT 1 FROM chat_key_requests')).toEqual([]);
});

test('a device that lacked a requested key shares it with its next message', async () => {
  const { people, chat } = await createPeople();
  const old = await signIn(people[0]);
  await signIn(people[1]); // a chat gets a key once both users have a device
  await old.encrypt(chat, 'Привет');
  await waitForKeyBackup(old);
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  await anna.withLocalKeysOnly(() => anna.serviceKeyRequest(chat));
  const message = await anna.encrypt(chat, 'Я с новым телефоном');
  await vi.waitFor(async () => {
    await boris.onE2eUpdated(chat);
    expect(await boris.decrypt(message)).toMatchObject({ text: 'Я с новым телефоном' });
  });
});

test('a device without the password receives the account key soon after another device shares it', async () => {
  const person = await server.createAccount();
  const old = await signIn(person);
  const key = await old.getAccountKey();
  const fresh = await signIn(person);
  await fresh.deleteStoredPasswordKey();
  fresh.forgetPasswordKey();
  expect([await fresh.getAccountKey(), await fresh.getAccountKey()]).toEqual([null, null]);
  await old.serviceAccountKeyRequest();
  const hasEnvelope = () =>
    server.core.db.one('SELECT 1 FROM account_key_envelopes WHERE deviceId = ?', fresh.deviceId);
  await vi.waitUntil(hasEnvelope);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6000 }); // the key's state is cached for 5 s
  expect(await fresh.getAccountKey()).toEqual(key);
  vi.useRealTimers();
});

test('a device can read the account key whose sender has signed out since', async () => {
  const person = await server.createAccount();
  const [sender, lateDevice] = [await signIn(person), await signIn(person)];
  const key = await sender.getAccountKey();
  await sender.revokeDeviceSession(sender.deviceId);
  await lateDevice.deleteStoredPasswordKey();
  lateDevice.forgetPasswordKey();
  expect(await lateDevice.getAccountKey()).toEqual(key);
});

test('the account key is shared again if it cannot be verified because its sender was signed out', async () => {
  const person = await server.createAccount();
  const [sender, otherDevice, lateDevice] = [
    await signIn(person),
    await signIn(person),
    await signIn(person),
  ];
  const key = await sender.getAccountKey();
  expect(await otherDevice.getAccountKey()).toEqual(key);
  await sender.revokeDeviceSession(sender.deviceId);
  // As after an update from a version that did not store the sender's key.
  server.core.db.run('UPDATE account_key_envelopes SET senderSigningPublicKey = NULL');
  await lateDevice.deleteStoredPasswordKey();
  lateDevice.forgetPasswordKey();
  expect(await lateDevice.getAccountKey()).toBeNull();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6000 }); // the key's state is cached for 5 s
  await vi.waitFor(async () => {
    await otherDevice.serviceAccountKeyRequest();
    vi.setSystemTime(Date.now() + 6000);
    expect(await lateDevice.getAccountKey()).toEqual(key);
  });
  vi.useRealTimers();
});

test('a note about a contact is not encrypted in the older format because a request has failed', async () => {
  const device = await signIn(await server.createAccount());
  await device.getAccountKey(); // creates it
  server.core.switches.failNext = { count: 1, status: 503, method: 'GET', path: '/devices/account-key' };
  await expect(device.encryptContactNote('u9', 1, 'Код сейфа 4711')).rejects.toMatchObject({ status: 503 });
});

test('a password archive that could not be fetched is never replaced with a new account key', async () => {
  const person = await server.createAccount();
  const old = await signIn(person);
  const key = await old.getAccountKey();
  await vi.waitFor(async () => expect((await old.getPasswordBackupStatus()).enabled).toBe(true));
  await old.revokeDeviceSession(old.deviceId);

  const fresh = await signIn(person);
  server.core.switches.failNext = { count: 2, status: 503, method: 'GET', path: '/account-keys/archive' };
  await expect(fresh.getAccountKey()).rejects.toMatchObject({ status: 503 });
  // In the older format, the server operator could read the note.
  await expect(fresh.encryptContactNote('u9', 1, 'Код сейфа 4711')).rejects.toMatchObject({ status: 503 });
  expect(await fresh.getAccountKey()).toEqual(key);
});

test('no password-derived key stays on the device if the server keeps no archives', async () => {
  const person = await server.createAccount();
  const device = await signIn(person);
  const { readStoredPasswordKey } = device;
  // Kept until the account key is archived.
  await vi.waitFor(async () => expect(await readStoredPasswordKey()).toBeTruthy());
  server.core.switches.failNext = { count: 9, status: 404, method: 'GET', path: '/account-keys/archive' };
  expect(await device.getAccountKey()).toBeTruthy();
  await vi.waitFor(async () => expect(await readStoredPasswordKey()).toBeNull());
});

test('the account gets a new key if neither the archive nor any device has the old one', async () => {
  const person = await server.createAccount();
  const old = await signIn(person);
  expect(await old.getAccountKey()).toMatchObject({ keyVersion: 1 });
  await vi.waitFor(async () => expect((await old.getPasswordBackupStatus()).enabled).toBe(true));
  await old.revokeDeviceSession(old.deviceId);
  server.core.db.run('DELETE FROM account_archives');
  const fresh = await signIn(person);
  expect(await fresh.getAccountKey()).toMatchObject({ keyVersion: 2 });
});

test('notes stay readable if the server has lost the account key', async () => {
  const device = await signIn(await server.createAccount());
  const alias = await device.encryptContactAlias('u9', 1, 'Сосед');
  await device.waitForPasswordBackup();
  for (const table of ['account_keys', 'account_key_envelopes', 'account_archives'])
    server.core.db.run(`DELETE FROM ${table}`);
  await device.serviceAccountKeyRequest();
  expect(await device.decryptContactAlias('u9', alias)).toBe('Сосед');
  await device.waitForPasswordBackup();
  expect((await device.getPasswordBackupStatus()).enabled).toBe(true);
});

test('after a lost phone and a forgotten password, keys are backed up again as soon as the phone is signed out', async () => {
  const { people, chat } = await createPeople();
  const [lostPhone, friend] = [await signIn(people[0]), await signIn(people[1])];
  const message = await lostPhone.encrypt(chat, 'Старое');
  await waitForKeyBackup(lostPhone);
  expect(await friend.decrypt(message)).toMatchObject({ text: 'Старое' });
  const person = { email: people[0].email, password: 'Новый-Пароль-77' };
  await friend.resetPassword(person.email, person.password);

  const newPhone = await signIn(person);
  expect(await newPhone.backUpAccountKeyNow()).toBe(false);
  expect(await newPhone.isAccountKeyElsewhere()).toBe(true);
  await friend.serviceKeyRequest(chat);
  await vi.waitFor(async () => {
    await newPhone.onE2eUpdated(chat);
    expect(await newPhone.decrypt(message)).toMatchObject({ text: 'Старое' });
  });

  newPhone.setActiveAccountScope(null); // the app was restarted: only the key store has these keys
  newPhone.setActiveAccountScope(newPhone.userId);
  await newPhone.revokeDeviceSession(lostPhone.deviceId);
  server.core.switches.failNext = { count: 2, status: 503, method: 'GET', path: '/account-keys/chat-keys' };
  await newPhone.serviceAccountKeyRequest();
  expect(await newPhone.isAccountKeyElsewhere()).toBe(false);
  await vi.waitUntil(async () => {
    const key = await newPhone.getAccountKey();
    return server.core.db.one('SELECT 1 FROM chat_key_backups WHERE accountKeyId = ?', key?.kid ?? '');
  });

  const nextPhone = await signIn(person);
  expect(await nextPhone.decrypt(message)).toMatchObject({ text: 'Старое' });
  server.core.switches.failNext = { count: 1, status: 503, method: 'GET', path: '/account-keys/archive' };
  await expect(nextPhone.getPasswordBackupStatus()).rejects.toThrow();
});

test('after signing out and resetting a forgotten password, a user can write even if no one is online', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  await anna.encrypt(chat, 'Старое');
  await boris.revokeDeviceSession(boris.deviceId);
  const person = { email: people[1].email, password: 'Новый-Пароль-77' };
  await boris.resetPassword(person.email, person.password);
  expect(await (await signIn(person)).encrypt(chat, 'Новое')).toMatchObject({ keyVersion: 2 });
});

test.each([
  ['as soon as the device has it', true],
  ['when the password is changed', false],
])(
  'an archived key that is replaced by a newer one, %s, stays on the device',
  async (_title, isPasswordKnown) => {
    const person = await server.createAccount();
    const old = await signIn(person);
    const alias = await old.encryptContactAlias('u9', 1, 'Сосед');
    await vi.waitFor(async () => expect((await old.getPasswordBackupStatus()).enabled).toBe(true));
    const fresh = await signIn(person);
    if (!isPasswordKnown) {
      await fresh.deleteStoredPasswordKey();
      fresh.forgetPasswordKey();
    }
    // Another client created a second key without looking for the first.
    const path = `/devices/account-key?deviceId=${old.deviceId}`;
    const { devices } = await old.client.get<{ devices: PublicDevice[] }>(path);
    const key = old.newVersionedKey(2);
    const envelopes = await old.encryptKeyForDevices(`account:${old.userId}`, key, devices);
    await old.client.post('/devices/account-key/envelopes', { keyVersion: 2, keyId: key.kid, envelopes });
    expect(await fresh.getAccountKey()).toEqual(key);
    const passwords = { currentPassword: person.password ?? '', newPassword: 'Новый-Пароль-77' };
    if (!isPasswordKnown) await fresh.changePassword(passwords, person.email);
    await vi.waitUntil(() => server.core.db.one('SELECT 1 FROM account_archives WHERE keyVersion = 2'));
    expect(await fresh.decryptContactAlias('u9', alias)).toBe('Сосед');
  },
);

async function signInWithArchive() {
  const person = await server.createAccount();
  const app = await signIn(person);
  await app.getAccountKey();
  const isBackedUp = async () => (await app.getPasswordBackupStatus()).enabled;
  await vi.waitUntil(isBackedUp);
  const passwords = { currentPassword: person.password ?? '', newPassword: 'Новый-Пароль-77' };
  const changePassword = () => app.changePassword(passwords, person.email);
  return { app, isBackedUp, changePassword, person, passwords };
}

test('a password change does not delete the archive because a request has failed', async () => {
  const { isBackedUp, changePassword } = await signInWithArchive();
  server.core.switches.failNext = { count: 1, status: 503, path: '/devices/account-key' };
  await expect(changePassword()).rejects.toMatchObject({ status: 503 });
  expect(await isBackedUp()).toBe(true);
});

test('a password change on a device without the account key restores the key from the archive', async () => {
  const { app, person, passwords } = await signInWithArchive();
  const key = await app.getAccountKey();
  const device = await signIn(person);
  await device.deleteStoredPasswordKey(); // as after signing in with a QR code
  device.forgetPasswordKey();
  const mistyped = { ...passwords, currentPassword: 'Опечатка' };
  await expect(device.changePassword(mistyped, person.email)).rejects.toMatchObject({ status: 400 });
  expect(await device.getAccountKey()).toBeNull();
  await device.changePassword(passwords, person.email);
  const newDevice = await signIn({ ...person, password: passwords.newPassword });
  expect([await newDevice.getAccountKey(), await device.getAccountKey()]).toEqual([key, key]);
});

test('a password change on a device without the account key keeps the archive even if the request for the key is refused', async () => {
  const { app, person, passwords, isBackedUp } = await signInWithArchive();
  const key = await app.getAccountKey();
  const device = await signIn(person);
  await device.deleteStoredPasswordKey();
  device.forgetPasswordKey();
  server.core.switches.failNext = { count: 1, status: 403, path: '/devices/account-key' };
  await device.changePassword(passwords, person.email);
  expect(await isBackedUp()).toBe(true);
  const newDevice = await signIn({ ...person, password: passwords.newPassword });
  expect(await newDevice.getAccountKey()).toEqual(key);
});

test('the archive is written again after a password change that did not include it', async () => {
  const { app, isBackedUp, changePassword } = await signInWithArchive();
  server.core.switches.failNext = { count: 2, status: 403, method: 'GET' };
  await changePassword();
  expect(await isBackedUp()).toBe(false);
  await app.getAccountKey();
  await vi.waitUntil(isBackedUp);
  expect(await app.backUpAccountKeyNow()).toBe(true);
  app.forgetPasswordKey();
  expect(await app.backUpAccountKeyNow()).toBe(false);
});

test('a password change waits for a running backup, which still uses the previous password', async () => {
  const person = await server.createAccount();
  const app = await signIn(person);
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    if (request[1]?.method === 'PUT') await sleep(500);
    return fetch(...request);
  });
  const key = await app.getAccountKey();
  const passwords = { currentPassword: person.password ?? '', newPassword: 'Новый-Пароль-77' };
  await app.changePassword(passwords, person.email);
  await sleep(500);
  vi.unstubAllGlobals();
  const newDevice = await signIn({ ...person, password: passwords.newPassword });
  expect(await newDevice.getAccountKey()).toEqual(key);
});

test('an archive that another device has written with the previous password is replaced', async () => {
  const { app, changePassword, person, passwords } = await signInWithArchive();
  const key = await app.getAccountKey();
  const archive = server.core.db.one<{ n: string; c: string }>('SELECT n, c FROM account_archives')!;
  await changePassword();
  server.core.db.run('UPDATE account_archives SET n = ?, c = ?', archive.n, archive.c);
  await app.waitForPasswordBackup();
  const newDevice = await signIn({ ...person, password: passwords.newPassword });
  expect(await newDevice.getAccountKey()).toEqual(key);
});

test('a chat that had a key never falls back to the legacy format', async () => {
  const { people, chat } = await createPeople();
  const anna = await signIn(people[0]);
  expect(await anna.encrypt(chat, 'Привет')).toMatchObject({ cryptoFormat: 'STUB_V1', messageHeader: null });
  await signIn(people[1]);
  anna.invalidateE2eState(chat);
  expect(await anna.encrypt(chat, 'Привет')).toMatchObject({ cryptoFormat: 'KEY_V2', keyVersion: 1 });

  anna.invalidateE2eState(chat);
  server.core.switches.missing = ['/conversations'];
  await expect(anna.encrypt(chat, 'Привет')).rejects.toThrow('Ключ шифрования');
  expect(await anna.encrypt('chat-2', 'Привет')).toMatchObject({ cryptoFormat: 'STUB_V1' });
});

test('a device that knows of a chat’s key sends nothing unencrypted if it cannot get that key', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  await anna.encrypt(chat, 'Привет');
  const rejectNextStateRequest = () => {
    server.core.switches.failNext = { count: 1, status: 403, path: `/conversations/${chat}/e2e` };
  };
  rejectNextStateRequest();
  expect(await boris.encrypt(chat, 'Ответ')).toMatchObject({ cryptoFormat: 'STUB_V1' });
  await boris.getConversation(chat);
  rejectNextStateRequest();
  await expect(boris.encrypt(chat, 'Ответ')).rejects.toMatchObject({ status: 403 });
});

test('an edit is decrypted with the original header, and a photo includes a preview text for the notification', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const photo = { attachmentId: 'a1', keyB64: 'k', mime: 'image/jpeg' };
  const message = await anna.encrypt(chat, ` ATT1 ${JSON.stringify({ c: 'Море', a: [photo] })}`);
  expect(await boris.preview(message)).toBe('Море');
  expect((await anna.encrypt(chat, 'Текст')).messageHeader).not.toHaveProperty('pv');

  const ciphertext = await anna.edit(message, 'Горы');
  const stored = { ...message, ciphertext, messageHeader: JSON.stringify(message.messageHeader) };
  expect(await boris.decrypt(stored as unknown as Message)).toEqual({ status: 'decoded', text: 'Горы' });
  expect(await boris.decrypt({ ...message, senderId: boris.userId })).toMatchObject({ status: 'failed' });
});

test('all members can read titles, and a title cannot be used as a description', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const legacy = await anna.encryptGroupTitle(chat, 2, 'Дача');
  expect(legacy.metadataCryptoFormat).toBe('STUB_V1');
  await anna.encrypt(chat, 'Привет');
  anna.invalidateE2eState(chat);
  const encrypted = await anna.encryptGroupTitle(chat, 3, 'Дача');
  expect(encrypted.metadataCryptoFormat).toBe('KEY_V2');
  for (const { titleCiphertext } of [legacy, encrypted]) {
    expect(await boris.decryptGroupTitle(chat, titleCiphertext)).toBe('Дача');
  }
  expect(await boris.decryptGroupDescription(chat, encrypted.titleCiphertext)).toBeNull();
  expect(await boris.decryptGroupTitle(chat, 'Дача')).toBeNull();
});

test('keys created for one account are not stored for the next', async () => {
  const { people, chat } = await createPeople();
  const anna = await signIn(people[0]);
  await signIn(people[1]);
  server.core.switches.delayMs = 200;
  const fetchSpy = vi.spyOn(globalThis, 'fetch').mockClear();
  const sending = anna.encrypt(chat, 'Привет');
  const accountKeyRequest = anna.getAccountKey();
  await vi.waitFor(() => expect(fetchSpy).toHaveBeenCalledTimes(2), { interval: 5 });
  anna.setActiveAccountScope('another-user');
  await expect(sending).rejects.toThrow('account has changed');
  expect(await accountKeyRequest.catch(() => null)).toBeNull();
  expect(await anna.getE2eChatKey(chat, 1)).toBeNull();
  expect(await anna.getE2eChatKey('account', 1)).toBeNull();
  expect(await anna.hasDeviceKeys()).toBe(false);
});

test('a user who was offline can read a message whose sender has switched phones since', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const message = await anna.encrypt(chat, 'Старое');
  await waitForKeyBackup(anna);
  const fresh = await signIn(people[0]);
  await fresh.revokeDeviceSession(anna.deviceId);
  expect(await fresh.decrypt(message)).toMatchObject({ text: 'Старое' });
  expect(await boris.decrypt(message)).toMatchObject({ text: 'Старое' });

  // The old phone must not read new messages: the next message gets a new key, the same for two concurrent
  // senders.
  const messages = await Promise.all([fresh.encrypt(chat, 'Новое'), boris.encrypt(chat, 'Новое')]);
  expect(messages.map(({ keyVersion }) => keyVersion)).toEqual([2, 2]);
  for (const next of messages) {
    expect([await fresh.decrypt(next), await boris.decrypt(next)]).toMatchObject(
      Array(2).fill({ text: 'Новое' }),
    );
  }
});

test('a user can read what was written while they were signed out, even if its sender is offline', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  expect(await boris.decrypt(await anna.encrypt(chat, 'Раз'))).toMatchObject({ text: 'Раз' });
  await waitForKeyBackup(boris);
  await signIn(people[1]); // a device that is never used again
  await boris.revokeDeviceSession(boris.deviceId);
  await anna.onE2eUpdated(chat);
  const message = await anna.encrypt(chat, 'Два');
  await anna.revokeDeviceSession(anna.deviceId);
  expect(await (await signIn(people[1])).decrypt(message)).toMatchObject({ text: 'Два' });
});

/** Makes the server behave like one that does not name the signing keys of envelopes. */
const hideKeySenders = () =>
  server.core.db.run('UPDATE chat_key_envelopes SET senderSigningPublicKey = NULL');

test('the first message from a new phone can be read by users who did not know of that phone', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  expect(await boris.decrypt(await anna.encrypt(chat, 'Меняю телефон'))).toMatchObject({
    text: 'Меняю телефон',
  });
  const fresh = await signIn(people[0]);
  await fresh.revokeDeviceSession(anna.deviceId);
  const message = await fresh.encrypt(chat, 'Готово');
  hideKeySenders();
  expect(await boris.decrypt(message)).toMatchObject({ text: 'Готово' });
});

test('losing the connection while looking up a removed phone does not block the key from the new one', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  await anna.encrypt(chat, 'Меняю телефон');
  const fresh = await signIn(people[0]);
  await fresh.revokeDeviceSession(anna.deviceId);
  const message = await fresh.encrypt(chat, 'Готово');
  hideKeySenders();
  const { fetch } = globalThis;
  let requestCount = 0;
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    if (String(request[0]).endsWith('/e2e') && ++requestCount > 1) throw new TypeError();
    return fetch(...request);
  });
  const result = await boris.decrypt(message);
  vi.unstubAllGlobals();
  expect(result).toMatchObject({ text: 'Готово' });
});

const MESSAGE_KEY_PATHS = ['key-envelopes', 'e2e/activate'];
const TITLE_KEY_PATHS = ['e2e/slot/meta/envelopes', 'e2e/slot/meta/activate'];

/**
 * Acts as a modified client: activates a key that no one can decrypt. `victimIds` get an invalid envelope.
 */
async function activateInvalidKey(
  member: ApiUser,
  chat: string,
  [envelopesPath, activatePath]: string[],
  keyVersion: number,
  victimIds: string[] = [],
) {
  const keyId = randomBytes(16).toString('hex');
  const encryptedKey = JSON.stringify({ sd: member.deviceId });
  const envelopes = [member.deviceId, ...victimIds].map((deviceId) => ({ deviceId, encryptedKey }));
  await callApi(member, `POST /conversations/${chat}/${envelopesPath}`, { keyVersion, keyId, envelopes });
  await callApi(member, `POST /conversations/${chat}/${activatePath}`, { keyVersion, keyId });
}

test('a key that cannot be decrypted does not block a chat', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const attacker = await signInDirectly(server, people[1]);
  await anna.encrypt(chat, 'Привет');
  const victims = [anna.deviceId, boris.deviceId];
  await activateInvalidKey(attacker, chat, MESSAGE_KEY_PATHS, 2, victims);
  anna.invalidateE2eState(chat);
  const message = await anna.encrypt(chat, 'Ау');
  expect(message).toMatchObject({ keyVersion: 3 });
  expect(await boris.decrypt(message)).toMatchObject({ text: 'Ау' });

  await activateInvalidKey(attacker, chat, TITLE_KEY_PATHS, 1, victims);
  const { titleCiphertext } = await anna.encryptGroupTitle(chat, 1, 'Дача');
  expect(await boris.decryptGroupTitle(chat, titleCiphertext)).toBe('Дача');
});

test('a sender who does not receive the active key switches to a new one after 30 seconds', async () => {
  const { people, chat } = await createPeople();
  const anna = await signIn(people[0]);
  const attacker = await signInDirectly(server, people[1]);
  await activateInvalidKey(attacker, chat, MESSAGE_KEY_PATHS, 1);
  await expect(anna.encrypt(chat, 'Ау')).rejects.toThrow('Ключ шифрования');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31_000 });
  expect(await anna.encrypt(chat, 'Ау')).toMatchObject({ keyVersion: 2 });
  vi.useRealTimers();
});

test('a user who received an invalid envelope gets the key from another member', async () => {
  const { people } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const attacker = await signInDirectly(server);
  const group = { memberIds: [anna.userId, boris.userId] };
  const chat = (await callApi(attacker, 'POST /conversations/group', group)).conversation.id;
  const message = await anna.encrypt(chat, 'Привет');
  server.core.db.run(
    'UPDATE chat_key_envelopes SET encryptedKey = ? WHERE deviceId = ?',
    JSON.stringify({ sd: attacker.deviceId }),
    boris.deviceId,
  );
  expect(await boris.decrypt(message)).toMatchObject({ status: 'missing_session' });
  await vi.waitFor(async () => {
    await anna.serviceKeyRequest(chat);
    await boris.onE2eUpdated(chat);
    expect(await boris.decrypt(message)).toMatchObject({ text: 'Привет' });
  });
});

test('a key that could not be fetched is fetched again after reconnecting', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const message = await anna.encrypt(chat, 'Привет');
  server.core.switches.failNext = {
    count: 1,
    status: 503,
    method: 'GET',
    path: `/conversations/${chat}/key`,
  };
  expect(await boris.decrypt(message)).toMatchObject({ status: 'missing_session' });
  boris.resetKeyRequestDelays();
  expect(await boris.decrypt(message)).toMatchObject({ text: 'Привет' });
});

test('a key that cannot be stored on the device works until the app closes, and is fetched again afterwards', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const message = await anna.encrypt(chat, 'Привет');
  const full = new DOMException('no room', 'QuotaExceededError');
  const write = vi.spyOn(await import('@/platform/secure-store'), 'setItem').mockRejectedValue(full);
  expect(await boris.decrypt(message)).toMatchObject({ text: 'Привет' });
  expect(await boris.encrypt(chat, 'Ответ')).toMatchObject({ keyVersion: 1 });
  write.mockRestore();
  boris.setActiveAccountScope(null);
  boris.setActiveAccountScope(boris.userId);
  expect(await boris.getE2eChatKey(chat, 1)).toBeNull();
  expect(await boris.decrypt(message)).toMatchObject({ text: 'Привет' });
});
