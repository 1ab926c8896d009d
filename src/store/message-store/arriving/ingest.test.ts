import { beforeEach, expect, test, vi } from 'vitest';
import { prepareStubEnvelope } from '@/crypto/legacy-stub';
import { commitInboxBaseline } from '@/messaging/inbox-state';
import { runInboxSync } from '@/messaging/inbox-sync';
import type { MessageEnvelope } from '@/model/types/messages';
import type { Space } from '@/model/types/spaces';
import { setAppStateForTest } from '@/platform/app-state.node';
import { drawer } from '@/platform/notifications.node';
import {
  changeLocalConversation,
  getLocalConversation,
  upsertLocalConversation,
} from '@/storage/conversations';
import { getAccountDb } from '@/storage/local-db';
import {
  advanceOwnReadMarks,
  expireLocalMessages,
  getMessageById,
  getMessageViews,
  messageRecordFromEnvelope,
  readStoredMessages,
  updateMessageDeleted,
  upsertMessages,
} from '@/storage/messages';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import type { LocalConversationRecord } from '@/storage/types';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { rememberRevealedSpaces, removeRevealedSpaces } from '@/store/revealed-spaces';
import { useSpacesStore } from '@/store/spaces-store';
import { awayArrivalKeys, useMessageStore } from '..';
import { applyServerReadMark } from '../reading/own-read-marks';
import { handleUnreadCountChanged } from '../reading/unread-counts';
import { showStoredTail } from '../timeline/stored-tail';
import { purgeExpiredLocalMessages } from './expiry-sweep';
import { handleIncomingDeleted, handleReactionChanged } from './incoming-changes';
import { ingestInboxMessages, previewInboxMessages } from './ingest';
import { handleIncomingNew } from './new-messages';
import { waitForNotifications } from './notify';
import { storeArrivals } from './store-arrivals';
import { mergeMessages, storeEnvelopes } from './stored-messages';

const requests: string[] = [];
/** The newest messages on the server. */
let newestPage: MessageEnvelope[] = [];
/** The messages before them. */
let olderPage: MessageEnvelope[] = [];
let areCursorsAvailable = true;
vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
  requests.push(`${method} ${url.split('/').slice(-2).join('/')}`);
  if (url.includes('/messages/changes'))
    return Response.json({ messages: [], revision: '1', hasMore: false });
  if (url.endsWith('/read-cursors'))
    return areCursorsAvailable ? Response.json({ cursors: [] }) : new Response('', { status: 503 });
  if (url.includes('beforeSequence')) return Response.json({ messages: olderPage, hasMore: false });
  if (url.includes('/messages?')) {
    const nextCursor = newestPage.at(-1)?.sequence ?? null;
    return Response.json({ messages: newestPage, hasMore: olderPage.length > 0, nextCursor });
  }
  return new Response('{}', { status: url.includes('/users/') ? 404 : 200 });
});

let ownId: string;
let beforeSignIn: string;
const store = () => useMessageStore.getState();

/** Returns a message that follows the one with the previous number. */
async function envelope(sequence: number, text: string, fields: Partial<MessageEnvelope> = {}) {
  const { messageId: id, ...record } = message(sequence, { senderId: 'boris' });
  const { ciphertext, cryptoFormat } = await prepareStubEnvelope('chat', 0, text);
  const prevSequence = String(sequence - 1);
  return { ...record, id, prevSequence, ciphertext, cryptoFormat, ...fields } as MessageEnvelope;
}

async function setUpChat(fields: Partial<LocalConversationRecord>) {
  await upsertLocalConversation(chat(fields));
  await changeLocalConversation('chat', { secret: fields.secret ?? false });
  await useConversationListStore.getState().refreshFromLocal();
}

beforeEach(async () => {
  beforeSignIn = new Date(Date.now() - 1).toISOString();
  ownId = signInNewUser();
  useAuthStore.setState({
    status: 'authenticated',
    user: { id: ownId, username: 'masha', email: 'masha@example.org' } as never,
  });
  useContactsStore.setState({ contactsById: { boris: { displayAlias: 'Боря' } as never } });
  drawer.clear();
  requests.length = 0;
  setAppStateForTest('active');
  await setUpChat({ type: 'group', title: 'Дача', lastMessageSequence: null });
});

