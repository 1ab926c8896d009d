import { beforeEach, expect, test, vi } from 'vitest';
import { prepareStubEnvelope } from '@/crypto/legacy-stub';
import { contextOfDetail } from '@/messaging/chat-context';
import { commitInboxBaseline } from '@/messaging/inbox-state';
import { runInboxSync } from '@/messaging/inbox-sync';
import type { MessageEnvelope } from '@/model/types/messages';
import { getLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import { setFullDeviceHandler } from '@/storage/full-device';
import { getLocalDb } from '@/storage/local-db';
import { getMessageViews, readStoredMessages, upsertMessages } from '@/storage/messages';
import { chat, message, signInNewUser, unsent } from '@/storage/test-fixtures';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '..';
import { showOutgoingMessage } from '../sending/send';
import { refreshRows } from '../timeline/refresh-rows';
import { showStoredTail } from '../timeline/stored-tail';
import { inTimelineOrder } from '../timeline/timelines';
import { handleIncomingDeleted } from './incoming-changes';
import { handleIncomingNew } from './new-messages';

const context = contextOfDetail({ id: 'chat', type: 'direct' });
const store = () => useMessageStore.getState();
const getTexts = () => store().byConversation.chat!.rows.map((row) => row.renderText?.split(' ')[0] ?? null);
const onDeviceFull = vi.fn();
let newestPage: MessageEnvelope[];

/** Returns a message too long for the free space in the last page of the database. */
async function envelope(sequence: number, text: string, fields: Partial<MessageEnvelope> = {}) {
  const { messageId: id, ...record } = message(sequence, { senderId: 'boris' });
  const { ciphertext, cryptoFormat } = await prepareStubEnvelope(
    fields.conversationId ?? 'chat',
    0,
    text + ' и ещё'.repeat(2000),
  );
  const prevSequence = String(sequence - 1);
  return { ...record, id, prevSequence, ciphertext, cryptoFormat, ...fields } as MessageEnvelope;
}

async function setFreePages(pages: number) {
  const db = await getLocalDb();
  const size = await db.getFirst<{ page_count: number }>('PRAGMA page_count');
  await db.getFirst(`PRAGMA max_page_count = ${size!.page_count + pages}`);
}

beforeEach(async () => {
  signInNewUser();
  onDeviceFull.mockClear();
  setFullDeviceHandler(onDeviceFull);
  newestPage = [
    await envelope(4, 'ключ', { cryptoFormat: 'DIRECT_RATCHET_V1' }),
    await envelope(3, 'два'),
    await envelope(2, 'раз'),
  ];
  vi.stubGlobal('fetch', async (url: string) =>
    url.includes('/messages?')
      ? Response.json({ messages: newestPage, hasMore: true })
      : new Response('{}', { status: 404 }),
  );
  await upsertMessages([message(1)]);
  await store().openConversation(context, { localOnly: true, atEnd: true });
  store().setActiveConversation('chat', context);
  await setFreePages(0);
});

test.each([
  [
    'arrive',
    async () => {
      for (const arrived of newestPage.toReversed()) {
        await handleIncomingNew({ conversationId: 'chat', message: arrived });
      }
    },
  ],
  ['were missed', () => store().resyncActiveConversation(context)],
  ['are loaded with the chat', () => store().openConversation(context)],
])(
  'on a full device, messages that %s are shown unless decryptable only once, and stored later',
  async (_, receive) => {
    await receive();
    await showStoredTail('chat');
    refreshRows(['chat']); // as if another tab had written there
    await inTimelineOrder('chat', async () => {});
    expect(getTexts()).toEqual(['два', 'раз', null]);
    expect(onDeviceFull).toHaveBeenCalledOnce();
    const ids = newestPage.map(({ id }) => id);
    expect((await readStoredMessages(ids)).size).toBe(0);
    expect((await getMessageViews(ids)).size).toBe(0);

    await setFreePages(1000);
    await store().resyncActiveConversation(context);
    expect((await readStoredMessages(ids)).size).toBe(3);
    expect(getTexts().slice(1)).toEqual(['два', 'раз', null]);
  },
);

test('a message that still fits is shown after those that could not be stored', async () => {
  const { ciphertext, cryptoFormat } = await prepareStubEnvelope('chat', 0, 'три');
  const short = await envelope(4, '', {
    ciphertext,
    cryptoFormat: cryptoFormat as MessageEnvelope['cryptoFormat'],
  });
  newestPage = [short, await envelope(3, 'два'), await envelope(2, 'раз')];
  for (const message of newestPage.toReversed()) await handleIncomingNew({ conversationId: 'chat', message });
  expect((await readStoredMessages([short.id])).size).toBe(1);
  expect(getTexts()).toEqual(['три', 'два', 'раз', null]);
});

test.each([
  ['more than a page', 20],
  ['messages so long that few fit on a page', 5],
])('after a lost connection, the chat catches up on %s', async (_, firstPageEnd) => {
  const missed = await Promise.all(
    Array.from({ length: 70 }, (_, index) => envelope(index + 2, String(index + 2))),
  );
  vi.stubGlobal('fetch', async (url: string) => {
    const query = new URL(url).searchParams;
    const before = Number(query.get('beforeSequence') ?? 100);
    const end = query.has('aroundMessageId')
      ? firstPageEnd
      : missed.filter(({ sequence }) => Number(sequence) < before).length;
    return Response.json({ messages: missed.slice(Math.max(0, end - 40), end).toReversed(), hasMore: true });
  });
  await store().resyncActiveConversation(context);
  const missedTexts = Array.from({ length: 70 }, (_, index) => String(71 - index));
  expect(getTexts()).toEqual([...missedTexts, null]);
});

test.each([
  ['jumps to its end', () => store().returnToLiveTail(context)],
  ['scrolls on', () => store().loadNewerHistory(context)],
])(
  'messages that could not be stored appear when a reader further up in the chat %s',
  async (_, showNewest) => {
    await setFreePages(1000);
    const older = Array.from({ length: 60 }, (_, index) =>
      message(index + 1, { prevSequence: String(index) }),
    );
    await upsertMessages(older);
    await store().jumpToMessage(context, 'message-30');
    await setFreePages(0);
    const receiveMessage = async (sequence: number, text: string) =>
      handleIncomingNew({ conversationId: 'chat', message: await envelope(sequence, text) });
    newestPage = [await envelope(62, 'два'), await envelope(61, 'раз')];
    await receiveMessage(61, 'раз');
    await receiveMessage(62, 'два');
    await handleIncomingDeleted({ conversationId: 'chat', messageId: 'message-61', deletedAt: '2030' });
    expect(getTexts()[0]).toBeNull();
    await showNewest();
    expect(getTexts().slice(0, 3)).toEqual(['два', null, null]);
    expect(store().byConversation.chat!.rows[1]).toMatchObject({ messageId: 'message-61', isDeleted: true });
  },
);

test("the user's own message is shown only once if it arrives before its failed write is noticed", async () => {
  useAuthStore.setState({ user: { id: 'anna' } as never });
  const message = await envelope(2, 'раз', { senderId: 'anna' });
  await handleIncomingNew({ conversationId: 'chat', message });
  showOutgoingMessage(unsent('client-2', { draftText: 'раз' }), 'delivered');
  expect(getTexts()).toEqual(['раз', null]);
});

test('the list shows new messages on a full device, even of a new chat', async () => {
  useAuthStore.setState({ status: 'authenticated', user: { id: 'anna' } as never });
  const list = () => useConversationListStore.getState();
  const lines = () =>
    list().conversations.map((chat) => [
      chat.participantDisplayName,
      chat.lastPreviewText?.split(' ')[0],
      chat.lastMessageSequence,
    ]);
  await setFreePages(1000);
  await upsertLocalConversation(chat({ participantDisplayName: 'Борис', lastMessageSequence: '1' }));
  await commitInboxBaseline('1');
  await list().refreshFromLocal();
  const db = await getLocalDb();
  const writes = ['INSERT', 'UPDATE'];
  for (const write of writes) {
    await db.exec(`CREATE TRIGGER no_${write} BEFORE ${write} ON local_conversations
      BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  }
  const entry = async (conversationId: string, text: string) => ({
    conversationId,
    lastMessageSequence: '2',
    messages: [await envelope(2, text, { conversationId, id: `of ${conversationId}` })],
  });
  const conversations = [await entry('chat', 'раз'), await entry('new', 'два')];
  const detail = { id: 'new', type: 'direct', participant: { id: 'vera', displayName: 'Вера' } };
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.includes('/inbox/delta')) return Response.json({ revision: '2', hasMore: false, conversations });
    return url.endsWith('/conversations/new')
      ? Response.json({ conversation: detail })
      : new Response('{}', { status: 404 });
  });
  await runInboxSync('push');
  await vi.waitFor(() =>
    expect(lines()).toEqual(
      expect.arrayContaining([
        ['Борис', 'раз', '2'],
        ['Вера', 'два', '2'],
      ]),
    ),
  );
  expect(await getLocalConversation('new')).toBeNull();

  for (const write of writes) await db.exec(`DROP TRIGGER no_${write}`);
  await runInboxSync('push');
  await vi.waitFor(async () => expect((await getLocalConversation('new'))?.lastPreviewText).toMatch(/^два/));
  expect(lines()).toHaveLength(2);
});
