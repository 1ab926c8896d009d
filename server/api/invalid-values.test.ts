import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type ApiUser, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';
import { asDataUri, createSolidWebp } from '../../tests/helpers/solid-image';

let server: TestServer;
let anna: ApiUser;
/** Ids used in the paths and bodies below. */
const ids: Record<string, string> = {};
beforeAll(async () => {
  server = await startServer({ switches: { codeCooldownSeconds: 0 } });
  anna = await signIn(server);
  const [boris, eva] = [await signIn(server), await signIn(server)];
  const createAndGetId = async (path: string, body: object) => {
    const created = (await anna.call('POST', path, body)).body;
    return (created.conversation ?? created.message ?? created.topic ?? created).id as string;
  };
  Object.assign(ids, {
    BORIS: boris.id,
    EVA: eva.id,
    DEVICE: anna.deviceId,
    CHAT: await createAndGetId('/conversations/direct', { userId: boris.id }),
    GROUP: await createAndGetId('/conversations/group', { memberIds: [boris.id] }),
    CHANNEL: await createAndGetId('/conversations/group', { memberIds: [], isChannel: true }),
    SPACE: await createAndGetId('/spaces', {}),
    FEED: (await anna.call('POST', '/feed/my', {})).body.conversationId,
  });
  await anna.call('PATCH', `/conversations/${ids.GROUP}/metadata`, { topicsEnabled: true });
  await anna.call('POST', `/contacts/${boris.id}`);
  ids.BOT = (await server.people.create({ username: 'echo_demo_bot', bot: {} })).userId;
  ids.TALK = await createAndGetId('/conversations/direct', { userId: ids.BOT });
  ids.TOPIC = await createAndGetId(`/conversations/${ids.GROUP}/topics`, { titleCiphertext: 'x' });
  ids.MESSAGE = await createAndGetId(`/conversations/${ids.CHAT}/messages`, {
    clientMessageId: randomUUID(),
    ciphertext: 'x',
    cryptoFormat: 'STUB_V1',
  });
});
afterAll(() => server.close());

