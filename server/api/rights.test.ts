import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type ApiUser, callApi, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
beforeAll(async () => {
  server = await startServer();
  [anna, boris] = [await signIn(server), await signIn(server)];
});
afterAll(() => server.close());

const draft = (text = 'x') => ({ clientMessageId: randomUUID(), ciphertext: text, cryptoFormat: 'STUB_V1' });
const createScheduledDraft = () => ({
  ...draft(),
  trigger: 'AT_TIME',
  scheduledAt: server.core.clock.iso(3_600_000),
});
const say = async (user: ApiUser, chatId: string) =>
  (await callApi(user, `POST /conversations/${chatId}/messages`, draft())).message;
const openDirect = async (user: ApiUser, other: ApiUser): Promise<string> =>
  (await callApi(user, 'POST /conversations/direct', { userId: other.id })).conversation.id;
const openGroup = async (members: ApiUser[], more: object = {}): Promise<string> =>
  (await callApi(anna, 'POST /conversations/group', { memberIds: members.map(({ id }) => id), ...more }))
    .conversation.id;

type TestRequest = [endpoint: string, body?: object];
/** Sends the requests as the user. Returns for each whether it succeeded, or its error. */
async function tryAll(user: ApiUser, requests: TestRequest[]) {
  const results: string[] = [];
  for (const [endpoint, body] of requests) {
    const [method, path] = endpoint.split(' ');
    const { status, body: responseBody } = await user.call(method!, path!, body);
    results.push(`${endpoint}: ${status < 300 ? 'done' : `${status} ${responseBody.message}`}`);
  }
  return results;
}
const repeatResult = (requests: TestRequest[], result: string) =>
  requests.map(([endpoint]) => `${endpoint}: ${result}`);

test('if one of two users has blocked the other, neither can send, change, pin or delete anything in their chat', async () => {
  const chat = `/conversations/${await openDirect(anna, boris)}`;
  const chatId = chat.split('/')[2]!;
  const [ownMessage, otherMessage] = [await say(boris, chatId), await say(anna, chatId)];
  const { attachmentId } = await callApi(boris, `POST ${chat}/attachments`, { size: 0 });
  await callApi(boris, `POST /attachments/${attachmentId}/complete`);
  const requests: TestRequest[] = [
    [`POST ${chat}/messages`, draft()],
    [`POST ${chat}/scheduled-messages`, createScheduledDraft()],
    [`PATCH ${chat}/messages/${ownMessage.id}`, { ciphertext: 'y' }],
    [`PUT ${chat}/messages/${otherMessage.id}/reactions`, { emoji: '👍' }],
    [`PUT ${chat}/messages/${otherMessage.id}/reactions`, { emoji: '✅', attachmentId: 'poll:0' }],
    [`POST ${chat}/attachments`, { size: 1 }],
    [`POST /attachments/${attachmentId}/forward`, { targetConversationId: chatId }],
    [`POST ${chat}/pin`, { messageId: ownMessage.id }],
    [`POST ${chat}/unpin-all`],
    [`PATCH ${chat}/auto-delete`, { seconds: 60, applyToHistory: true }],
    [`POST ${chat}/delete-for-all`],
  ];
  await callApi(anna, `POST /blocks/${boris.id}`);
  expect(await tryAll(boris, requests)).toEqual(repeatResult(requests, '403 PRIVACY_MESSAGES_RESTRICTED'));
  await callApi(anna, `DELETE /blocks/${boris.id}`);
  await callApi(boris, `POST /blocks/${anna.id}`);
  expect(await tryAll(boris, requests)).toEqual(repeatResult(requests, '403 YOU_BLOCKED_USER'));
  await callApi(boris, `DELETE /blocks/${anna.id}`);
  expect(await tryAll(boris, requests)).toEqual(repeatResult(requests, 'done'));
});

