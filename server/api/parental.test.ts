import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { type ApiUser, callApi, request, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { isAllowed } from './people-summaries.ts';

const TODAY = '2030-03-10T12:00:00.000Z';
const HOUR_MS = 3_600_000;

let server: TestServer;
let mother: ApiUser;
let child: ApiUser;
let friend: ApiUser;
beforeEach(async () => {
  server = await startServer({ now: () => Date.parse(TODAY) });
  mother = await signIn(server);
  child = await signIn(server, await server.createAccount({ username: 'katya_v', birthday: '2012-03-11' }));
  friend = await signIn(server);
});
afterEach(() => server.close());

/** Returns the error code, or "done". */
async function tryRequest(user: ApiUser, line: string, body?: object) {
  const [method, path] = line.split(' ');
  const response = await user.call(method!, path!, body);
  return response.status < 300 ? 'done' : response.body.message;
}

async function linkChild(guardian = mother) {
  await callApi(guardian, 'POST /parental/children/link/request-code', { email: child.email });
  const code = await server.getMailedCode(child.email);
  return (await callApi(guardian, 'POST /parental/children/link', { email: child.email, code })).child;
}
const setRules = (rules: object) => callApi(mother, `PATCH /parental/children/${child.id}/settings`, rules);
const loadApprovals = async () =>
  (await callApi(mother, `GET /parental/children/${child.id}/approvals`)).approvals as {
    id: string;
    status: string;
    direction: string;
    user: { id: string };
  }[];

const draft = () => ({ clientMessageId: randomUUID(), ciphertext: 'x', cryptoFormat: 'STUB_V1' });
async function tryWriteTo(from: ApiUser, to: ApiUser, spaceId?: string) {
  const opened = await from.call('POST', '/conversations/direct', { userId: to.id, spaceId });
  if (opened.status >= 300) return opened.body.message;
  return tryRequest(from, `POST /conversations/${opened.body.conversation.id}/messages`, draft());
}
async function becomeContacts(left: ApiUser, right: ApiUser) {
  await callApi(left, `POST /contacts/${right.id}`);
  await callApi(right, `POST /contacts/${left.id}`);
}

test('a child is registered with a code, a call and a mailed password, and is released at 18', async () => {
  const person = {
    email: 'lev@example.com',
    phone: '+7 912 000-00-01',
    username: 'lev_ivanov',
    displayName: 'Лев',
    birthday: '2012-03-11',
  };
  const register = (changes = {}) =>
    tryRequest(mother, 'POST /parental/children/register', { ...person, ...changes });
  expect(await register()).toBe('phone_not_verified');
  await callApi(mother, 'POST /auth/phone/request-call', person);
  await server.control('POST', '/phone-calls', { phone: person.phone });
  await callApi(mother, 'POST /auth/phone/verify', person);
  expect(await register()).toBe('email_not_verified');
  await callApi(mother, 'POST /auth/email/request-verification', person);
  const code = await server.getMailedCode(person.email);
  await callApi(mother, 'POST /auth/email/verify', { ...person, code });
  expect(await register({ birthday: '2012-03-10' })).toBe('child_too_old');
  expect(await register({ username: 'KATYA_V' })).toBe('nickname_taken');
  expect(await register()).toBe('done');

  const password = await server.getMailedCode(person.email);
  const login = await request(server, 'POST', '/auth/login', { email: person.email, password });
  const loadFamily = () => request(server, 'GET', '/parental/me', undefined, login.body.accessToken);
  expect((await loadFamily()).body).toMatchObject({ isChild: true, guardians: [{ id: mother.id }] });
  // Changing the date in the profile has no effect.
  await request(server, 'PATCH', '/users/me', { birthday: '1990-01-01' }, login.body.accessToken);
  await server.control('POST', '/clock', { advanceMs: 12 * HOUR_MS - 1 });
  await mother.refresh();
  expect((await callApi(mother, 'GET /parental/children')).children).toHaveLength(1);
  await server.control('POST', '/clock', { advanceMs: 1 });
  expect((await callApi(mother, 'GET /parental/children')).children).toEqual([]);
});

test('an account is linked with a code sent to its own email address, and is then controlled by its guardians', async () => {
  const tryRequestCode = (user: ApiUser, email: string) =>
    tryRequest(user, 'POST /parental/children/link/request-code', { email });
  expect(await tryRequestCode(mother, 'nobody@example.com')).toBe('user_not_found');
  expect(await tryRequestCode(mother, mother.email)).toBe('cannot_link_self');
  expect(await tryRequestCode(mother, friend.email)).toBe('child_too_old');
  expect(await tryRequestCode(friend, child.email)).toBe('done');
  const code = await server.getMailedCode(child.email);
  const stolen = { email: child.email, code };
  expect(await tryRequest(mother, 'POST /parental/children/link', stolen)).toBe('code expired');
  expect(await linkChild()).toMatchObject({
    user: { id: child.id, email: child.email },
    myRole: 'OWNER',
    settings: { messagesMode: 'APPROVAL', globalSpaceAllowed: true },
  });
  expect(await tryRequestCode(friend, child.email)).toBe('already_under_control');
  expect(await tryRequestCode(child, friend.email)).toBe('already_under_control');
  expect(await tryRequestCode(friend, mother.email)).toBe('child_is_guardian');

  const path = `/parental/children/${child.id}`;
  expect(await tryRequest(friend, `GET ${path}`)).toBe('no such child');
  await friend.connect();
  await callApi(mother, `POST ${path}/guardians`, { userIds: [friend.id] });
  const { message } = await friend.nextEvent('message.new');
  expect(message.systemNoticePayload.type).toBe('PARENTAL_GUARDIAN_ADDED');
  expect((await callApi(friend, `GET ${path}`)).child).toMatchObject({
    myRole: 'CO_GUARDIAN',
    guardians: [{ id: mother.id }, { id: friend.id }],
  });
  expect(await tryRequest(friend, `DELETE ${path}`)).toBe('only for the owner');
  expect(await tryRequest(friend, `DELETE ${path}/guardians/${mother.id}`)).toBe('only for the owner');
  expect(await tryRequest(mother, `DELETE ${path}/guardians/${mother.id}`)).toBe('the owner stays');
  await callApi(friend, `DELETE ${path}/guardians/${friend.id}`);
  expect(await tryRequest(friend, `GET ${path}`)).toBe('no such child');

  await callApi(mother, `POST ${path}/guardians`, { userIds: [friend.id] });
  await callApi(mother, 'POST /users/me/delete/request');
  await callApi(mother, 'POST /users/me/delete/confirm', { code: await server.getMailedCode(mother.email) });
  expect((await callApi(friend, `GET ${path}`)).child).toMatchObject({ myRole: 'OWNER', guardians: [{}] });
  await callApi(friend, `DELETE ${path}`);
  expect(await callApi(child, 'GET /parental/me')).toEqual({ isChild: false, guardians: [] });
  expect(await tryWriteTo(await signIn(server), child)).toBe('done');
});

test.each([
  {
    messagesMode: 'EVERYONE',
    toContact: 'done',
    fromContact: 'done',
    toStranger: 'done',
    fromStranger: 'done',
  },
  {
    messagesMode: 'APPROVAL',
    toContact: 'done',
    fromContact: 'done',
    toStranger: 'PARENTAL_CONTROL_RESTRICTED',
    fromStranger: 'PARENTAL_APPROVAL_PENDING',
  },
  {
    messagesMode: 'CONTACTS_ONLY',
    toContact: 'done',
    fromContact: 'done',
    toStranger: 'PARENTAL_SPACE_RESTRICTED',
    fromStranger: 'PRIVACY_MESSAGES_RESTRICTED',
  },
  {
    messagesMode: 'STRICT',
    toContact: 'PARENTAL_CONTROL_RESTRICTED',
    fromContact: 'PARENTAL_APPROVAL_PENDING',
    toStranger: 'PARENTAL_CONTROL_RESTRICTED',
    fromStranger: 'PARENTAL_APPROVAL_PENDING',
  },
])(
  'in mode $messagesMode, a child gets $toContact when writing to a contact, and $toStranger to a stranger',
  async (row) => {
    const { messagesMode, ...expectedResults } = row;
    await becomeContacts(child, friend);
    await linkChild();
    await setRules({ messagesMode });
    const stranger = await signIn(server);
    expect({
      toContact: await tryWriteTo(child, friend),
      fromContact: await tryWriteTo(friend, child),
      toStranger: await tryWriteTo(child, stranger),
      fromStranger: await tryWriteTo(stranger, child),
    }).toEqual(expectedResults);
    expect([await tryWriteTo(child, mother), await tryWriteTo(mother, child)]).toEqual(['done', 'done']);
    const canCall = (user: ApiUser) => isAllowed(server.core, 'calls', child.id, user.id, LEGACY_SPACE_ID);
    expect([friend, mother, stranger].map(canCall)).toEqual([true, true, false]);

    const approvals = (await loadApprovals()).map(({ direction, user }) => [direction, user.id]);
    const attempts = [
      { result: row.toContact, approval: ['OUTGOING', friend.id] },
      { result: row.fromContact, approval: ['INCOMING', friend.id] },
      { result: row.toStranger, approval: ['OUTGOING', stranger.id] },
      { result: row.fromStranger, approval: ['INCOMING', stranger.id] },
    ];
    const waitsForApproval = (result: string) =>
      result === 'PARENTAL_CONTROL_RESTRICTED' || result === 'PARENTAL_APPROVAL_PENDING';
    const expectedApprovals = attempts
      .filter(({ result }) => waitsForApproval(result))
      .map(({ approval }) => approval);
    expect(approvals).toEqual(expectedApprovals.toReversed());
  },
);

test('guardians are asked once, on the first attempt, and their decision applies to all kinds of messages', async () => {
  const chatId = (await callApi(friend, 'POST /conversations/direct', { userId: child.id })).conversation.id;
  const chat = `/conversations/${chatId}`;
  const old = (await callApi(friend, `POST ${chat}/messages`, draft())).message;
  await linkChild();
  await mother.connect();
  const socket = await friend.connect();
  socket.emit('typing.start', { conversationId: chatId });
  await callApi(friend, `GET ${chat}/e2e`);
  expect(await loadApprovals()).toEqual([]);

  const later = { trigger: 'AT_TIME', scheduledAt: server.core.clock.iso(HOUR_MS) };
  const tryAll = async () => {
    const tries: [string, object][] = [
      [`POST ${chat}/messages`, draft()],
      [`POST ${chat}/messages`, { ...draft(), forwardedFromSenderId: friend.id }],
      [`PATCH ${chat}/messages/${old.id}`, { ciphertext: 'y' }],
      [`POST ${chat}/scheduled-messages`, { ...draft(), ...later }],
      [`POST ${chat}/attachments`, { size: 1 }],
      [`PUT ${chat}/messages/${old.id}/reactions`, { emoji: '👍' }],
    ];
    return new Set(await Promise.all(tries.map(([line, body]) => tryRequest(friend, line, body))));
  };
  expect(await tryAll()).toEqual(new Set(['PARENTAL_APPROVAL_PENDING']));
  const notice = (await mother.nextEvent('message.new')).message.systemNoticePayload;
  expect(notice).toMatchObject({ type: 'PARENTAL_APPROVAL_REQUEST', actorUserId: friend.id });
  expect(await loadApprovals()).toMatchObject([{ id: notice.requestId, status: 'PENDING' }]);

  const decide = (user: ApiUser, decision: string) =>
    tryRequest(user, `POST /parental/approvals/${notice.requestId}/${decision}`, {});
  expect(await decide(child, 'approve')).toBe('no such request');
  await decide(mother, 'decline');
  expect(await tryAll()).toEqual(new Set(['PRIVACY_MESSAGES_RESTRICTED']));
  await decide(mother, 'approve');
  expect(await tryAll()).toEqual(new Set(['done']));
  expect(await tryWriteTo(child, friend)).toBe('done');
  await callApi(mother, `DELETE /parental/children/${child.id}/approvals/${friend.id}`);
  expect(await tryAll()).toEqual(new Set(['PARENTAL_APPROVAL_PENDING']));
  await server.control('POST', '/clock', { advanceMs: HOUR_MS });
  await friend.refresh();
  const { scheduled } = await callApi(friend, `GET ${chat}/scheduled-messages`);
  expect(scheduled).toMatchObject([{ sentCount: 0, failureReason: 'PARENTAL_APPROVAL_PENDING' }]);
});

test('a request that the guardians have declined is not reported to the child as pending', async () => {
  await linkChild();
  expect(await tryWriteTo(child, friend)).toBe('PARENTAL_CONTROL_RESTRICTED');
  const [approval] = await loadApprovals();
  await callApi(mother, `POST /parental/approvals/${approval!.id}/decline`);
  expect(await tryWriteTo(child, friend)).toBe('PARENTAL_SPACE_RESTRICTED');

  const addContact = () => tryRequest(child, `POST /contacts/${friend.id}`);
  expect(await addContact()).toBe('done');
  const [contactApproval] = await loadApprovals();
  await callApi(mother, `POST /parental/approvals/${contactApproval!.id}/decline`);
  expect(await addContact()).toBe('PARENTAL_SPACE_RESTRICTED');
});

test('a contact of a child waits for approval, whoever adds it, and is removed if the guardians change their minds', async () => {
  await linkChild();
  const pending = { pendingParentalApproval: true };
  expect(await callApi(child, `POST /contacts/${mother.id}`)).toEqual({});
  expect(await callApi(child, `POST /contacts/${friend.id}`)).toEqual(pending);
  expect(await callApi(friend, `POST /contacts/${child.id}`, { imported: true })).toEqual(pending);
  const [approval, ...others] = await loadApprovals();
  expect([approval!.direction, others]).toEqual(['CONTACT_ADD', []]);
  const countContacts = async () => [
    (await callApi(child, 'GET /contacts')).contacts.length,
    (await callApi(friend, 'GET /contacts')).contacts.length,
  ];
  expect(await countContacts()).toEqual([1, 0]);
  await callApi(mother, `POST /parental/approvals/${approval!.id}/approve`);
  expect(await countContacts()).toEqual([2, 1]);
  expect(await tryWriteTo(friend, child)).toBe('done');
  await child.connect();
  await callApi(mother, `DELETE /parental/children/${child.id}/approvals/${friend.id}`);
  await child.nextEvent('contacts.changed');
  expect(await countContacts()).toEqual([1, 0]);
  expect(await tryWriteTo(friend, child)).toBe('PARENTAL_APPROVAL_PENDING');
});

test("outside its guardians' space, a child can be invited only by them and is restricted by its settings", async () => {
  await linkChild();
  const [stranger, bot] = [
    await signIn(server),
    await server.createAccount({ username: 'word_of_day_bot', bot: {} }),
  ];
  const openGroup = async (user: ApiUser, spaceId?: string) => {
    const group = { memberIds: [child.id], spaceId };
    const { conversation } = await callApi(user, 'POST /conversations/group', group);
    const { token } = await callApi(user, `GET /conversations/${conversation.id}/invite-link`);
    return { ...conversation, accept: `POST /group-invite-links/${token}/accept` };
  };
  const strangersGroup = await openGroup(stranger);
  expect(strangersGroup.memberCount).toBe(1);
  const add = `POST /conversations/${strangersGroup.id}/members`;
  expect(await tryRequest(stranger, add, { userId: child.id })).toBe('PRIVACY_GROUP_INVITES_RESTRICTED');
  expect(await tryRequest(child, strangersGroup.accept)).toBe('PARENTAL_SPACE_RESTRICTED');
  await callApi(stranger, `PATCH /conversations/${strangersGroup.id}/metadata`, { isOpen: true });
  const countSuggestions = async (user: ApiUser) => [
    (await callApi(user, 'GET /conversations/open-groups')).conversations.length,
    (await callApi(user, 'GET /users/suggested-bots')).users.length,
  ];
  expect(await countSuggestions(friend)).toEqual([1, 1]);
  expect(await countSuggestions(child)).toEqual([0, 0]);
  const family = await openGroup(mother);
  expect(family.memberCount).toBe(2);

  const openApp = () =>
    tryRequest(child, 'POST /bot-platform/web-app/open', { botUserId: bot.userId, source: 'main' });
  expect(await openApp()).toBe('PARENTAL_SPACE_RESTRICTED');
  const spaceId = (await callApi(mother, 'POST /spaces', {})).id;
  const { token } = await callApi(mother, `GET /spaces/${spaceId}/invite-link`);
  for (const user of [stranger, child]) await callApi(user, `POST /space-invite-links/${token}/accept`);
  await callApi(mother, `POST /spaces/${spaceId}/members`, { userId: bot.userId });
  expect(await tryWriteTo(stranger, child, spaceId)).toBe('done');
  expect(await tryWriteTo(child, stranger, spaceId)).toBe('done');
  expect((await openGroup(stranger, spaceId)).memberCount).toBe(2);
  const tryOpenBotChat = (space?: string) =>
    tryRequest(child, 'POST /conversations/direct', { userId: bot.userId, spaceId: space });
  expect(await tryOpenBotChat(spaceId)).toBe('done');
  expect(await openApp()).toBe('done');
  expect(await countSuggestions(child)).toEqual([0, 1]);
  expect(await tryOpenBotChat()).toBe('PARENTAL_SPACE_RESTRICTED');

  const say = `POST /conversations/${family.id}/messages`;
  expect(await tryRequest(child, say, draft())).toBe('done');
  await setRules({ globalSpaceAllowed: false, messagesMode: 'EVERYONE' });
  expect(await tryRequest(child, say, draft())).toBe('PARENTAL_SPACE_RESTRICTED');
  expect(await tryWriteTo(child, friend)).toBe('PARENTAL_SPACE_RESTRICTED');
  expect(await tryWriteTo(friend, child)).toBe('PRIVACY_MESSAGES_RESTRICTED');
  expect(await tryWriteTo(child, mother)).toBe('done');
});

test('six privacy settings of a child are locked until parental control ends, which restores its own values', async () => {
  await callApi(child, 'PATCH /users/me/privacy', { messages: 'NOBODY', phone: 'EVERYONE' });
  await linkChild();
  const locked = { phone: 'CONTACTS', messages: 'CONTACTS', groupInvites: 'NOBODY' };
  expect((await callApi(child, 'GET /users/me/privacy')).privacy).toMatchObject(locked);
  expect((await callApi(friend, `GET /users/${child.id}/public-profile`)).user.phone).toBeNull();
  const tryChange = (field: string) => tryRequest(child, 'PATCH /users/me/privacy', { [field]: 'EVERYONE' });
  for (const field of ['phone', 'birthday', 'messages', 'calls', 'groupInvites', 'spaceInvites']) {
    expect([field, await tryChange(field)]).toEqual([field, 'PARENTAL_CONTROL_RESTRICTED']);
  }
  expect(await tryChange('lastSeen')).toBe('done');
  expect(await tryWriteTo(mother, child)).toBe('done');
  await callApi(mother, `DELETE /parental/children/${child.id}`);
  const { privacy } = await callApi(child, 'GET /users/me/privacy');
  expect(privacy).toMatchObject({ messages: 'NOBODY', phone: 'EVERYONE', groupInvites: 'EVERYONE' });
});

test('a contact between two children is not pending once the guardians of either have declined it', async () => {
  await linkChild();
  const father = await signIn(server);
  const son = await signIn(server, await server.createAccount({ birthday: '2013-03-11' }));
  await callApi(father, 'POST /parental/children/link/request-code', { email: son.email });
  const code = await server.getMailedCode(son.email);
  await callApi(father, 'POST /parental/children/link', { email: son.email, code });
  const addSon = () => tryRequest(child, `POST /contacts/${son.id}`);
  expect(await addSon()).toBe('done');
  const { approvals } = await callApi(father, `GET /parental/children/${son.id}/approvals`);
  await callApi(father, `POST /parental/approvals/${approvals[0].id}/decline`);
  expect(await addSon()).toBe('PARENTAL_SPACE_RESTRICTED');
});
