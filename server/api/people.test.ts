import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { asDataUri, createSolidWebp } from '../../tests/helpers/solid-image';

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
beforeEach(async () => {
  server = await startServer();
  anna = await signIn(server, await server.createAccount({ username: 'anna_k', displayName: 'Анна Котова' }));
  boris = await signIn(
    server,
    await server.createAccount({ username: 'boris_l', displayName: 'Лунёв Борис Ян', phone: '+79001112233' }),
  );
});
afterEach(() => server.close());

async function search(user: ApiUser, text: string, more = '') {
  const value = encodeURIComponent(text);
  const path = `/users/search?email=${value}&username=${value}&name=${value}${more}`;
  return (await user.call('GET', path)).body.users.map(({ id }: { id: string }) => id);
}

test.each([
  ['лунев', true],
  ['БОРИС', true],
  ['борис ян', true],
  ['boris_l', true],
  ['boris_l@example.com', true],
  ['рис', false],
  ['boris_l@example.co', false],
  ['%', false],
])('searching for %s finds Boris: %s', async (text, isFound) => {
  expect(await search(anna, text)).toEqual(isFound ? [boris.id] : []);
});

test('privacy rules and blocks determine who can find and see a user', async () => {
  const loadProfile = async () =>
    (await anna.call('GET', '/users/by-username/BORIS_L/public-profile')).body.user;
  await boris.connect();
  expect(await loadProfile()).toMatchObject({ id: boris.id, email: '', phone: null, isOnline: true });
  await boris.call('POST', `/contacts/${anna.id}`);
  expect(await loadProfile()).toMatchObject({ phone: '+79001112233', birthday: '1990-05-17' });
  await boris.call('PATCH', '/users/me/privacy', { lastSeen: 'NOBODY', foundByPhone: 'NOBODY' });
  expect(await loadProfile()).toMatchObject({
    isOnline: false,
    lastSeenAt: null,
    lastSeenApprox: 'recently',
  });

  const matchPhone = async (phone: string) =>
    (await anna.call('POST', '/users/match-phones', { phones: [phone] })).body;
  expect(await matchPhone('79001112233')).toEqual({ matches: [] });
  await boris.call('PATCH', '/users/me/privacy', { foundByPhone: 'EVERYONE', lastSeen: 'EVERYONE' });
  expect(await matchPhone('79001112233')).toMatchObject({
    matches: [{ phoneNormalized: '79001112233', profile: { id: boris.id } }],
  });
  expect(await search(anna, 'x', '&phone=89001112233')).toEqual([boris.id]);

  expect(await loadProfile()).toMatchObject({ isOnline: true });
  await boris.call('POST', `/blocks/${anna.id}`);
  expect(await loadProfile()).toMatchObject({ isOnline: false, lastSeenAt: null });
  expect(await search(anna, 'boris')).toEqual([]);
  expect(await matchPhone('79001112233')).toEqual({ matches: [] });
  expect((await boris.call('GET', '/blocks')).body.users).toMatchObject([{ id: anna.id }]);
});

test('a number typed with "+81" is not mistaken for a Russian one that starts with 8', async () => {
  const { user } = (await boris.call('PATCH', '/users/me', { phone: '+81 3 1234 5678' })).body;
  expect(user).toMatchObject({ phone: '+81312345678', phoneVerified: false });
  server.core.db.run('UPDATE accounts SET phoneVerified = 1 WHERE id = ?', boris.id);
  const { matches } = (await anna.call('POST', '/users/match-phones', { phones: ['81312345678'] })).body;
  expect(matches).toMatchObject([{ phoneNormalized: '81312345678', profile: { id: boris.id } }]);
});

test('a large phone book is looked up in one request', async () => {
  const phones = Array.from({ length: 10_000 }, (_, index) => String(79001112233 + index));
  const { matches } = (await anna.call('POST', '/users/match-phones', { phones })).body;
  expect(matches).toMatchObject([{ phoneNormalized: '79001112233', profile: { id: boris.id } }]);
});

