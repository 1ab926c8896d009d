/** Sequences run from 9 to 145: compared as strings, many of them would be in the wrong order. */
import { beforeEach, expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import type { MessageEnvelope } from '@/model/types/messages';
import { emitServerEvent } from '@/session/server-events';
import { upsertLocalConversation } from '@/storage/conversations';
import { getMessageById, readChainLinks, upsertMessages } from '@/storage/messages';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import { useMessageStore } from '..';
import { syncMessageChanges } from '../arriving/change-feed';
import { ingestInboxMessages } from '../arriving/ingest';
import { type OnHistoryPart, readWholeHistory } from './whole-history';

const context = contextOfDetail({ id: 'chat', type: 'direct' });
const store = () => useMessageStore.getState();
const createMessages = (last: number, first = 1) =>
  Array.from({ length: last - first + 1 }, (_, index) =>
    message(first + index, { prevSequence: String(first + index - 1) }),
  );

/** The chat on the server, oldest first. */
let history: ReturnType<typeof createMessages>;
/** Changes to messages of the chat since the device's first request, one per page. */
let changes: { sequence: string; expiresAt: string }[] = [];
let onChangesRequest = () => {};
let hasLeft = false;
const expiresAt = '2036-03-02T10:00:00.000Z';

vi.stubGlobal('fetch', async (address: string) => {
  const { pathname, searchParams } = new URL(address);
  if (pathname.endsWith('/changes')) {
    const since = Number(searchParams.get('since') ?? changes.length);
    const messages = changes.slice(since, since + 1).map(({ sequence, ...change }) => {
      const { messageId: id, ...record } = message(Number(sequence));
      return { ...record, id, ...change };
    });
    const revision = since + messages.length;
    const response = Response.json({ messages, revision: `${revision}`, hasMore: revision < changes.length });
    onChangesRequest();
    return response;
  }
  if (hasLeft || !pathname.endsWith('/messages')) return new Response('{}', { status: 404 });
  const limit = Number(searchParams.get('limit'));
  const around = Number(searchParams.get('aroundMessageId')?.split('-')[1] ?? 1000);
  const before = Number(searchParams.get('beforeSequence') ?? around + limit / 2);
  const older = history.filter(({ sequence }) => Number(sequence) < before);
  const page = older.slice(-limit).reverse();
  const messages = page.map(
    ({ messageId: id, ...record }) => ({ ...record, id }) as unknown as MessageEnvelope,
  );
  return Response.json({ messages, hasMore: page.length < older.length, nextCursor: page.at(-1)?.sequence });
});

const listStored = async () => (await readChainLinks('chat', -1)).map(({ sequence }) => Number(sequence));
const allSequences = createMessages(145).map((_, index) => 145 - index);

beforeEach(async () => {
  signInNewUser();
  await upsertLocalConversation(chat());
  store().setActiveConversation('chat', context);
  history = createMessages(145);
  changes = [];
});

test.each([
  ['opening a chat', () => store().openConversation(context, { atEnd: true })],
  ['returning to a chat', () => store().resyncActiveConversation(context)],
])('%s fetches everything it has missed', async (_title, reopen) => {
  history = createMessages(9);
  await store().openConversation(context, { atEnd: true });
  history = createMessages(145);
  await reopen();
  await expect.poll(listStored).toEqual(allSequences);
});

test('a search also covers messages missing in between', async () => {
  history = createMessages(9);
  await store().openConversation(context, { atEnd: true });
  history = createMessages(145);
  await upsertMessages(createMessages(145, 106));
  await store().searchConversationHistory(context, 'дача', () => {}, { cancelled: false });
  expect(await listStored()).toEqual(allSequences);
});

test('a search also covers messages that the timeline fetches in the meantime', async () => {
  await store().openConversation(context, { atEnd: true });
  const read = new Set<string>();
  const onPart: OnHistoryPart = async (texts) => {
    for (const { sequence } of texts) read.add(sequence);
    await store().prefetchOlderHistory(context, { rowsAhead: 60 });
  };
  await readWholeHistory(context, () => false, onPart);
  expect(read.size).toBe(145);
});

test('a search also covers messages that close a gap in the meantime', async () => {
  history = createMessages(9);
  await store().openConversation(context, { atEnd: true });
  await upsertMessages(createMessages(145, 106));
  const read = new Set<string>();
  const onPart: OnHistoryPart = async (texts) => {
    for (const { sequence } of texts) read.add(sequence);
    await upsertMessages(createMessages(105, 10));
  };
  await readWholeHistory(context, () => false, onPart);
  expect(read.size).toBe(145);
});

test('messages changed before the device could receive changes are fetched again', async () => {
  await upsertMessages(createMessages(145, 9));
  history[49] = { ...history[49]!, deletedAt: '2026-03-02T10:00:00.000Z' };
  await syncMessageChanges('chat');
  expect(await getMessageById('message-50')).toMatchObject({ deletedAt: history[49].deletedAt });
});

test('leaving a chat while its messages are fetched again does not turn off the change feed for others', async () => {
  await upsertMessages(createMessages(145, 9));
  hasLeft = true;
  await syncMessageChanges('chat');
  hasLeft = false;
  history[49] = { ...history[49]!, deletedAt: '2026-03-02T10:00:00.000Z' };
  await syncMessageChanges('chat');
  expect(await getMessageById('message-50')).toMatchObject({ deletedAt: history[49].deletedAt });
});

test('a new auto-delete time reaches all messages of a chat that was never opened', async () => {
  await upsertMessages(createMessages(145, 9));
  history = history.map((record) => ({ ...record, expiresAt }));
  const { messageId: id, ...notice } = message(146, { prevSequence: '145', contentKind: 'SYSTEM_NOTICE' });
  const systemNoticePayload = { type: 'AUTO_DELETE_CHANGED' };
  emitServerEvent('message.new', {
    conversationId: 'chat',
    message: { ...notice, id, systemNoticePayload } as unknown as MessageEnvelope,
  });
  const getExpiry = (messageId: string) => getMessageById(messageId).then((record) => record?.expiresAt);
  await expect
    .poll(() => Promise.all(['message-9', 'message-145'].map(getExpiry)))
    .toEqual([expiresAt, expiresAt]);
});

test.each([
  ['at that moment', 145],
  ['for so long that all of the newest messages are new to it', 135],
])('a new auto-delete time also reaches a device that was offline %s', async (_title, newestStored) => {
  await upsertMessages(createMessages(newestStored, 9));
  history = history.map((record) => ({ ...record, deletedAt: expiresAt, expiresAt }));
  const newest = history.slice(-10).map(({ messageId: id, ...record }) => ({ ...record, id }));
  const systemNoticePayload = { type: 'AUTO_DELETE_CHANGED' };
  const withNotice = newest.map((envelope, index) =>
    index === 3 ? { ...envelope, systemNoticePayload } : envelope,
  );
  await ingestInboxMessages('chat', withNotice as unknown as MessageEnvelope[], 0);
  await expect.poll(async () => (await getMessageById('message-9'))?.deletedAt).toBe(expiresAt);
});

test('no change is missed, even among many or during a request', async () => {
  await upsertMessages(createMessages(145, 9));
  await syncMessageChanges('chat');
  const change = (sequence: number) => changes.push({ sequence: `${sequence}`, expiresAt });
  for (let sequence = 20; sequence < 32; sequence++) change(sequence);
  const getExpiry = async (sequence: number) => (await getMessageById(`message-${sequence}`))?.expiresAt;
  await syncMessageChanges('chat');
  expect([await getExpiry(20), await getExpiry(31)]).toEqual([expiresAt, expiresAt]);
  onChangesRequest = () => {
    onChangesRequest = () => {};
    change(50);
    void syncMessageChanges('chat');
  };
  await syncMessageChanges('chat');
  expect(await getExpiry(50)).toBe(expiresAt);
});

test('a message gets its new expiry time as soon as the list does, even if no change reports it', async () => {
  await upsertMessages(createMessages(145, 136));
  await syncMessageChanges('chat'); // from now on only changes are sent, and there are none
  history = history.map((record) => ({ ...record, expiresAt }));
  const newest = history.slice(-10).map(({ messageId: id, ...record }) => ({ ...record, id }));
  await ingestInboxMessages('chat', newest as unknown as MessageEnvelope[], 0);
  expect((await getMessageById('message-145'))?.expiresAt).toBe(expiresAt);
});