test('a user banned in a group can still read there but not write, whatever their role', async () => {
  const chatId = await openGroup([boris]);
  const chat = `/conversations/${chatId}`;
  await callApi(anna, `PATCH ${chat}/members/${boris.id}/role`, { role: 'ADMIN' });
  await callApi(anna, `PATCH ${chat}/metadata`, { discussionsEnabled: true, topicsEnabled: true });
  const [ownMessage, otherMessage] = [await say(boris, chatId), await say(anna, chatId)];
  const thread = (await callApi(anna, `POST ${chat}/messages/${otherMessage.id}/discussion`)).conversationId;
  const comment = await say(boris, thread);
  const { topic } = await callApi(boris, `POST ${chat}/topics`, { titleCiphertext: 'x' });
  const requests: TestRequest[] = [
    [`POST ${chat}/messages`, draft()],
    [`POST ${chat}/scheduled-messages`, createScheduledDraft()],
    [`PUT ${chat}/messages/${ownMessage.id}/feed`],
    [`PATCH ${chat}/messages/${ownMessage.id}`, { ciphertext: 'y' }],
    [`PUT ${chat}/messages/${otherMessage.id}/reactions`, { emoji: '👍' }],
    [`POST /conversations/${thread}/messages`, draft()],
    [`PATCH /conversations/${thread}/messages/${comment.id}`, { ciphertext: 'y' }],
    [`PUT /conversations/${thread}/messages/${comment.id}/reactions`, { emoji: '👍' }],
    [`POST ${chat}/messages/${ownMessage.id}/discussion`],
    [`DELETE ${chat}/messages/${ownMessage.id}/discussion`],
    [`POST ${chat}/topics`, { titleCiphertext: 'x' }],
    [`PATCH ${chat}/topics/${topic.id}`, { titleCiphertext: 'y' }],
    [`POST ${chat}/attachments`, { size: 1 }],
    [`POST ${chat}/pin`, { messageId: ownMessage.id }],
    [`PATCH ${chat}/metadata`, { titleCiphertext: 'x' }],
    [`PATCH ${chat}/auto-delete`, { seconds: 60 }],
  ];
  const setBanned = (isBanned: number) =>
    server.core.db.run('UPDATE conversation_members SET isBanned = ? WHERE userId = ?', isBanned, boris.id);
  setBanned(1);
  expect(await tryAll(boris, requests)).toEqual(repeatResult(requests, '403 CONVERSATION_BANNED'));
  await callApi(boris, `GET ${chat}/messages`);
  setBanned(0);
  expect(await tryAll(boris, requests)).toEqual(repeatResult(requests, 'done'));
});

test.each(['/conversations', '/spaces'])(
  'in %s an administrator cannot act against the owner',
  async (kind) => {
    const isSpace = kind === '/spaces';
    const id = isSpace ? (await callApi(anna, 'POST /spaces', {})).id : await openGroup([boris]);
    if (isSpace) {
      const { token } = await callApi(anna, `GET /spaces/${id}/invite-link`);
      await callApi(boris, `POST /space-invite-links/${token}/accept`);
    }
    const path = `${kind}/${id}`;
    await callApi(anna, `PATCH ${path}/members/${boris.id}/role`, { role: 'ADMIN' });
    const listActionsAgainst = (user: ApiUser): TestRequest[] => [
      [`PATCH ${path}/members/${user.id}/role`, { role: 'MEMBER' }],
      [`PATCH ${path}/members/${user.id}/role`, { role: 'ADMIN' }],
      [`DELETE ${path}/members/${user.id}`],
    ];
    const results = [
      ...(await tryAll(boris, listActionsAgainst(anna))),
      ...(await tryAll(boris, [[`DELETE ${path}`]])),
    ];
    expect(results.map((result) => result.match(/: (\w+)/)?.[1])).toEqual(['403', '403', '403', '403']);
    expect((await boris.call('PATCH', `${path}/members/${boris.id}/role`, { role: 'OWNER' })).status).toBe(
      400,
    );
    expect(await tryAll(anna, listActionsAgainst(boris))).toEqual(
      repeatResult(listActionsAgainst(boris), 'done'),
    );
  },
);

