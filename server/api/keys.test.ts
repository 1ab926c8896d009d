import { randomBytes } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ApiUser, callApi, newDeviceKeys, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
beforeEach(async () => {
  server = await startServer();
  anna = await signIn(server);
  boris = await signIn(server);
});
afterEach(() => server.close());

const newKeyId = () => randomBytes(16).toString('hex');

function createEnvelopes(keyVersion: number, keyId: string, sender: ApiUser, ...receivers: ApiUser[]) {
  const envelopes = receivers.map(({ deviceId }) => ({
    deviceId,
    encryptedKey: JSON.stringify({ sd: sender.deviceId, c: keyId }),
  }));
  return { keyVersion, keyId, envelopes };
}

async function openDirectChat() {
  return (await anna.call('POST', '/conversations/direct', { userId: boris.id })).body.conversation
    .id as string;
}

async function activateFirstKey(chatId: string, keyId = newKeyId()) {
  await anna.call(
    'POST',
    `/conversations/${chatId}/key-envelopes`,
    createEnvelopes(1, keyId, anna, anna, boris),
  );
  const response = await anna.call('POST', `/conversations/${chatId}/e2e/activate`, { keyVersion: 1, keyId });
  expect(response.status).toBe(204);
  return keyId;
}

const post = (user: ApiUser, chatId: string, message: object) =>
  user.call('POST', `/conversations/${chatId}/messages`, {
    clientMessageId: newKeyId(),
    ciphertext: 'x',
    senderDeviceId: user.deviceId,
    ...message,
  });
const withKey = (keyVersion: number, keyId: string) => ({
  cryptoFormat: 'KEY_V2',
  keyVersion,
  messageHeader: { v: 2, kv: keyVersion, kid: keyId, k: 'k' },
});

test('when two devices create a chat key at the same time, one wins and both end up with the same key', async () => {
  const chatId = await openDirectChat();
  const loadKeyState = async () => (await boris.call('GET', `/conversations/${chatId}/e2e`)).body;
  expect(await loadKeyState()).toMatchObject({ keyVersion: null, eligible: true, rotationNeeded: false });
  await boris.connect();

  const [annasKeyId, otherKeyId] = [newKeyId(), newKeyId()];
  await anna.call(
    'POST',
    `/conversations/${chatId}/key-envelopes`,
    createEnvelopes(1, annasKeyId, anna, anna, boris),
  );
  await boris.call(
    'POST',
    `/conversations/${chatId}/key-envelopes`,
    createEnvelopes(1, otherKeyId, boris, anna, boris),
  );
  const activate = (user: ApiUser, keyId: string) =>
    user.call('POST', `/conversations/${chatId}/e2e/activate`, { keyVersion: 1, keyId });
  expect((await activate(anna, newKeyId())).status).toBe(400);
  expect((await activate(anna, annasKeyId)).status).toBe(204);
  expect((await activate(boris, otherKeyId)).status).toBe(409);
  expect((await activate(anna, annasKeyId)).status).toBe(204);

  expect(await boris.nextEvent('conversation.e2e_updated')).toEqual({ conversationId: chatId });
  expect(await loadKeyState()).toMatchObject({ keyVersion: 1, keyId: annasKeyId });
  const path = `/conversations/${chatId}/key-envelopes/mine?deviceId=${boris.deviceId}`;
  expect((await boris.call('GET', path)).body.envelopes).toMatchObject([
    { keyVersion: 1, keyId: annasKeyId, slot: '' },
  ]);
  const { conversation } = (await boris.call('GET', `/conversations/${chatId}`)).body;
  expect(conversation.e2eKeyVersion).toBe(1);
});

