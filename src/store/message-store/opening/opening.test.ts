import { expect, onTestFinished, test, vi } from 'vitest';
import { ownUserId, setDecoyMode, setOwnUserId } from '@/core/current-account';
import { contextOfDetail } from '@/messaging/chat-context';
import { ensureDecoyScenariosSelected, getDecoyConversationRecords } from '@/session/decoy-data';
import { changeLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import { getLocalDb } from '@/storage/local-db';
import { readUnreadState, upsertMessages } from '@/storage/messages';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import { useConversationListStore } from '@/store/conversation-list-store';
import { hasFreshPreload, ownReadMark, useMessageStore } from '..';
import { catchUp } from '../history/catch-up';
import { applyServerReadMark } from '../reading/own-read-marks';
import { preserveScrollPosition } from './openings';

const context = contextOfDetail({ id: 'chat', type: 'direct' });

test.each([
  ['a chat that is new to this device is requested again', []],
  ['the latest changes of a chat are requested again', [message(1)]],
])('%s after an error', async (_, storedMessages) => {
  signInNewUser();
  await upsertLocalConversation(chat());
  await upsertMessages(storedMessages);
  let failures = 0;
  vi.stubGlobal('fetch', async (address: string) => {
    if (!new URL(address).pathname.endsWith('/messages')) return new Response('{}', { status: 404 });
    failures += 1;
    if (failures === 1) return new Response(null, { status: 502 });
    const messages = [message(2), message(1, { prevSequence: '0' })];
    return Response.json({
      messages: messages.map(({ messageId: id, ...record }) => ({ ...record, id, reactions: [] })),
      hasMore: false,
    });
  });
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context);
  const rows = () => useMessageStore.getState().byConversation.chat?.rows.length;
  expect(rows()).toBe(storedMessages.length);
  await expect.poll(rows).toBe(2);
});

const setUpNothing = async () => 'chat';
const enterDecoyMode = async () => {
  setDecoyMode(true);
  await ensureDecoyScenariosSelected();
  return getDecoyConversationRecords()[0]!.conversationId;
};
const fillDevice = async () => {
  const db = await getLocalDb();
  const size = await db.getFirst<{ page_count: number }>('PRAGMA page_count');
  await db.getFirst(`PRAGMA max_page_count = ${size!.page_count}`);
  return 'chat';
};

test.each([
  ['the server rejects the request', 403, setUpNothing],
  ['it is a decoy chat', 200, enterDecoyMode],
  ['the device is full', 200, fillDevice],
])('a chat with messages is not requested again when %s', async (_, status, setUp) => {
  signInNewUser();
  await upsertLocalConversation(chat({ type: 'group' }));
  await upsertMessages([message(1)]);
  const conversationId = await setUp();
  onTestFinished(() => {
    vi.useRealTimers();
    setDecoyMode(false);
  });
  const { messageId: id, ...record } = message(2, { ciphertext: 'long'.repeat(20_000) });
  const page = { messages: [{ ...record, id, reactions: [] }], cursors: [], hasMore: true };
  vi.stubGlobal('fetch', async () => Response.json(page, { status }));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  useMessageStore.getState().setActiveConversation(conversationId, { ...context, conversationId });
  await useMessageStore.getState().openConversation({ ...context, conversationId });
  expect(useMessageStore.getState().byConversation[conversationId]?.rows).not.toHaveLength(0);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(vi.getTimerCount()).toBe(0);
});

test('a chat opened while offline is shown as empty as soon as the server confirms it', async () => {
  signInNewUser();
  await upsertLocalConversation(chat());
  vi.stubGlobal('fetch', async () => Response.json({ messages: [], hasMore: false }));
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context, { localOnly: true });
  const hasMoreOlder = () => useMessageStore.getState().byConversation.chat?.hasMoreOlder;
  expect(hasMoreOlder()).toBe(true);
  await catchUp(context);
  expect(hasMoreOlder()).toBe(false);
});

test('the start of the unread messages is also requested when the notification of the active chat is tapped', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ unreadCount: 20 }));
  await upsertMessages(createMessages(11, 20));
  vi.stubGlobal('fetch', async (address: string) => respondUnread(address, 20));
  const { setActiveConversation, preloadConversation } = useMessageStore.getState();
  setActiveConversation('chat', context);
  await preloadConversation('chat');
  const timeline = () => useMessageStore.getState().byConversation.chat;
  expect(timeline()?.unreadAnchorPending).toBe(true);
  await expect.poll(() => timeline()?.unreadAnchorSequence).toBe('1');
});