test('an edited message does not keep its old text if the app closes while the edit is being stored', async () => {
  await ingestInboxMessages('chat', [await envelope(1, 'в пять')], 0);
  const db = await getAccountDb();
  const run = vi.spyOn(db, 'run').mockRejectedValue(new Error('the app has closed'));
  const edited = await envelope(1, 'в шесть', { editedAt: new Date().toISOString() });
  await mergeMessages([messageRecordFromEnvelope(edited)]).catch(() => {});
  run.mockRestore();
  expect((await getMessageViews(['message-1'])).get('message-1')?.renderText).not.toBe('в пять');
});

test('the text of a message is deleted from the device if a page reports its deletion', async () => {
  await ingestInboxMessages('chat', [await envelope(1, 'раз')], 0);
  const deletedAt = '2026-03-02T10:00:00.000Z';
  await storeEnvelopes([await envelope(1, '', { ciphertext: null, deletedAt })], 'group');
  expect((await getMessageViews(['message-1'])).get('message-1')).toMatchObject({ renderText: null });
});

test('a message is not stored without its reactions if the app closes in between', async () => {
  const db = await getAccountDb();
  const batch = db.batch.bind(db);
  let writeCount = 0;
  const spy = vi.spyOn(db, 'batch').mockImplementation(async (steps, options) => {
    if (options?.transaction && ++writeCount > 1) throw new Error('the app has closed');
    return batch(steps, options) as never;
  });
  const reactions = [{ userId: 'eva', emoji: '👍' }];
  await storeEnvelopes([await envelope(1, 'Едем!', { reactions })], 'group').catch(() => {});
  spy.mockRestore();
  expect(await getMessageById('message-1')).toBeNull();
});

test('a push counts new messages from others and reports a gap before them', async () => {
  const { ingestPushedMessages } = store();
  // There is no history to continue yet.
  expect(await ingestPushedMessages('chat', [await envelope(6, 'раз')])).toBe(false);
  const next = [
    await envelope(8, 'Кто едет, @Masha?'),
    await envelope(7, 'сама', { senderId: ownId }),
    await envelope(9, '', {
      contentKind: 'SYSTEM_NOTICE',
      senderId: null,
      systemNoticePayload: { type: 'X' },
    }),
  ];
  expect(await ingestPushedMessages('chat', next)).toBe(true);
  expect(await ingestPushedMessages('chat', next)).toBe(true);
  expect(await ingestPushedMessages('chat', [await envelope(11, 'дальше')])).toBe(false);
  expect(await getLocalConversation('chat')).toMatchObject({
    unreadCount: 3,
    hasUnreadMention: true,
    lastPreviewText: 'дальше',
  });
});

test('a push does not count messages that were already read on another device', async () => {
  applyServerReadMark('chat', '6');
  await store().ingestPushedMessages('chat', [await envelope(6, 'раз'), await envelope(7, 'два')]);
  expect(await getLocalConversation('chat')).toMatchObject({ unreadCount: 1 });
});

const listCursorRequests = () => requests.filter((request) => request.endsWith('read-cursors'));

test.each([
  ['not requested', 7, []],
  ['requested', 6, ['GET chat/read-cursors']],
])(
  'read cursors are %s if the server counts %i unread messages and this device seven',
  async (_, count, expectedRequests) => {
    applyServerReadMark('chat', '0');
    await upsertMessages([1, 2, 3, 4, 5, 6].map((sequence) => message(sequence, { senderId: 'boris' })));
    await ingestInboxMessages('chat', [await envelope(7, 'раз')], count);
    expect(listCursorRequests()).toEqual(expectedRequests);
  },
);

test('read cursors are requested until the server responds, but not again for messages that only the server has deleted', async () => {
  applyServerReadMark('chat', '0');
  await upsertMessages([1, 2, 3, 4, 5, 6].map((sequence) => message(sequence, { senderId: 'boris' })));
  for (const sequence of [7, 8, 9, 10]) {
    areCursorsAvailable = sequence > 7;
    await ingestInboxMessages('chat', [await envelope(sequence, 'раз')], sequence - 2);
  }
  expect(listCursorRequests()).toHaveLength(2);
});