test('a chat with a key accepts only messages encrypted with the newest one', async () => {
  const chatId = await openDirectChat();
  const keyId = newKeyId();
  expect((await post(anna, chatId, withKey(1, keyId))).body.message).toBe('E2E_NOT_ACTIVE');
  await activateFirstKey(chatId, keyId);
  expect((await post(anna, chatId, { cryptoFormat: 'STUB_V1' })).body.message).toBe('E2E_REQUIRED');
  expect((await post(anna, chatId, withKey(1, keyId))).status).toBe(200);

  // The lost device may have the key from the backup, even without an envelope.
  const lostDevice = await signIn(server, boris);
  await boris.call('DELETE', `/devices/${lostDevice.deviceId}`);
  expect((await anna.call('GET', `/conversations/${chatId}/e2e`)).body.rotationNeeded).toBe(true);
  expect((await post(anna, chatId, withKey(1, keyId))).body.message).toBe('E2E_REQUIRED');
  const nextKeyId = newKeyId();
  await anna.call(
    'POST',
    `/conversations/${chatId}/key-envelopes`,
    createEnvelopes(2, nextKeyId, anna, anna, boris),
  );
  await anna.call('POST', `/conversations/${chatId}/e2e/activate`, { keyVersion: 2, keyId: nextKeyId });
  expect((await post(boris, chatId, withKey(2, nextKeyId))).status).toBe(200);
});

test('a chat keeps its key when a member’s device signs out or exceeds the limit', async () => {
  const chatId = await openDirectChat();
  await activateFirstKey(chatId);
  const laptop = await signIn(server, boris);
  await laptop.call('DELETE', `/devices/${laptop.deviceId}`);
  for (let count = 0; count < 20; count++) await signIn(server, boris);
  const { rotationNeeded } = await callApi(anna, `GET /conversations/${chatId}/e2e`);
  expect(rotationNeeded).toBe(false);
});

test('a member who leaves a group has no key for later messages', async () => {
  const group = { memberIds: [boris.id] };
  const chatId = (await anna.call('POST', '/conversations/group', group)).body.conversation.id;
  const keyId = await activateFirstKey(chatId);
  expect((await post(anna, chatId, withKey(1, keyId))).status).toBe(200);
  await boris.call('DELETE', `/conversations/${chatId}/members/${boris.id}`);
  expect((await post(anna, chatId, withKey(1, keyId))).body.message).toBe('E2E_REQUIRED');
});

test('a new member gets the keys that scheduled messages still need, but no older ones', async () => {
  const { conversation } = await callApi(anna, 'POST /conversations/group', { memberIds: [boris.id] });
  const chat = `/conversations/${conversation.id}`;
  for (const keyVersion of [1, 2, 3]) {
    const keyId = newKeyId();
    await callApi(anna, `POST ${chat}/key-envelopes`, createEnvelopes(keyVersion, keyId, anna, anna, boris));
    await callApi(anna, `POST ${chat}/e2e/activate`, { keyVersion, keyId });
    const message = { ...withKey(keyVersion, keyId), clientMessageId: newKeyId(), ciphertext: 'x' };
    const time = { trigger: 'AT_TIME', scheduledAt: server.core.clock.iso(3_600_000) };
    if (keyVersion === 2) await callApi(anna, `POST ${chat}/scheduled-messages`, { ...message, ...time });
  }
  const vera = await signIn(server);
  await callApi(anna, `POST ${chat}/members`, { userId: vera.id });
  const { devices } = await callApi(anna, `GET ${chat}/e2e`);
  expect(devices).toContainEqual(
    expect.objectContaining({ deviceId: vera.deviceId, missingVersions: [2, 3] }),
  );
});

test('a new device requests the keys it lacks and is notified when it has them', async () => {
  const chatId = await openDirectChat();
  const keyId = await activateFirstKey(chatId);
  await anna.connect();
  const laptop = await signIn(server, boris);
  expect(await anna.nextEvent('conversation.e2e_key_needed')).toEqual({ conversationId: chatId });
  const { devices } = (await anna.call('GET', `/conversations/${chatId}/e2e`)).body;
  expect(devices).toContainEqual(
    expect.objectContaining({ deviceId: laptop.deviceId, missingVersions: [1] }),
  );
  expect(devices).toContainEqual(expect.objectContaining({ deviceId: boris.deviceId, missingVersions: [] }));
  await laptop.connect();
  await anna.call('POST', `/conversations/${chatId}/key-envelopes`, createEnvelopes(1, keyId, anna, laptop));
  expect(await laptop.nextEvent('conversation.e2e_updated')).toEqual({ conversationId: chatId });
});