test('a new member can read the first message after joining, but not the one before', async () => {
  const eva = await signIn(server);
  const chatId = await openGroup([boris]);
  const chat = `/conversations/${chatId}`;
  await callApi(anna, `PATCH ${chat}/metadata`, { discussionsEnabled: true });
  const last = await say(anna, chatId);
  const openDiscussion = async (messageId: string) =>
    (await callApi(anna, `POST ${chat}/messages/${messageId}/discussion`)).conversationId;
  const lastThread = await openDiscussion(last.id);
  // A channel posts no notice when she joins, so both neighbouring messages are regular ones.
  server.core.db.run("UPDATE conversations SET kind = 'channel' WHERE id = ?", chatId);
  await callApi(anna, `PATCH ${chat}/metadata`, { historyVisibleToNewMembers: false });
  await callApi(anna, `POST ${chat}/members`, { userId: eva.id });
  await callApi(anna, `PATCH ${chat}/members/${eva.id}/role`, { role: 'ADMIN' });
  const { revision } = await callApi(eva, `GET ${chat}/messages/changes`);
  await eva.connect();
  const first = await say(anna, chatId);
  const firstThread = await openDiscussion(first.id);
  for (const { id } of [last, first]) {
    await callApi(anna, `POST ${chat}/pin`, { messageId: id });
    await callApi(anna, `PATCH ${chat}/messages/${id}`, { ciphertext: 'y' });
    await callApi(boris, `PUT ${chat}/messages/${id}/reactions`, { emoji: '👍' });
  }

  const listRequestsFor = (id: string, thread: string): TestRequest[] => [
    [`GET ${chat}/messages/${id}`],
    [`GET ${chat}/messages?aroundMessageId=${id}`],
    [`PUT ${chat}/messages/${id}/reactions`, { emoji: '👍' }],
    [`DELETE ${chat}/messages/${id}/reactions`],
    [`POST ${chat}/messages/${id}/discussion`],
    [`GET /conversations/${thread}/messages`],
    [`POST /conversations/${thread}/messages`, draft()],
    [`POST ${chat}/pin`, { messageId: id }],
    [`POST ${chat}/read`, { messageId: id }],
    ['POST /reports', { reason: 'SPAM', conversationId: chatId, messageId: id }],
    [`DELETE ${chat}/messages/${id}`],
  ];
  const accessible = (await tryAll(eva, listRequestsFor(last.id, lastThread))).filter(
    (result) => !result.includes(': 404 '),
  );
  expect(accessible).toEqual([]);

  const getIds = (messages: { id?: string; messageId?: string }[]) =>
    messages.map(({ id, messageId }) => id ?? messageId);
  const lists = [
    (await callApi(eva, `GET ${chat}/messages`)).messages,
    (await callApi(eva, `GET ${chat}/messages?beforeSequence=${Number(first.sequence) + 1}`)).messages,
    (await callApi(eva, `GET ${chat}/messages?aroundMessageId=${first.id}`)).messages,
    (await callApi(eva, `GET ${chat}/messages/changes?since=${revision}`)).messages,
    (await callApi(eva, `GET ${chat}`)).conversation.pinnedMessages,
    (await callApi(eva, 'GET /inbox/delta?since=0&include=last')).conversations[0].messages,
  ];
  expect(lists.map(getIds)).toEqual(lists.map(() => [first.id]));
  expect(lists[0][0].prevSequence).toBeNull();
  await eva.nextEvent('message.reaction_changed');
  expect(JSON.stringify(eva.received)).not.toContain(last.id);
  expect(await tryAll(eva, listRequestsFor(first.id, firstThread))).toEqual(
    repeatResult(listRequestsFor(first.id, firstThread), 'done'),
  );
});