test('read cursors are not requested if messages have arrived since the server counted', async () => {
  applyServerReadMark('chat', '0');
  const [before, since] = [await envelope(7, 'раз'), await envelope(8, 'два')];
  await upsertMessages([1, 2, 3, 4, 5, 6].map((sequence) => message(sequence, { senderId: 'boris' })));
  await handleIncomingNew({ conversationId: 'chat', message: before });
  await handleIncomingNew({ conversationId: 'chat', message: since });
  await ingestInboxMessages('chat', [before], 7);
  expect(listCursorRequests()).toEqual([]);
});

test('messages of revealed spaces are not stored until the server has hidden the spaces again', async () => {
  await rememberRevealedSpaces(['revealed-space']);
  await removeRevealedSpaces();
  const notice = {
    senderId: null,
    contentKind: 'SYSTEM_NOTICE',
    systemNoticePayload: { type: 'X' },
  } as const;
  await handleIncomingNew({ conversationId: 'revealed', message: await envelope(1, '', notice) });
  await handleIncomingNew({ conversationId: 'chat', message: await envelope(2, 'Привет') });
  expect(await getMessageById('message-1')).toBeNull();
  expect(await getMessageById('message-2')).not.toBeNull();
  expect(drawer.size).toBe(1);
});

test('a message after a gap waits for the missing ones only if they must be decrypted in order', async () => {
  expect(await ingestInboxMessages('other', [await envelope(1, '')], 1)).toBe('missing');
  expect(await ingestInboxMessages('chat', [await envelope(9, 'раз')], 1)).toBe('ok');
  const ratchetMessage = await envelope(11, '', { cryptoFormat: 'DIRECT_RATCHET_V1' });
  expect(await ingestInboxMessages('chat', [ratchetMessage], 1)).toBe('needs-tail');
  expect(await getMessageById(ratchetMessage.id)).toBeNull();
  const batch = [await envelope(11, '@masha'), await envelope(12, 'а'), await envelope(13, 'б')];
  expect(await ingestInboxMessages('chat', batch, 2)).toBe('ok');
  // Of the three messages only the last two are unread.
  expect(await getLocalConversation('chat')).toMatchObject({ hasUnreadMention: false, lastPreviewText: 'б' });
});

test("the list shows a chat's newest message before it is stored, unless it must be decrypted in order", async () => {
  const getPreviewText = async () => (await getLocalConversation('chat'))?.lastPreviewText;
  await previewInboxMessages([[await envelope(2, 'два'), await envelope(1, 'раз')]]);
  expect(await getPreviewText()).toBe('два');
  expect(await getMessageById('message-2')).toBeNull();
  await previewInboxMessages([[await envelope(3, '', { cryptoFormat: 'DIRECT_RATCHET_V1' })]]);
  expect(await getPreviewText()).toBe('два');
  // The server may not know yet that the user has deleted it.
  const deleted = await envelope(4, 'лишнее');
  await upsertMessages([{ ...messageRecordFromEnvelope(deleted), deletedAt: '2026-03-02T10:00:00.000Z' }]);
  await previewInboxMessages([[deleted]]);
  expect(await getPreviewText()).toBe('два');
});

test('the sync also applies an edit and a deletion that no event reported', async () => {
  await ingestInboxMessages('chat', [await envelope(1, 'раз'), await envelope(2, 'лишнее')], 2);
  const time = '2026-03-02T10:00:00.000Z';
  const later = [
    await envelope(1, 'один', { editedAt: time }),
    await envelope(2, '', { ciphertext: null, deletedAt: time }),
  ];
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '2' }));
  expect(await ingestInboxMessages('chat', later, 1)).toBe('ok');
  expect(await getLocalConversation('chat')).toMatchObject({ lastPreviewText: 'один' });
  expect(await getMessageById('message-2')).toMatchObject({ deletedAt: time });
});