test('a device that connected before it was registered is notified of its first keys', async () => {
  const chatId = await openDirectChat();
  const keyId = await activateFirstKey(chatId);
  const laptop = await signIn(server, boris, { device: false });
  await laptop.connect();
  await laptop.registerDevice();
  await anna.call('POST', `/conversations/${chatId}/key-envelopes`, createEnvelopes(1, keyId, anna, laptop));
  expect(await laptop.nextEvent('conversation.e2e_updated')).toEqual({ conversationId: chatId });
});

test('if no device that received the key is connected, devices that may have it from a backup are asked for it', async () => {
  const chatId = await openDirectChat();
  await activateFirstKey(chatId);
  const laptop = await signIn(server, anna);
  await laptop.connect();
  await signIn(server, boris);
  expect(await laptop.nextEvent('conversation.e2e_key_needed')).toEqual({ conversationId: chatId });
});

test('a device that was offline receives each unanswered key request once', async () => {
  const chatId = await openDirectChat();
  const keyId = await activateFirstKey(chatId);
  const laptop = await signIn(server, anna);
  await boris.call('POST', `/conversations/${chatId}/e2e/request-key`, { deviceId: boris.deviceId });
  await anna.connect();
  expect(await anna.nextEvent('conversation.e2e_key_needed')).toEqual({ conversationId: chatId });
  anna.disconnect();
  await anna.connect();
  await anna.call('POST', `/conversations/${chatId}/key-envelopes`, createEnvelopes(1, keyId, anna, boris));
  await laptop.connect();
  await post(boris, chatId, withKey(1, keyId));
  for (const device of [anna, laptop]) {
    await device.nextEvent('message.new');
    expect(device.received.map(({ event }) => event)).not.toContain('conversation.e2e_key_needed');
  }
});

test('a key request stays open if the device has only received an older key', async () => {
  const chatId = await openDirectChat();
  const path = `/conversations/${chatId}`;
  const [firstKeyId, nextKeyId] = [await activateFirstKey(chatId), newKeyId()];
  await callApi(anna, `POST ${path}/key-envelopes`, createEnvelopes(2, nextKeyId, anna, anna));
  await callApi(anna, `POST ${path}/e2e/activate`, { keyVersion: 2, keyId: nextKeyId });
  await callApi(boris, `POST ${path}/e2e/request-key`, { deviceId: boris.deviceId });
  await callApi(anna, `POST ${path}/key-envelopes`, createEnvelopes(1, firstKeyId, anna, boris));
  await anna.connect();
  expect(await anna.nextEvent('conversation.e2e_key_needed')).toEqual({ conversationId: chatId });
});

test('repeated key requests from one device are throttled', async () => {
  const chatId = await openDirectChat();
  await activateFirstKey(chatId);
  await anna.connect();
  const requestKey = () =>
    boris.call('POST', `/conversations/${chatId}/e2e/request-key`, { deviceId: boris.deviceId });
  for (let count = 0; count < 10; count += 1) await Promise.all(Array.from({ length: 10 }, requestKey));
  await anna.nextEvent('conversation.e2e_key_needed');
  expect(anna.received.length).toBeLessThan(50);
});

test('keys go only to devices of members, and cannot be sent in the name of another device', async () => {
  const chatId = await openDirectChat();
  const keyId = await activateFirstKey(chatId);
  const eve = await signIn(server);
  const path = `/conversations/${chatId}/key-envelopes`;
  expect((await anna.call('POST', path, createEnvelopes(1, keyId, anna, eve))).status).toBe(403);
  expect((await anna.call('POST', path, createEnvelopes(1, keyId, boris, anna))).status).toBe(404);
  expect((await anna.call('POST', path, createEnvelopes(1, newKeyId(), anna, boris))).status).toBe(409);
  expect((await anna.call('POST', path, createEnvelopes(3, keyId, anna, boris))).status).toBe(400);
  for (const call of ['e2e', `key-envelopes/mine?deviceId=${eve.deviceId}`, 'e2e/slot/meta']) {
    const { status, body } = await eve.call('GET', `/conversations/${chatId}/${call}`);
    expect(status).toBe(404);
    expect(body.message).not.toMatch(/^Cannot GET/); // clients would disable encryption
  }
  expect(
    (await eve.call('POST', `/conversations/${chatId}/e2e/activate`, { keyVersion: 2, keyId })).status,
  ).toBe(404);
});