const IMAGE = asDataUri(createSolidWebp(9));
const SCHEDULE = { dndDays: 5, dndFromMinutes: 0, dndToMinutes: 60, dndTimezone: 'Europe/Moscow' };
const REQUESTS: [string, object][] = [
  ['PATCH /users/me', { displayName: 'Анна', bio: 'x', birthday: '1990-01-01', phone: '+79001234567' }],
  ['PATCH /users/me', { username: 'anna_again', avatar: IMAGE, avatarFull: IMAGE, discoverEnabled: true }],
  ['PATCH /users/me/privacy', { lastSeen: 'NOBODY' }],
  ['POST /users/match-phones', { phones: ['79001234567'] }],
  ['POST /contacts/BORIS', { imported: true }],
  ['PATCH /contacts/BORIS/alias', { aliasCiphertext: 'x' }],
  ['PATCH /contacts/BORIS/note', { noteCiphertext: 'x' }],
  ['PUT /contacts/phonebook', { entries: [{ phone: '+7', nameCiphertext: 'x' }], allowEmpty: true }],
  ['POST /reports', { reason: 'SPAM', comment: 'x', targetUserId: 'BORIS', messageExcerpt: 'x' }],
  ['POST /app-feedback', { rating: 5, text: 'x' }],
  ['POST /conversations/direct', { userId: 'BORIS', spaceId: 'SPACE' }],
  ['PATCH /conversations/CHAT/prefs', { archived: false, pinned: true, hidden: false, secret: false }],
  ['PATCH /conversations/CHAT/prefs', { muted: true, mutedUntil: '2040-01-01T00:00:00.000Z', ...SCHEDULE }],
  ['PATCH /conversations/CHAT/auto-delete', { seconds: 86_400, applyToHistory: false }],
  [
    'POST /conversations/CHAT/messages',
    {
      clientMessageId: 'x',
      ciphertext: 'x',
      cryptoFormat: 'STUB_V1',
      keyVersion: 0,
      messageHeader: {},
      senderDeviceId: 'DEVICE',
      threadId: 'TOPIC',
      replyToMessageId: 'MESSAGE',
      forwardedFromSenderId: 'BORIS',
    },
  ],
  [
    'POST /conversations/GROUP/messages',
    { clientMessageId: 'y', ciphertext: 'x', cryptoFormat: 'STUB_V1', toFeed: true },
  ],
  [
    'POST /conversations/CHAT/scheduled-messages',
    {
      clientMessageId: 'x',
      ciphertext: 'x',
      cryptoFormat: 'STUB_V1',
      trigger: 'AT_TIME',
      scheduledAt: new Date(Date.now() + 3_600_000).toISOString(),
      repeatEvery: 1,
      repeatUnit: 'DAY',
      repeatCount: 5,
      repeatUntil: new Date(Date.now() + 86_400_000).toISOString(),
      enableDiscussion: false,
    },
  ],
  [
    'POST /conversations/FEED/messages',
    {
      clientMessageId: 'x',
      ciphertext: 'x',
      cryptoFormat: 'STUB_V1',
      feedToContacts: false,
      feedSpaceIds: ['SPACE'],
    },
  ],
  ['PUT /feed/preferences', { hiddenKinds: ['bot'], mutedConversationIds: ['CHANNEL'] }],
  ['PATCH /conversations/CHAT/messages/MESSAGE', { ciphertext: 'y' }],
  ['PUT /conversations/CHAT/messages/MESSAGE/reactions', { emoji: '👍', attachmentId: 'poll:0' }],
  ['POST /conversations/CHAT/read', { sequence: '1' }],
  ['POST /conversations/CHAT/read', { messageId: 'MESSAGE' }],
  ['POST /conversations/CHAT/pin', { messageId: 'MESSAGE' }],
  ['POST /conversations/CHAT/unpin', { messageId: 'MESSAGE' }],
  ['POST /conversations/CHAT/reactions/seen', { messageIds: ['MESSAGE'] }],
  ['POST /conversations/CHAT/attachments', { size: 5 }],
  [
    'POST /conversations/group',
    { memberIds: ['BORIS'], avatarRef: IMAGE, avatarFull: IMAGE, spaceId: 'SPACE' },
  ],
  ['POST /conversations/group', { memberIds: [], isChannel: true, channelUsername: 'some_name' }],
  [
    'PATCH /conversations/GROUP/metadata',
    {
      titleCiphertext: 'x',
      metadataCryptoFormat: 'STUB_V1',
      descriptionCiphertext: 'x',
      avatarRef: IMAGE,
      avatarFull: IMAGE,
      isOpen: false,
      topicsEnabled: true,
      topicsLayout: 'list',
      reencryptOnly: true,
    },
  ],
  ['PATCH /conversations/CHANNEL/channel-username', { username: 'other_name' }],
  ['PATCH /conversations/GROUP/members/BORIS/role', { role: 'ADMIN', botRights: ['pin_messages'] }],
  ['PATCH /conversations/GROUP/members/BORIS/tag', { tag: 'x' }],
  ['POST /conversations/GROUP/topics', { titleCiphertext: 'x', iconEmoji: '🌱' }],
  ['PATCH /conversations/GROUP/topics/TOPIC', { titleCiphertext: 'x', iconEmoji: '🌱', closed: false }],
  [
    'PATCH /spaces/SPACE',
    {
      nameCiphertext: 'x',
      nameCryptoFormat: 'STUB_V1',
      descriptionCiphertext: 'x',
      avatarRef: IMAGE,
      avatarFull: IMAGE,
    },
  ],
  ['PATCH /spaces/SPACE/prefs', { muted: true, ...SCHEDULE }],
  ['POST /spaces/SPACE/announce', { text: 'x' }],
  ['PATCH /spaces/SPACE/auto-join-groups', { groupIds: [] }],
  ['PATCH /spaces/SPACE/members/me/display-name', { displayName: 'x' }],
  ['PATCH /spaces/reorder', { spaceIds: ['SPACE'] }],
  ['POST /bot-platform/bots/by-user/BOT/block', { blocked: false }],
  ['POST /bot-platform/bots/by-user/BOT/threads', { chatId: 'TALK', title: 'x' }],
  ['POST /bot-platform/inline/query', { botUserId: 'BOT', query: 'x', chatType: 'group' }],
  ['POST /bot-platform/web-app/open', { botUserId: 'BOT', source: 'link', chatId: 'TALK', startParam: 'x' }],
  [
    'POST /bot-platform/web-app/storage',
    { botUserId: 'BOT', method: 'getStorageValues', params: { keys: ['x'] } },
  ],
  ['PUT /secretaries', { paused: false, rules: [] }],
  ['POST /stickers/packs', { title: 'x' }],
  ['PUT /stickers/packs/order', { packIds: ['x'] }],
  ['PUT /stickers/recent', { items: [{ id: 'x', url: 'x', width: 1, height: 1 }] }],
  [
    'POST /devices/me/app-version',
    { deviceId: 'DEVICE', appVersion: '1.0', name: 'x', model: 'x', capabilities: ['e2e_v2'] },
  ],
  ['POST /devices/DEVICE/push-token', { token: 'x', provider: 'FCM' }],
];

/** Returns values that look right for the field at first glance, but have another type. */
function createWrongValues(value: unknown): unknown[] {
  if (Array.isArray(value)) return ['x', {}, value.map(() => 7), [{}]].slice(0, value.length ? 4 : 2);
  if (typeof value === 'string') return /^\d+$/.test(value) ? ['abc', '1.5', {}, true] : [7, true, {}, ['x']];
  if (typeof value === 'number') return ['abc', 1.5, -1, {}, [1], true];
  if (typeof value === 'boolean') return ['abc', 7, {}];
  return ['x', 7, []];
}

test.each(REQUESTS)('%s rejects values of the wrong type', async (line, fields) => {
  const insertIds = (text: string) => text.replace(/\b[A-Z]{3,}\b/g, (name) => ids[name] ?? name);
  const [method, path] = insertIds(line).split(' ');
  const body: object = JSON.parse(insertIds(JSON.stringify(fields)));
  const accepted = [];
  for (const [name, value] of Object.entries(body)) {
    for (const wrong of createWrongValues(value)) {
      const { status } = await anna.call(method!, path!, { ...body, [name]: wrong });
      if (status !== 400) accepted.push([name, wrong, status]);
    }
  }
  expect(accepted).toEqual([]);
  const { status, body: responseBody } = await anna.call(method!, path!, body);
  expect(status, responseBody?.message).toBeLessThan(300);
});