test('a message deleted only on this device does not return to the list', async () => {
  const getPreviewText = async () => (await getLocalConversation('chat'))?.lastPreviewText;
  const messages = [await envelope(1, 'раз'), await envelope(2, 'два'), await envelope(3, 'три')];
  await ingestInboxMessages('chat', messages, 0);
  await store().deleteMessagesAction('chat', [{ messageId: 'message-3', isOwn: false }]);
  expect(await getPreviewText()).toBe('два');
  // Something else has changed in the chat: the server sends its newest messages again.
  const repeatSync = async () => {
    await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '3' }));
    await ingestInboxMessages('chat', messages, 0);
  };
  await repeatSync();
  expect(await getPreviewText()).toBe('два');
  newestPage = messages;
  await store().refreshConversationPreview(context);
  expect(await getPreviewText()).toBe('два');
  await updateMessageDeleted('message-2', '2026-03-02T10:00:00.000Z'); // the server does not know it yet
  await repeatSync();
  expect(await getPreviewText()).toBe('раз');
});

test('the list shows the last remaining message even if the whole newest page was deleted', async () => {
  const deletedAt = '2026-03-02T10:00:00.000Z';
  olderPage = [await envelope(1, 'раз')];
  newestPage = [await envelope(2, '', { ciphertext: null, deletedAt })];
  await store().refreshConversationPreview(context);
  olderPage = [];
  expect(await getLocalConversation('chat')).toMatchObject({
    lastMessageSequence: '1',
    lastPreviewText: 'раз',
  });
});

test('the list does not keep the last message of a chat that has none on the server', async () => {
  await setUpChat({ type: 'group', lastMessageSequence: '1', lastPreviewText: 'раз' });
  newestPage = [];
  expect(await ingestInboxMessages('chat', [], 0)).toBe('needs-tail');
  await store().refreshConversationPreview(context);
  expect(await getLocalConversation('chat')).toMatchObject({
    lastMessageSequence: null,
    lastPreviewText: null,
  });
});

test('after a deletion, the list shows the message before it, even if that was not decrypted yet', async () => {
  await upsertMessages([messageRecordFromEnvelope(await envelope(1, 'раз'))]);
  await ingestInboxMessages('chat', [await envelope(2, 'лишнее')], 0);
  const deletedAt = '2026-03-02T10:00:00.000Z';
  await handleIncomingDeleted({ conversationId: 'chat', messageId: 'message-2', deletedAt });
  await expect.poll(() => getLocalConversation('chat')).toMatchObject({ lastPreviewText: 'раз' });
});

test('a deleted message leaves the list before the key of the message before it is fetched', async () => {
  const messageHeader = { v: 2, kv: 1, kid: 'key', k: 'AAAA' };
  const awaitingKey = await envelope(1, '', { cryptoFormat: 'KEY_V2', messageHeader });
  await upsertMessages([messageRecordFromEnvelope(awaitingKey)]);
  await ingestInboxMessages('chat', [await envelope(2, 'лишнее')], 0);
  const response = Promise.withResolvers<Response>();
  const fetchMock = vi.spyOn(globalThis, 'fetch').mockReturnValue(response.promise);
  const deletedAt = '2026-03-02T10:00:00.000Z';
  await handleIncomingDeleted({ conversationId: 'chat', messageId: 'message-2', deletedAt });
  expect(await getLocalConversation('chat')).toMatchObject({ lastPreviewText: null });
  fetchMock.mockRestore();
  response.resolve(new Response('{}', { status: 404 }));
});

test('the list shows a new message that its opened chat stored during the sync', async () => {
  const newest = await envelope(2, 'два');
  const sync = ingestInboxMessages('chat', [newest], 1);
  await upsertMessages([messageRecordFromEnvelope(newest)]);
  await sync;
  expect(await getLocalConversation('chat')).toMatchObject({ lastPreviewText: 'два' });
});

test('if more of the newest messages were deleted than a sync reports, the list still shows the last remaining one', async () => {
  const deletedEnvelope = async (sequence: number) =>
    envelope(sequence, '', { ciphertext: null, deletedAt: '2026-03-02T10:00:00.000Z' });
  const messages = [await envelope(1, 'раз'), await envelope(2, 'два'), await envelope(3, 'три')];
  await ingestInboxMessages('chat', messages, 0);
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '3' }));
  olderPage = [await deletedEnvelope(3), await deletedEnvelope(2), messages[0]!];
  await ingestInboxMessages('chat', [await deletedEnvelope(3)], 0);
  await expect.poll(async () => (await getLocalConversation('chat'))?.lastPreviewText).toBe('раз');
  olderPage = [];
});

