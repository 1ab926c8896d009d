import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startServer, type TestServer } from '../../tests/helpers/server';

type Person = Awaited<ReturnType<TestServer['createAccount']>>;
type Device = Awaited<ReturnType<typeof signIn>>;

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

/** A device of its own: the modules are loaded anew, with their own key store and database. */
async function signIn({ email, password }: Person) {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-device-'));
  folders.push(folder);
  vi.stubEnv('EXPO_PUBLIC_API_URL', server.url);
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.resetModules();
  const { authService } = await import('@/session/auth-service');
  const { setAccessToken } = await import('@/session/secure-vault');
  const { setActiveAccountScope } = await import('@/session/account-scope');
  const { ensureDeviceRegistered } = await import('./device-registration');
  const accountKey = await import('./account-key');
  const chatKeys = await import('./chat-keys');
  const keyBackup = await import('./key-backup');
  const envelopes = await import('./message-envelopes');
  const metadata = await import('./metadata');

  const session = await authService.login({ email, password });
  await setAccessToken(session.accessToken);
  setActiveAccountScope(session.user.id);
  const { deviceId } = await ensureDeviceRegistered();
  const bound = await authService.refresh({ refreshToken: session.refreshToken, deviceId });
  await setAccessToken(bound.accessToken);
  const userId = session.user.id;

  return {
    ...accountKey,
    ...chatKeys,
    ...keyBackup,
    ...metadata,
    userId,
    deviceId,
    setActiveAccountScope,
    async seal(conversationId: string, plaintext: string) {
      const message = { conversationId, conversationType: 'direct' as const, keyVersion: 0, plaintext };
      const envelope = await envelopes.prepareOutgoingEnvelope({ ...message, senderId: userId });
      return { conversationId, senderId: userId, senderDeviceId: deviceId, ...envelope };
    },
    open: (message: Message) =>
      envelopes.decodeIncomingEnvelope({ ...message, conversationType: 'direct' as const }),
  };
}
type Message = Awaited<ReturnType<Device['seal']>>;

/** A direct chat of the two, as far as keys are concerned. */
function openChat(...people: Person[]): string {
  const memberIds = people.map(({ userId }) => userId);
  Object.assign(server.core.directory, {
    chat: (id: string) => ({ id, kind: 'direct', isOpen: false }),
    memberIds: () => memberIds,
    mayWrite: (_id: string, userId: string) => memberIds.includes(userId),
    chatKeyChanged: () => {},
  });
  return 'chat-1';
}

async function createPeople() {
  const people = [await server.createAccount(), await server.createAccount()] as const;
  return { people, chat: openChat(...people) };
}

test('two people with two devices each read all messages of their chat', async () => {
  const { people, chat } = await createPeople();
  const devices: Device[] = [];
  for (const person of [...people, ...people]) devices.push(await signIn(person));
  const messages: Message[] = [];
  for (const [index, device] of devices.entries()) {
    messages.push(await device.seal(chat, `Письмо ${index}`));
  }
  expect(new Set(messages.map(({ messageHeader }) => messageHeader?.kid)).size).toBe(1);
  for (const device of devices) {
    for (const [index, message] of messages.entries()) {
      expect(await device.open(message)).toEqual({ status: 'decoded', text: `Письмо ${index}` });
    }
  }
});

test('devices that make the first key at the same moment end with one', async () => {
  const { people, chat } = await createPeople();
  const devices = [await signIn(people[0]), await signIn(people[1]), await signIn(people[1])];
  const messages = await Promise.all(devices.map((device) => device.seal(chat, 'Разом')));
  for (const device of devices) {
    for (const message of messages) expect(await device.open(message)).toMatchObject({ text: 'Разом' });
  }
});

test('a new device that signs in with the password reads old messages while nobody is online', async () => {
  const { people, chat } = await createPeople();
  const old = await signIn(people[0]);
  await signIn(people[1]);
  const message = await old.seal(chat, 'Старое');
  const alias = await old.encryptContactAlias('u9', 1, 'Сосед');
  const backups = () => server.core.db.all('SELECT 1 FROM chat_key_backups').length;
  await vi.waitFor(() => expect(backups()).toBe(1), { timeout: 6000 });

  const fresh = await signIn(people[0]);
  expect(await fresh.open(message)).toEqual({ status: 'decoded', text: 'Старое' });
  expect(await fresh.decryptContactAlias('u9', alias)).toBe('Сосед');
});

test('a device that lacks a key gets it from one that is asked', async () => {
  const { people, chat } = await createPeople();
  const [anna, boris] = [await signIn(people[0]), await signIn(people[1])];
  const message = await anna.seal(chat, 'Привет');
  const late = await signIn(people[1]);
  const announced = vi.fn();
  late.onChatKeysChanged(announced);
  expect(await late.open(message)).toMatchObject({ status: 'missing_session' });
  await boris.onE2eUpdated(chat);
  await boris.serviceKeyRequest(chat);
  await late.onE2eUpdated(chat);
  expect(announced).toHaveBeenCalledWith(chat);
  expect(await late.open(message)).toMatchObject({ text: 'Привет' });
});
