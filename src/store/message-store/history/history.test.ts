import { beforeEach, expect, test, vi } from 'vitest';
import { loadMoreHistory } from '@/features/chat/timeline/load-more-history';
import type { ViewportReport } from '@/features/chat/timeline/timeline-list-types';
import { contextOfDetail } from '@/messaging/chat-context';
import type { MessageEnvelope } from '@/model/types/messages';
import { setOnlineForTest } from '@/platform/network.node';
import { emitServerEvent } from '@/session/server-events';
import { upsertLocalConversation } from '@/storage/conversations';
import { getMessageById, getReactionsForMessages, readChainLinks, upsertMessages } from '@/storage/messages';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import { loadStandaloneMessageRow, useMessageStore } from '..';

const context = contextOfDetail({ id: 'chat', type: 'direct' });
const store = () => useMessageStore.getState();
const listSequences = () => store().byConversation.chat!.rows.map((row) => Number(row.sequence));
const descending = (from: number, to: number) =>
  Array.from({ length: from - to + 1 }, (_, index) => from - index);
const linkedMessage = (sequence: number) => message(sequence, { prevSequence: String(sequence - 1) });

/** Lets the server respond with its page of older messages. */
let respond: () => void;

beforeEach(async () => {
  signInNewUser();
  vi.stubGlobal('fetch', async () => {
    await new Promise<void>((resolve) => (respond = resolve));
    const messages = descending(60, 51).map((sequence) => {
      const { messageId: id, ...record } = linkedMessage(sequence);
      return { ...record, id, reactions: [] } as unknown as MessageEnvelope;
    });
    return Response.json({ messages, hasMore: true, nextCursor: '51' });
  });
  await upsertLocalConversation(chat({ lastMessageSequence: '120' }));
  await upsertMessages(descending(120, 61).map(linkedMessage));
  await store().openConversation(context, { localOnly: true, atEnd: true });
  await store().loadOlderHistory(context);
});

test('an older page requested before a jump is not added to the messages jumped to', async () => {
  expect(listSequences()).toEqual(descending(120, 61));
  const loading = store().loadOlderHistory(context);
  await vi.waitFor(() => expect(respond).toBeDefined());
  await store().jumpToMessage(context, 'message-100');
  const rowsBefore = listSequences();
  expect(rowsBefore).toEqual(descending(115, 80));
  respond();
  await loading;
  expect(listSequences()).toEqual(rowsBefore);
  await store().loadOlderHistory(context);
  expect(listSequences()).toEqual(descending(115, 51));
});

test('a page that is still loading does not undo changes that arrive in the meantime', async () => {
  const previousRespond = respond;
  const loading = store().loadOlderHistory(context);
  await vi.waitFor(() => expect(respond).not.toBe(previousRespond));
  const reaction = { userId: 'boris', emoji: '👍' };
  emitServerEvent('message.reaction_changed', {
    ...reaction,
    conversationId: 'chat',
    messageId: 'message-55',
  });
  const deletedAt = '2026-03-02T10:00:00.000Z';
  emitServerEvent('message.deleted', { conversationId: 'chat', messageId: 'message-56', deletedAt });
  const getStoredReactions = async () => (await getReactionsForMessages(['message-55'])).get('message-55');
  await expect.poll(getStoredReactions).toEqual([reaction]);
  respond();
  await loading;
  await expect.poll(getStoredReactions).toEqual([reaction]);
  await expect.poll(() => getMessageById('message-56')).toMatchObject({ deletedAt });
});

test('a single message that is still loading does not undo a reaction that arrives in the meantime', async () => {
  const { messageId: id, ...record } = linkedMessage(100);
  const response = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => response.promise);
  const loading = loadStandaloneMessageRow('chat', id, null);
  const reaction = { userId: 'boris', emoji: '👍' };
  emitServerEvent('message.reaction_changed', { ...reaction, conversationId: 'chat', messageId: id });
  const getStoredReactions = async () => (await getReactionsForMessages([id])).get(id);
  await expect.poll(getStoredReactions).toEqual([reaction]);
  response.resolve(Response.json({ message: { ...record, id, reactions: [] } }));
  await loading;
  await expect.poll(getStoredReactions).toEqual([reaction]);
});

test('newer messages requested before a return to the end do not appear below it', async () => {
  await store().jumpToMessage(context, 'message-70');
  expect(listSequences()).toEqual(descending(85, 61));
  await upsertMessages(descending(220, 121).map(linkedMessage));
  await Promise.all([store().returnToLiveTail(context), store().loadNewerHistory(context)]);
  expect(listSequences()).toEqual(descending(220, 181));
  expect(store().byConversation.chat).toMatchObject({ hasMoreNewer: false, isLoadingNewer: false });
});

test.each([
  ['is removed if the server reports that nothing is older', { hasMore: false }, descending(120, 111)],
  ['is kept if the server does not say so', {}, descending(120, 61)],
])("history older than the server's oldest message %s", async (_, end, remaining) => {
  const messages = descending(120, 111)
    .map(linkedMessage)
    .map(({ messageId: id, ...record }) => ({ ...record, id }));
  vi.stubGlobal('fetch', async () => Response.json({ messages, ...end }));
  await store().openConversation(context, { atEnd: true });
  expect((await readChainLinks('chat', -1)).map(({ sequence }) => Number(sequence))).toEqual(remaining);
});

test.each([
  ['while offline', false, 1],
  ['from a failing server', true, 3],
])('an open chat does not keep requesting its history %s', async (_, isOnline, requestCount) => {
  const requests = vi.fn(async () => new Response(null, { status: 503 }));
  vi.stubGlobal('fetch', requests);
  vi.useFakeTimers();
  setOnlineForTest(isOnline);
  // Mimics the timeline's list, which reports its viewport after every change.
  const viewportAtTop: ViewportReport = {
    visible: [],
    isUserScroll: false,
    height: 800,
    toStart: 0,
    toEnd: 5000,
  };
  const stop = useMessageStore.subscribe(() => loadMoreHistory(context, viewportAtTop));
  try {
    store().setActiveConversation('chat', context);
    await store().loadOlderHistory(context);
    await vi.advanceTimersByTimeAsync(3900); // retries follow after 1 s, 2 s and 4 s
    expect(requests).toHaveBeenCalledTimes(requestCount);
    stop();
    setOnlineForTest(false);
    setOnlineForTest(true);
    await store().loadOlderHistory(context);
    expect(requests).toHaveBeenCalledTimes(requestCount + 1);
  } finally {
    stop();
    setOnlineForTest(true);
    vi.useRealTimers();
  }
});