test.each<[string, string[], Partial<LocalConversationRecord>, Partial<MessageEnvelope>]>([
  ['in a group', ['Боря пишет в «Дача»: Привет'], {}, {}],
  ['in a channel', ['Дача: Привет'], { isChannel: true }, {}],
  ['in a direct chat', ['Боря: Привет'], { type: 'direct' }, {}],
  [
    'from a stranger',
    ['eva: Привет'],
    { type: 'direct', participantId: 'eva', participantUsername: 'eva' },
    { senderId: 'eva' },
  ],
  ['from an unknown sender', [], {}, { senderId: 'ghost' }],
  ['in a muted chat', [], { muted: true }, {}],
  [
    'after the end of a mute',
    ['Боря пишет в «Дача»: Привет'],
    { muted: true, mutedUntil: '2020-01-01T00:00:00.000Z' },
    {},
  ],
  ['in a hidden chat', [], { secret: true }, {}],
  ['in the archive', [], { archived: true }, {}],
  ['in a muted space', [], { spaceId: 'muted' }, {}],
  ['in the quiet hours of a space', [], { spaceId: 'quiet' }, {}],
  ['in another space', ['Боря пишет в «Дача»: Привет'], { spaceId: 'loud' }, {}],
])('a message %s triggers the notifications %j', async (_title, expected, fields, change) => {
  const space = (id: string, rules: Partial<Space> = {}) => ({ id, muted: false, ...rules }) as Space;
  const always = { dndDays: 127, dndFromMinutes: 0, dndToMinutes: 0 };
  useSpacesStore.setState({
    spaces: [space('muted', { muted: true }), space('quiet', always), space('loud')],
  });
  await setUpChat({ type: 'group', title: 'Дача', ...fields });
  await handleIncomingNew({
    conversationId: 'chat',
    message: await envelope(1, '[b]Привет[/b]', change),
  });
  expect([...drawer.values()].map(({ title, body }) => `${title}: ${body}`)).toEqual(expected);
  expect(requests).toContain('POST messages/ack');
});

test('a sync that is faster than the event of a message does not suppress its notification', async () => {
  const message = await envelope(1, 'Привет');
  await ingestInboxMessages('chat', [message], 1);
  expect(drawer.size).toBe(0);
  await handleIncomingNew({ conversationId: 'chat', message });
  expect(drawer.size).toBe(1);
});

test('only the newest of the messages missed while offline is announced, once', async () => {
  const createdAt = new Date().toISOString();
  await ingestInboxMessages('chat', [await envelope(2, 'давно', { createdAt: beforeSignIn })], 2);
  await ingestInboxMessages('chat', [await envelope(3, 'прочитано', { createdAt })], 0);
  await waitForNotifications('chat');
  expect(drawer.size).toBe(0);
  const missed = [await envelope(4, 'Ты где?', { createdAt }), await envelope(5, 'Срочно!', { createdAt })];
  await ingestInboxMessages('chat', missed, 2);
  await handleIncomingNew({ conversationId: 'chat', message: missed[1]! });
  expect([...drawer.values()].map(({ body }) => body)).toEqual(['Срочно!']);
});

test('after a longer time offline, only an absent user is notified', async () => {
  const createdAt = new Date().toISOString();
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
  await ingestInboxMessages('chat', [await envelope(1, 'вижу', { createdAt })], 1);
  vi.stubGlobal('document', { hasFocus: () => false });
  await ingestInboxMessages('chat', [await envelope(2, 'не вижу', { createdAt })], 2);
  await waitForNotifications('chat');
  vi.stubGlobal('document', undefined);
  clock.mockRestore();
  expect([...drawer.values()].map(({ body }) => body)).toEqual(['не вижу']);
});

test('a message sent during quiet hours, while this device was offline, is not announced after them', async () => {
  const sent = new Date();
  const minutes = sent.getUTCHours() * 60 + sent.getUTCMinutes();
  const quietHours = {
    dndDays: 127,
    dndFromMinutes: minutes,
    dndToMinutes: (minutes + 5) % 1440,
    dndTimezone: 'UTC',
  };
  await setUpChat({ type: 'group', title: 'Дача', ...quietHours });
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
  vi.stubGlobal('document', { hasFocus: () => false });
  await ingestInboxMessages('chat', [await envelope(1, 'ночью', { createdAt: sent.toISOString() })], 1);
  await waitForNotifications('chat');
  vi.stubGlobal('document', undefined);
  clock.mockRestore();
  expect(drawer.size).toBe(0);
});