test('hiding an avatar takes effect immediately for users who are looking at it', async () => {
  await boris.call('POST', '/conversations/direct', { userId: anna.id });
  await anna.connect();
  await boris.call('PATCH', '/users/me/privacy', { profilePhoto: 'NOBODY' });
  const change = { event: 'person.changed', payload: { userId: boris.id } };
  await vi.waitFor(() => expect(anna.received).toContainEqual(change));
});

test('browsers keep avatars for offline use', async () => {
  await boris.call('PATCH', '/users/me', { avatar: asDataUri(createSolidWebp(9)) });
  const { user } = (await anna.call('GET', '/users/by-username/boris_l/public-profile')).body;
  expect((await fetch(user.avatarUrl)).headers.get('cache-control')).toContain('immutable');
});

test('contacts are sorted by username', async () => {
  const names = ['vera', 'Gleb', 'anton', 'kira', 'Dina'];
  for (const username of names) {
    const { userId } = await server.createAccount({ username });
    await anna.call('POST', `/contacts/${userId}`);
  }
  const { contacts } = (await anna.call('GET', '/contacts')).body;
  const usernames = contacts.map(({ username }: { username: string }) => username);
  expect(usernames).toEqual(['anton', 'Dina', 'Gleb', 'kira', 'vera']);
});

test('adding a contact twice succeeds, encrypted fields count their versions, and imported contacts can be removed together', async () => {
  const eva = await signIn(server);
  for (let time = 0; time < 2; time += 1) {
    expect((await anna.call('POST', `/contacts/${boris.id}`, { imported: true })).status).toBe(200);
  }
  await anna.call('POST', `/contacts/${eva.id}`, { imported: true });
  await anna.call('POST', `/contacts/${eva.id}`);
  expect((await anna.call('POST', `/contacts/${anna.id}`)).status).toBe(400);
  const setAlias = (aliasCiphertext: string | null) =>
    anna.call('PATCH', `/contacts/${eva.id}/alias`, { aliasCiphertext });
  expect((await setAlias('encrypted')).body).toEqual({ aliasCiphertext: 'encrypted', aliasVersion: 1 });
  expect((await setAlias(null)).body).toEqual({ aliasCiphertext: null, aliasVersion: 2 });
  expect((await anna.call('DELETE', '/contacts/imported')).body).toEqual({ removed: 1 });
  const { contacts } = (await anna.call('GET', '/contacts')).body;
  expect(contacts).toMatchObject([{ id: eva.id, aliasVersion: 2, noteVersion: 0 }]);
  expect(contacts).toHaveLength(1);

  const entries = [
    { phone: '2', nameCiphertext: 'b' },
    { phone: '1', nameCiphertext: 'a' },
  ];
  await anna.call('PUT', '/contacts/phonebook', { entries });
  await anna.call('PUT', '/contacts/phonebook', { entries: [] });
  expect((await anna.call('GET', '/contacts/phonebook')).body).toEqual({ entries });
  await anna.call('PUT', '/contacts/phonebook', { entries: [], allowEmpty: true });
  expect((await anna.call('GET', '/contacts/phonebook')).body).toEqual({ entries: [] });
});

test.each([
  ['the username of another user', 409, { username: 'BORIS_L' }],
  ['a username with a space', 400, { username: 'no spaces' }],
  ['an avatar on another server', 400, { avatar: 'https://tracker.example/a.png' }],
  ['an avatar with too many pixels', 400, { avatar: asDataUri(createSolidWebp(16_384)) }],
  [
    'an avatar with too many bytes',
    400,
    { avatar: asDataUri(Buffer.concat([createSolidWebp(9), Buffer.alloc(120_000)])) },
  ],
  ['the birthday of a small child', 400, { birthday: '2020-01-01' }],
  ['a date that does not exist', 400, { birthday: '1999-02-30' }],
  ['an empty name', 400, { displayName: ' ' }],
  ['texts with line breaks', 200, { displayName: ' Аня\n\nи Борис', birthday: '', bio: 'о\nсебе' }],
])('changing the profile to %s returns %i', async (_what, status, change) => {
  const response = await anna.call('PATCH', '/users/me', change);
  expect(response.status).toBe(status);
  if (status === 200)
    expect(response.body.user).toMatchObject({ displayName: 'Аня и Борис', birthday: null, bio: 'о\nсебе' });
});