test('a key becomes active only once every known device that can receive it has an envelope', async () => {
  const chatId = await openDirectChat();
  const keyId = newKeyId();
  const activate = () => anna.call('POST', `/conversations/${chatId}/e2e/activate`, { keyVersion: 1, keyId });
  const envelopes = (...receivers: ApiUser[]) =>
    anna.call(
      'POST',
      `/conversations/${chatId}/key-envelopes`,
      createEnvelopes(1, keyId, anna, ...receivers),
    );
  // Its public key is invalid: nothing can be encrypted for it, so it needs no envelope.
  const brokenDevice = await signIn(server, boris, { device: false });
  await brokenDevice.registerDevice({
    ...newDeviceKeys(),
    identityPublicKey: Buffer.alloc(32).toString('base64'),
  });
  server.core.clock.advance(61_000); // the devices no longer count as new
  await envelopes(anna);
  expect((await activate()).status).toBe(409);
  await signIn(server, boris); // too new for the creator of the key to know about
  await envelopes(boris);
  expect((await activate()).status).toBe(204);
});

test('a member cannot spoil a key that another member encrypted for someone who is away', async () => {
  const eve = await signIn(server);
  const group = { memberIds: [boris.id, eve.id] };
  const chatId = (await anna.call('POST', '/conversations/group', group)).body.conversation.id;
  const keyId = await activateFirstKey(chatId);
  const sendEnvelope = (sender: ApiUser, content: string) =>
    sender.call('POST', `/conversations/${chatId}/key-envelopes`, {
      keyVersion: 1,
      keyId,
      envelopes: [
        { deviceId: boris.deviceId, encryptedKey: JSON.stringify({ sd: sender.deviceId, c: content }) },
      ],
    });
  const loadEnvelopeContents = async () => {
    const path = `/conversations/${chatId}/key-envelopes/mine?deviceId=${boris.deviceId}`;
    const { envelopes } = (await boris.call('GET', path)).body;
    return envelopes.map(({ encryptedKey }: { encryptedKey: string }) => JSON.parse(encryptedKey).c);
  };
  const rejectEnvelope = () =>
    boris.call('POST', `/conversations/${chatId}/e2e/request-key?unopened=${keyId}`, {
      deviceId: boris.deviceId,
    });
  expect((await sendEnvelope(eve, 'bad')).status).toBe(204);
  expect(await loadEnvelopeContents()).toEqual([keyId]);
  await sendEnvelope(anna, 'again');
  expect(await loadEnvelopeContents()).toEqual(['again']);

  // An envelope that cannot be decrypted is replaced, but not by its sender.
  await rejectEnvelope();
  expect(await loadEnvelopeContents()).toEqual([]);
  const { devices } = (await eve.call('GET', `/conversations/${chatId}/e2e`)).body;
  expect(devices).toContainEqual(expect.objectContaining({ deviceId: boris.deviceId, missingVersions: [1] }));
  await sendEnvelope(anna, 'again');
  expect(await loadEnvelopeContents()).toEqual([]);
  await sendEnvelope(eve, 'good');
  expect(await loadEnvelopeContents()).toEqual(['good']);
});

test('a user can create 50 keys per hour in a chat, and more only if the chat requires a new one', async () => {
  const chatId = await openDirectChat();
  await activateFirstKey(chatId);
  const createKey = async (keyVersion: number) => {
    const keyId = newKeyId();
    const envelopes = createEnvelopes(keyVersion, keyId, anna, anna, boris);
    await anna.call('POST', `/conversations/${chatId}/key-envelopes`, envelopes);
    return (await anna.call('POST', `/conversations/${chatId}/e2e/activate`, { keyVersion, keyId })).status;
  };
  for (let version = 2; version <= 51; version++) expect(await createKey(version)).toBe(204);
  expect(await createKey(52)).toBe(429);
  const lostDevice = await signIn(server, boris);
  await boris.call('DELETE', `/devices/${lostDevice.deviceId}`);
  expect(await createKey(52)).toBe(204); // this rotation is required
});