test('a notification is removed when the author deletes its message, or when the message expires', async () => {
  const expired = { expiresAt: '2026-03-02T10:00:00.000Z' };
  for (const message of [
    await envelope(1, 'Код 4711'),
    await envelope(2, 'Код 4712', expired),
    await envelope(3, 'Иду'),
  ])
    await handleIncomingNew({ conversationId: 'chat', message });
  expect(drawer.size).toBe(3);
  const deletedAt = '2026-03-02T10:00:00.000Z';
  await handleIncomingDeleted({ conversationId: 'chat', messageId: 'message-1', deletedAt });
  await purgeExpiredLocalMessages();
  await vi.waitFor(() => expect([...drawer.values()].map(({ body }) => body)).toEqual(['Иду']));
});

test('a notification is also removed when another tab has expired its message', async () => {
  const expiresAt = '2026-03-02T10:00:00.000Z';
  await handleIncomingNew({ conversationId: 'chat', message: await envelope(1, 'Код 4711', { expiresAt }) });
  await expireLocalMessages(expiresAt);
  expect(drawer.size).toBe(1);
  await purgeExpiredLocalMessages();
  expect(drawer.size).toBe(0);
});

test('messages read elsewhere while this device was offline lose their notifications', async () => {
  const notice = {
    senderId: null,
    contentKind: 'SYSTEM_NOTICE',
    systemNoticePayload: { type: 'X' },
  } as const;
  const all = [await envelope(1, 'раз'), await envelope(2, 'два'), await envelope(3, '', notice)];
  for (const message of all) await handleIncomingNew({ conversationId: 'chat', message });
  const listNotified = () => [...drawer.values()].map(({ data }) => data?.messageId);
  await ingestInboxMessages('chat', all, 1);
  await vi.waitFor(() => expect(listNotified()).toEqual(['message-2', 'message-3']));
  await ingestInboxMessages('chat', all, 0);
  await vi.waitFor(() => expect(listNotified()).toEqual(['message-3']));
});

const context = {
  conversationId: 'chat',
  conversationType: 'group' as const,
  groupStateVersion: null,
  peerUserId: null,
};

test('an open chat also shows messages that arrived with the preview for the list', async () => {
  store().setActiveConversation('chat', context);
  await store().openConversation(context, { localOnly: true });
  newestPage = [await envelope(9, 'раз')];
  await store().refreshConversationPreview(context);
  await handleIncomingNew({ conversationId: 'chat', message: newestPage[0]! });
  setAppStateForTest('background');
  newestPage = [await envelope(10, 'два'), ...newestPage];
  await store().refreshConversationPreview(context);
  expect(store().byConversation.chat?.rows.map((row) => row.renderText)).toEqual(['два', 'раз']);
  expect([...awayArrivalKeys]).toEqual(['message-10']);
});

test('an open chat that was empty shows all of many messages, even if the newest were already stored', async () => {
  store().setActiveConversation('chat', context);
  await store().openConversation(context, { localOnly: true });
  const all = await Promise.all(
    Array.from({ length: 100 }, (_, index) => envelope(index + 1, `${index + 1}`)),
  );
  newestPage = all;
  await storeArrivals('chat', all.slice(38));
  await Promise.all(all.map((arrived) => handleIncomingNew({ conversationId: 'chat', message: arrived })));
  const getTexts = () =>
    store()
      .byConversation.chat?.rows.map((row) => row.renderText)
      .reverse();
  await expect.poll(getTexts).toEqual(all.map(({ sequence }) => sequence));
});