test('the phrase for hidden chats is stored as a hash and requires a mailed code', async () => {
  const path = '/spaces/visibility/hidden-chats';
  const verifier = { kdf: { alg: 'argon2id' }, hash: 'h' };
  const { requestId } = (await anna.call('POST', `${path}/request-code`)).body;
  const confirm = (user: ApiUser, code: string) =>
    user.call('POST', `${path}/confirm`, { requestId, code, verifier });
  const code = await server.getMailedCode(anna.email);
  expect((await confirm(boris, code)).body.errorCode).toBe('SPACE_VISIBILITY_REQUEST_NOT_FOUND');
  expect((await confirm(anna, code)).status).toBe(204);
  expect((await anna.call('GET', '/users/me/hidden-chats')).body).toEqual({ verifier });
  expect((await confirm(anna, code)).body.errorCode).toBe('SPACE_VISIBILITY_REQUEST_NOT_FOUND');
});

test('a deleted account goes offline, hands over its groups and remains in direct chats', async () => {
  const group = { memberIds: [boris.id] };
  const smallGroupId = (await anna.call('POST', '/conversations/group', group)).body.conversation.id;
  const groupId = (await anna.call('POST', '/conversations/group', group)).body.conversation.id;
  const eva = await signIn(server);
  await anna.call('POST', `/conversations/${groupId}/members`, { userId: eva.id });
  await anna.call('PATCH', `/conversations/${groupId}/members/${eva.id}/role`, { role: 'ADMIN' });
  const directChat = (await anna.call('POST', '/conversations/direct', { userId: boris.id })).body
    .conversation;
  await boris.call('POST', '/conversations/direct', { userId: anna.id });
  await boris.call('POST', `/contacts/${anna.id}`);
  await boris.connect();
  await anna.connect();
  await boris.nextEvent('presence.online');
  await anna.call('PATCH', '/users/me', { bio: 'Люблю горы' });
  await anna.call('POST', '/users/me/delete/request');
  const code = await server.getMailedCode(anna.email);
  expect((await anna.call('POST', '/users/me/delete/confirm', { code })).status).toBe(204);
  expect(await boris.nextEvent('presence.offline')).toMatchObject({ lastSeenApprox: 'long_ago' });
  await boris.nextEvent('contacts.changed');
  expect((await eva.call('GET', `/conversations/${groupId}`)).body.conversation).toMatchObject({
    myRole: 'OWNER',
  });
  // Its messages remain, so clients still load the profile of their author.
  const deletedProfile = {
    displayName: 'Удалённый аккаунт',
    username: null,
    bio: null,
    readinessReason: 'DELETED',
  };
  expect((await boris.call('GET', `/users/${anna.id}/public-profile`)).body.user).toMatchObject(
    deletedProfile,
  );
  const { conversations } = (await boris.call('GET', '/conversations')).body;
  expect(conversations).toHaveLength(3);
  expect(conversations).toContainEqual(
    expect.objectContaining({ id: smallGroupId, myRole: 'OWNER', memberCount: 1 }),
  );
  expect(conversations).toContainEqual(
    expect.objectContaining({
      participant: expect.objectContaining({ username: null, messagingReady: false }),
    }),
  );
  const message = { clientMessageId: randomUUID(), ciphertext: 'x', cryptoFormat: 'STUB_V1' };
  const response = await boris.call('POST', `/conversations/${directChat.id}/messages`, message);
  expect(response.body.reason).toBe('DELETED');
});