test('everything that arrives in a group that was empty when opened is unread', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ type: 'group' }));
  vi.stubGlobal('fetch', async () => Response.json({ messages: [], cursors: [], hasMore: false }));
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context);
  expect(ownReadMark('chat')).toBe(0n);
});

test('a message that arrives while a chat opens does not count as read just because the list has not counted it yet', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ type: 'group' }));
  vi.stubGlobal('fetch', async (address: string) => {
    if (!new URL(address).pathname.endsWith('/messages')) return new Response('{}', { status: 404 });
    const { messageId: id, ...record } = message(1);
    return Response.json({ messages: [{ ...record, id, reactions: [] }], hasMore: false });
  });
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context);
  expect(useMessageStore.getState().byConversation.chat?.rows).toHaveLength(1);
  expect(ownReadMark('chat')).toBeNull();
});

test('a chat without unread messages is rendered immediately, even if its read mark is unknown', async () => {
  signInNewUser();
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '1' }));
  await upsertMessages([message(1)]);
  await useConversationListStore.getState().refreshFromLocal();
  await useMessageStore.getState().preloadConversation('chat');
  expect(hasFreshPreload('chat')).toBe(true);
});

test.each([0, 10])(
  'a chat left before the server responds is complete on return, with %i messages stored before',
  async (storedCount) => {
    signInNewUser();
    const all = Array.from({ length: 30 }, (_, index) => message(index + 1, { prevSequence: String(index) }));
    await upsertLocalConversation(chat());
    await upsertMessages(all.slice(30 - storedCount));
    const { setActiveConversation, openConversation } = useMessageStore.getState();
    vi.stubGlobal('fetch', async (address: string) => {
      if (!new URL(address).pathname.endsWith('/messages')) return new Response('{}', { status: 404 });
      setActiveConversation(null);
      const messages = all.map(({ messageId: id, ...record }) => ({ ...record, id, reactions: [] }));
      return Response.json({ messages, hasMore: false });
    });
    setActiveConversation('chat', context);
    await openConversation(context);
    expect(useMessageStore.getState().byConversation.chat?.rows).toHaveLength(30);
  },
);

const createMessages = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) =>
    message(from + index, { prevSequence: String(from + index - 1) }),
  );

/** Returns the server's responses for a chat with this many messages, none of them read by the user. */
function respondUnread(address: string, count: number) {
  const { pathname, searchParams } = new URL(address);
  if (pathname.endsWith('/read-cursors'))
    return Response.json({ cursors: [{ userId: ownUserId(), lastReadSeq: null, readAt: null }] });
  if (!pathname.endsWith('/messages')) return new Response('{}', { status: 404 });
  const before = Number(searchParams.get('beforeSequence') ?? count + 1);
  const page = createMessages(Math.max(1, before - 40), before - 1).reverse();
  const messages = page.map(({ messageId: id, ...record }) => ({ ...record, id, reactions: [] }));
  return Response.json({ messages, hasMore: before > 41, nextCursor: messages.at(-1)?.sequence });
}

test('when the search for older unread messages ends, the oldest one found is the first', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '300' }));
  await changeLocalConversation('chat', { unreadCount: 300 });
  vi.stubGlobal('fetch', async (address: string) => respondUnread(address, 300));
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context);
  const timeline = useMessageStore.getState().byConversation.chat;
  // The search ends after six pages of 40 messages.
  expect(timeline).toMatchObject({ unreadAnchorSequence: '61', isAnchorEstimated: false });
  expect(ownReadMark('chat')).toBe(60n);
});

test('a chat that was read elsewhere since it was left opens without a first unread message', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '9' }));
  await changeLocalConversation('chat', { unreadCount: 4 });
  await upsertMessages(createMessages(1, 9));
  applyServerReadMark('chat', '5');
  const { preloadConversation, setActiveConversation } = useMessageStore.getState();
  const firstUnread = () => useMessageStore.getState().byConversation.chat?.unreadAnchorSequence;
  setActiveConversation('chat', context);
  await preloadConversation('chat');
  expect(firstUnread()).toBe('6');
  setActiveConversation(null);
  applyServerReadMark('chat', '9');
  await changeLocalConversation('chat', { unreadCount: 0 });
  await preloadConversation('chat');
  expect(firstUnread()).toBeNull();
});

/** Like `respondUnread`, but also for pages around a message. */
function respondAround(address: string, count: number) {
  const url = new URL(address);
  const around = Number(url.searchParams.get('aroundMessageId')?.replace('message-', ''));
  if (around) url.searchParams.set('beforeSequence', String(around + 21));
  return respondUnread(url.href, count);
}