test('messages that arrive while another user signs in are not stored for that user', async () => {
  const messageHeader = { v: 2, kv: 1, kid: 'key', k: 'AAAA' };
  const awaitingKey = await envelope(1, '', { cryptoFormat: 'KEY_V2', messageHeader });
  const [two, three, four] = [await envelope(2, ''), await envelope(3, ''), await envelope(4, '')];
  const receive = (message: MessageEnvelope) => handleIncomingNew({ conversationId: 'chat', message });
  const receiving = [receive(awaitingKey), receive(two)];
  await vi.waitUntil(() => requests.some((request) => /device|key/.test(request)), {
    interval: 1,
  });
  receiving.push(
    receive(three),
    storeArrivals('chat', [four]).then(() => {}),
  );
  signInNewUser();
  await Promise.allSettled(receiving);
  expect(await readStoredMessages([two.id, three.id, four.id])).toEqual(new Map());
});

test('a message that is rendered after it was stored but before it was decrypted still gets its text', async () => {
  await store().openConversation(context, { localOnly: true });
  await upsertMessages([messageRecordFromEnvelope(await envelope(1, 'раз'))]);
  await showStoredTail('chat');
  await expect.poll(() => store().byConversation.chat?.rows.map((row) => row.renderText)).toEqual(['раз']);
});

test('the list shows a message that an opened chat has stored but not decrypted yet', async () => {
  const arrived = await envelope(1, 'Привет');
  await upsertMessages([messageRecordFromEnvelope(arrived)]);
  expect(await ingestInboxMessages('chat', [arrived], 1)).toBe('ok');
  expect(await getLocalConversation('chat')).toMatchObject({ lastPreviewText: 'Привет' });
});

test('the server and the user are notified only of messages that no one is looking at', async () => {
  const posts = () => requests.filter((request) => request.startsWith('POST'));
  store().setActiveConversation('chat', context);
  await store().openConversation(context, { localOnly: true });
  await handleIncomingNew({ conversationId: 'chat', message: await envelope(1, 'вижу') });
  expect(posts()).toEqual([]); // the screen reports what was read
  setAppStateForTest('background');
  await handleIncomingNew({ conversationId: 'chat', message: await envelope(2, 'не вижу') });
  expect(posts()).toEqual(['POST messages/ack']);
  expect(drawer.size).toBe(1);
});

test("a reaction to the user's own message marks its chat, a vote does not", async () => {
  await upsertMessages([message(1, { senderId: ownId })]);
  const react = async (emoji: string, attachmentId?: string) => {
    const event = { conversationId: 'chat', messageId: 'message-1', userId: 'boris', emoji, attachmentId };
    await handleReactionChanged(event);
    return (await getLocalConversation('chat'))?.hasUnreadReaction;
  };
  expect([await react('✅', 'poll:0'), await react('👍')]).toEqual([false, true]);
});

test('the newest of a burst of unread counts wins, and the list is not re-rendered for each', async () => {
  let updates = 0;
  const stop = useConversationListStore.subscribe(() => {
    updates += 1;
  });
  const counts = Array.from({ length: 50 }, (_, index) => index + 1);
  await Promise.all(
    counts.map((unreadCount) => handleUnreadCountChanged({ conversationId: 'chat', unreadCount })),
  );
  stop();
  expect(await getLocalConversation('chat')).toMatchObject({ unreadCount: 50 });
  expect(updates).toBeLessThan(5);
});

test('a chat has no unread messages while its end is visible', async () => {
  const count = async (unreadCount: number) => {
    await handleUnreadCountChanged({ conversationId: 'chat', unreadCount });
    return (await getLocalConversation('chat'))?.unreadCount;
  };
  store().setActiveConversation('chat', context);
  expect(await count(1)).toBe(0);
  store().setActiveConversationAtBottom(false);
  expect(await count(2)).toBe(2);
  store().setActiveConversationAtBottom(true);
  expect(await count(0)).toBe(0);
});

test('messages that were read do not become unread again before the server receives the read mark', async () => {
  const count = async (unreadCount: number) => {
    await handleUnreadCountChanged({ conversationId: 'chat', unreadCount });
    return (await getLocalConversation('chat'))?.unreadCount;
  };
  const read = [{ conversationId: 'chat', sequence: '3' }];
  await advanceOwnReadMarks(read, { isSent: false });
  expect(await count(4)).toBe(0);
  await advanceOwnReadMarks(read, { isSent: true });
  expect(await count(1)).toBe(1);
});