test('the key for titles is created by users who may change them', async () => {
  const createChat = async (isChannel: boolean) =>
    (await callApi(anna, 'POST /conversations/group', { memberIds: [boris.id], isChannel })).conversation.id;
  const [chatId, channelId] = [await createChat(false), await createChat(true)];
  const createKey = async (creator: ApiUser, keyVersion: number, id = chatId) => {
    const keyId = newKeyId();
    const path = `/conversations/${id}/e2e/slot/meta`;
    const response = await creator.call(
      'POST',
      `${path}/envelopes`,
      createEnvelopes(keyVersion, keyId, creator, anna, boris),
    );
    return response.status === 204
      ? (await creator.call('POST', `${path}/activate`, { keyVersion, keyId })).status
      : response.status;
  };
  expect(await createKey(boris, 1)).toBe(403);
  expect(await createKey(boris, 1, channelId)).toBe(403);
  expect(await createKey(anna, 1, channelId)).toBe(204);
  expect([await createKey(anna, 1), await createKey(anna, 2)]).toEqual([204, 204]);
  await anna.call('PATCH', `/conversations/${chatId}/metadata`, { topicsEnabled: true });
  expect(await createKey(boris, 3)).toBe(204);
});

test('the first device to create a version of the account key wins, and the others receive that key', async () => {
  const laptop = await signIn(server, anna);
  const [annasKeyId, otherKeyId] = [newKeyId(), newKeyId()];
  const path = '/devices/account-key/envelopes';
  expect((await anna.call('POST', path, createEnvelopes(2, annasKeyId, anna, anna))).status).toBe(409);
  expect((await anna.call('POST', path, createEnvelopes(1, annasKeyId, anna, anna))).status).toBe(204);
  expect((await laptop.call('POST', path, createEnvelopes(1, otherKeyId, laptop, laptop))).status).toBe(409);
  const loadKeyState = async () =>
    (await laptop.call('GET', `/devices/account-key?deviceId=${laptop.deviceId}`)).body;
  expect(await loadKeyState()).toMatchObject({ keyVersion: 1, keyId: annasKeyId, envelope: null });
  await anna.connect();
  await laptop.call('POST', '/devices/account-key/request', { deviceId: laptop.deviceId });
  await anna.nextEvent('account.key_needed');
  expect((await anna.call('POST', path, createEnvelopes(1, annasKeyId, anna, laptop))).status).toBe(204);
  expect(JSON.parse((await loadKeyState()).envelope)).toEqual({ sd: anna.deviceId, c: annasKeyId });
});

test('the chat key backup is paginated and contains each key once', async () => {
  const item = (keyVersion: number, c: string) => ({
    conversationId: 'chat',
    slot: '',
    keyVersion,
    keyId: newKeyId(),
    accountKeyId: newKeyId(),
    sealed: { n: 'n', c },
  });
  await anna.call('POST', '/account-keys/chat-keys', { items: [item(1, 'old'), item(2, 'b'), item(3, 'c')] });
  await anna.call('POST', '/account-keys/chat-keys', { items: [item(1, 'new')] });
  const contents: string[] = [];
  let next = '';
  do {
    const { body } = await anna.call('GET', `/account-keys/chat-keys?limit=2&after=${next}`);
    contents.push(...body.items.map(({ sealed }: { sealed: { c: string } }) => sealed.c));
    next = body.next;
  } while (next);
  expect(contents.sort()).toEqual(['b', 'c', 'new']);
  expect((await boris.call('GET', '/account-keys/chat-keys')).body).toEqual({ items: [] });
  const tooMany = Array.from({ length: 201 }, (_, index) => item(index + 1, 'x'));
  expect((await anna.call('POST', '/account-keys/chat-keys', { items: tooMany })).status).toBe(400);
});