test('a chat opens at its first unread message even if another device reads it for the first time meanwhile', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '300' }));
  await changeLocalConversation('chat', { unreadCount: 300 });
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.includes('beforeSequence=141')) applyServerReadMark('chat', '20');
    return respondAround(address, 300);
  });
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context);
  expect(useMessageStore.getState().byConversation.chat?.unreadAnchorSequence).toBe('21');
});

test('a chat opens at its first unread message even if the only stored one is old and read, such as a pinned message', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '300' }));
  await changeLocalConversation('chat', { unreadCount: 100 });
  await upsertMessages([message(10)]);
  applyServerReadMark('chat', '200');
  vi.stubGlobal('fetch', async (address: string) => respondAround(address, 300));
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context);
  expect(useMessageStore.getState().byConversation.chat?.unreadAnchorSequence).toBe('201');
});

test('nothing counts as read if the first unread message comes after many deleted ones', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '300' }));
  await changeLocalConversation('chat', { unreadCount: 100 });
  await upsertMessages([message(10)]);
  applyServerReadMark('chat', '10');
  vi.stubGlobal('fetch', async (address: string) => {
    const { searchParams } = new URL(address);
    const read = Number(searchParams.get('aroundMessageId')?.replace('message-', ''));
    if (!read) return respondUnread(address, 300);
    const deleted = createMessages(read + 1, read + 20).map(({ messageId: id, ...record }) => {
      return { ...record, id, reactions: [], deletedAt: record.createdAt };
    });
    return Response.json({ messages: deleted, hasMore: true });
  });
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context);
  expect(ownReadMark('chat')).toBe(10n);
});

test.each([
  ['older unread messages are missing', 42, 81, false],
  ['older unread messages are missing, and stays there if the user scrolls', 42, 81, true],
  ['the list has not counted the newest messages yet', 1, 40, false],
])(
  'on a slow connection a chat opens at a guessed message while %s',
  async (_, oldestStored, listedUnread, hasScrolled) => {
    setOwnUserId(signInNewUser());
    await upsertLocalConversation(chat({ lastMessageSequence: '81' }));
    await changeLocalConversation('chat', { unreadCount: listedUnread });
    await upsertMessages(createMessages(oldestStored, 81));
    const { promise: responsesReleased, resolve: releaseResponses } = Promise.withResolvers<void>();
    vi.stubGlobal('fetch', async (address: string) => {
      await responsesReleased;
      return respondUnread(address, 81);
    });
    const timeline = () => useMessageStore.getState().byConversation.chat;
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    useMessageStore.getState().setActiveConversation('chat', context);
    const opening = useMessageStore.getState().openConversation(context);
    await vi.waitFor(() => expect(timeline()?.isLoadingInitial).toBe(false));
    await vi.advanceTimersByTimeAsync(3000);
    vi.useRealTimers();
    await expect.poll(() => timeline()?.unreadAnchorSequence).toBe('42');
    expect(timeline()).toMatchObject({ isAnchorEstimated: true, unreadCount: listedUnread });
    expect(ownReadMark('chat')).toBeNull();
    expect((await readUnreadState('chat', ownUserId())).readUpTo).toBeNull();

    if (hasScrolled) preserveScrollPosition('chat');
    releaseResponses();
    await opening;
    expect(timeline()).toMatchObject({
      unreadAnchorSequence: '1',
      isAnchorEstimated: hasScrolled,
      unreadCount: 81,
    });
    expect(ownReadMark('chat')).toBe(0n);
  },
);

test('a chat that shows nothing yet opens at its first unread message even if the requested message was deleted', async () => {
  setOwnUserId(signInNewUser());
  await upsertLocalConversation(chat({ type: 'group', lastMessageSequence: '300' }));
  await changeLocalConversation('chat', { unreadCount: 100 });
  await upsertMessages(createMessages(290, 300));
  applyServerReadMark('chat', '200');
  const { promise: responsesReleased, resolve: releaseResponses } = Promise.withResolvers<void>();
  vi.stubGlobal('fetch', async (address: string) => {
    await responsesReleased;
    return respondAround(address, 300);
  });
  const timeline = () => useMessageStore.getState().byConversation.chat;
  useMessageStore.getState().setActiveConversation('chat', context);
  const opening = useMessageStore.getState().openConversation(context);
  await expect.poll(() => timeline()?.unreadAnchorPending).toBe(true);
  preserveScrollPosition('chat'); // the jump starts, and will find nothing
  releaseResponses();
  await opening;
  expect(timeline()).toMatchObject({ unreadAnchorPending: false, unreadAnchorSequence: '201' });
});