test('new comments count as unread immediately, because no later sync reports them', async () => {
  await upsertMessages([message(1, { discussionConversationId: 'comments', discussionUnreadCount: 0 })]);
  await advanceOwnReadMarks([{ conversationId: 'comments', sequence: '3' }], { isSent: false });
  await handleUnreadCountChanged({ conversationId: 'comments', unreadCount: 2 });
  expect((await getMessageById('message-1'))?.discussionUnreadCount).toBe(2);
});

test('an unread count reported before a sync does not return after it', async () => {
  await commitInboxBaseline('1');
  const conversations = [{ conversationId: 'chat', unreadCount: 12 }];
  vi.stubGlobal('fetch', async () => Response.json({ revision: '2', hasMore: false, conversations }));
  const { setUnreadCount } = useConversationListStore.getState();
  const { promise: countStored, resolve: finishStoring } = Promise.withResolvers<void>();
  useConversationListStore.setState({ setUnreadCount: () => countStored });
  const updates = [11, 13].map((unreadCount) =>
    handleUnreadCountChanged({ conversationId: 'chat', unreadCount }),
  );
  await runInboxSync('push');
  useConversationListStore.setState({ setUnreadCount });
  finishStoring();
  await Promise.all(updates);
  expect(await getLocalConversation('chat')).toMatchObject({ unreadCount: 12 });
});

test.each([
  ['is kept if the page is older', 11, 13],
  ['is replaced if the page is newer', 20, 20],
])(
  'an unread count that is reported while a page of the inbox is loading %s',
  async (_, firstServerCount, finalCount) => {
    await commitInboxBaseline('1');
    const { setUnreadCount } = useConversationListStore.getState();
    const { promise: countStored, resolve: finishStoring } = Promise.withResolvers<void>();
    useConversationListStore.setState({ setUnreadCount: () => countStored });
    const updates: Promise<void>[] = [];
    vi.stubGlobal('fetch', async (url: string) => {
      const isChanged = url.includes('since=1');
      const conversations = isChanged
        ? [{ conversationId: 'chat', unreadCount: updates[0] ? finalCount : firstServerCount }]
        : [];
      if (!updates[0]) {
        const reportCount = (unreadCount: number) =>
          handleUnreadCountChanged({ conversationId: 'chat', unreadCount });
        updates.push(reportCount(12), reportCount(13));
        await new Promise((resolve) => setTimeout(resolve, 20)); // the first is being stored
      }
      return Response.json({ revision: '2', hasMore: false, conversations });
    });
    await runInboxSync('push');
    useConversationListStore.setState({ setUnreadCount });
    finishStoring();
    await Promise.all(updates);
    await runInboxSync('push');
    expect(await getLocalConversation('chat')).toMatchObject({ unreadCount: finalCount });
  },
);

test('an unread count does not replace a newer one that another tab has stored', async () => {
  await useConversationListStore.getState().refreshFromLocal();
  await changeLocalConversation('chat', { unreadCount: 20 });
  await commitInboxBaseline('3');
  await handleUnreadCountChanged({ conversationId: 'chat', unreadCount: 0, inboxRevision: '2' });
  expect(useConversationListStore.getState().conversations).toMatchObject([{ unreadCount: 20 }]);
});

test('the first message of a new chat triggers a notification', async () => {
  await commitInboxBaseline('1');
  const delta = {
    revision: '2',
    hasMore: false,
    conversations: [{ conversationId: 'new', lastMessageSequence: '1' }],
  };
  const conversation = { id: 'new', type: 'direct', participant: { id: 'eva', displayName: 'Ева' } };
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.includes('/inbox/delta')) return Response.json(delta);
    return url.endsWith('/conversations/new')
      ? Response.json({ conversation })
      : new Response('{}', { status: 404 });
  });
  const encrypted = await prepareStubEnvelope('new', 0, 'Привет');
  const message = await envelope(1, '', { conversationId: 'new', senderId: 'eva', ...encrypted });
  await handleIncomingNew({ conversationId: 'new', message });
  const listNotifications = () => [...drawer.values()].map(({ title, body }) => `${title}: ${body}`);
  await vi.waitFor(() => expect(listNotifications()).toEqual(['Ева: Привет']));
});
