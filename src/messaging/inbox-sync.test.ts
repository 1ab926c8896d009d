import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setOwnUserId } from '@/core/current-account';
import type { MessageEnvelope } from '@/model/types/messages';
import { setOnlineForTest } from '@/platform/network.node';
import { emitChannelEvent } from '@/session/server-events';
import { settings } from '@/settings';
import { getLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import { getLocalDb } from '@/storage/local-db';
import { upsertMessages } from '@/storage/messages';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import type { InboxDeltaEntry } from './inbox-delta';
import { commitInboxBaseline, getLocalInboxState, listInterruptedChats } from './inbox-state';
import {
  commitFullSyncBaseline,
  fetchInboxBaselineIfNeeded,
  fetchTails,
  onInboxApplied,
  runInboxSync,
  setInboxMessagesIngester,
  setInboxTailFetcher,
  setListsLoader,
  setNewestMessagesPreviewer,
  setUnknownConversationsLoader,
  setUnreadMutationProbe,
} from './inbox-sync';

type Page = { revision: string; hasMore?: boolean; conversations?: Partial<InboxDeltaEntry>[] };

let requestedRevisions: string[] = [];
let respond: (since: string) => Page | number | Promise<Page | number>;
/** What the message store received. */
let ingested: string[] = [];
/** Chats whose newest messages were fetched separately. */
let tails: string[] = [];
/** Number of local changes to unread counts. */
let mutations = 0;

/** The chat whose messages are never stored, as when the app closes. */
let interruptedChat: string | null = null;

setInboxMessagesIngester(async (conversationId, messages, unread) => {
  if (conversationId === interruptedChat) await new Promise(() => {});
  ingested.push(`${conversationId} ${messages.length} ${unread}`);
  return conversationId === 'gap' ? 'needs-tail' : 'ok';
});
let storeTail = async () => {};
setInboxTailFetcher((conversationId) => {
  tails.push(conversationId);
  return storeTail();
});
setUnreadMutationProbe(() => mutations);

const createEntry = (conversationId: string, fields: Partial<InboxDeltaEntry> = {}) => ({
  conversationId,
  archived: false,
  secret: false,
  muted: false,
  mutedUntil: null,
  pinned: false,
  spaceId: null,
  unreadCount: 1,
  lastMessageAt: null,
  lastMessageSequence: null,
  ...fields,
});

beforeEach(async () => {
  interruptedChat = null;
  requestedRevisions = [];
  ingested = [];
  tails = [];
  signInNewUser();
  setOwnUserId('me');
  setUnknownConversationsLoader(async () => []);
  vi.stubGlobal('fetch', async (url: string) => {
    const path = url.slice(settings.apiBaseUrl.length);
    if (!path.startsWith('/inbox/delta')) return new Response('{}', { status: 404 });
    const since = new URLSearchParams(path.split('?')[1]).get('since') ?? '';
    requestedRevisions.push(since);
    const page = await respond(since);
    if (typeof page === 'number') return new Response('{}', { status: page });
    return new Response(JSON.stringify({ hasMore: false, conversations: [], ...page }));
  });
  await upsertLocalConversation(chat());
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('the server is not contacted without a full list, or when there is nothing newer', async () => {
  respond = () => 500;
  expect((await runInboxSync('push')).status).toBe('skipped');
  await commitInboxBaseline('10');
  expect(await runInboxSync('push', '9')).toEqual({ status: 'up-to-date', changed: 0, revision: '10' });
  expect(requestedRevisions).toEqual([]);
});

test('pages are fetched in sequence, then their messages are stored and missing ones are fetched', async () => {
  await commitInboxBaseline('1');
  await upsertLocalConversation(chat({ conversationId: 'gap' }));
  await upsertLocalConversation(chat({ conversationId: 'behind' }));
  await upsertLocalConversation(chat({ conversationId: 'long' }));
  respond = (since) =>
    since === '1'
      ? {
          revision: '2',
          hasMore: true,
          conversations: [createEntry('chat', { messages: [] }), createEntry('gap', { messages: [] })],
        }
      : {
          revision: '3',
          conversations: [
            createEntry('behind', { lastMessageSequence: '7' }),
            createEntry('long', { lastMessageSequence: '8', messages: [] }),
            createEntry('chat', { removed: true }),
          ],
        };
  const listener = vi.fn();
  const unsubscribe = onInboxApplied(listener);
  expect(await runInboxSync('foreground')).toMatchObject({ status: 'ok', revision: '3' });
  unsubscribe();
  expect(listener.mock.calls).toEqual([[['chat', 'gap', 'behind', 'long'], ['chat']]]);
  expect(requestedRevisions).toEqual(['1', '2']);
  expect(ingested).toEqual(['gap 0 1', 'long 0 1']);
  expect(tails.sort()).toEqual(['behind', 'gap', 'long']);
});

test('a removed chat takes the comments on its posts with it', async () => {
  await commitInboxBaseline('1');
  await upsertMessages([message(1, { discussionConversationId: 'comments' }), message(2)]);
  respond = () => ({ revision: '2', conversations: [createEntry('chat', { removed: true })] });
  const listener = vi.fn();
  const unsubscribe = onInboxApplied(listener);
  await runInboxSync('push');
  unsubscribe();
  expect(listener).toHaveBeenCalledExactlyOnceWith(['chat'], ['chat', 'comments']);
});

test('an inbox of many pages is read to the end', async () => {
  await commitInboxBaseline('1');
  respond = (since) => ({ revision: String(Number(since) + 1), hasMore: since !== '24' });
  expect(await runInboxSync('foreground')).toMatchObject({ status: 'ok', revision: '25' });
});

test('a page that the server returns again and again is requested once', async () => {
  await commitInboxBaseline('1');
  respond = () => ({ revision: '1', hasMore: true });
  await runInboxSync('push');
  expect(requestedRevisions).toEqual(['1']);
});

test('each page is shown before the next one arrives', async () => {
  await commitInboxBaseline('1');
  const previewer = vi.fn(async () => true);
  setNewestMessagesPreviewer(previewer);
  const next = Promise.withResolvers<Page>();
  const messages = [{ ...message(1), id: 'message-1' }] as unknown as MessageEnvelope[];
  respond = (since) =>
    since === '2'
      ? next.promise
      : { revision: '2', hasMore: true, conversations: [createEntry('chat', { messages })] };
  const run = runInboxSync('foreground');
  await vi.waitFor(() => expect(previewer).toHaveBeenCalledOnce());
  next.resolve({ revision: '3' });
  await run;
});

test('a page is requested again if messages were read in the meantime', async () => {
  await commitInboxBaseline('1');
  respond = () => {
    if (requestedRevisions.length === 1) mutations += 1;
    return {
      revision: '2',
      conversations: [createEntry('chat', { unreadCount: requestedRevisions.length === 1 ? 5 : 0 })],
    };
  };
  expect((await runInboxSync('push')).status).toBe('ok');
  expect(requestedRevisions).toEqual(['1', '1']);
  expect((await getLocalConversation('chat'))?.unreadCount).toBe(0);
});

test('a message read while a page is being stored triggers the next page immediately', async () => {
  await commitInboxBaseline('1');
  setUnknownConversationsLoader(async () => {
    mutations += 1;
    return [];
  });
  respond = (since) =>
    since === '1'
      ? { revision: '2', conversations: [createEntry('chat'), createEntry('unknown')] }
      : { revision: '3', conversations: [createEntry('chat', { unreadCount: 0 })] };
  expect(await runInboxSync('push')).toMatchObject({ status: 'ok', revision: '3' });
  expect((await getLocalConversation('chat'))?.unreadCount).toBe(0);
});

test('concurrent callers share a run, which then makes one more pass', async () => {
  await commitInboxBaseline('1');
  const laterRuns: Promise<unknown>[] = [];
  respond = () => {
    if (requestedRevisions.length === 1) laterRuns.push(runInboxSync('push'), runInboxSync('push'));
    return { revision: '1' };
  };
  const result = await runInboxSync('push');
  expect(await Promise.all(laterRuns)).toEqual([result, result]);
  expect(requestedRevisions).toHaveLength(2);
});

test('the last of many quick changes is not missed', async () => {
  await commitInboxBaseline('1');
  respond = () => {
    const revision = String(requestedRevisions.length);
    if (requestedRevisions.length < 6) void runInboxSync('push');
    return { revision, conversations: [createEntry('chat', { unreadCount: requestedRevisions.length })] };
  };
  await runInboxSync('push');
  await vi.waitFor(async () => expect((await getLocalConversation('chat'))?.unreadCount).toBe(6));
});

test('changes applied before the connection broke still get their messages', async () => {
  await commitInboxBaseline('1');
  respond = (since) =>
    since === '1'
      ? { revision: '2', hasMore: true, conversations: [createEntry('chat', { messages: [] })] }
      : 404;
  expect((await runInboxSync('push')).status).toBe('error');
  expect(ingested).toEqual(['chat 0 1']);
});

test('the messages of chats that were not stored before the app closed are fetched at the next start', async () => {
  const account = signInNewUser();
  const restart = () => [null, account].forEach(setActiveAccountScope);
  await upsertLocalConversation(chat());
  await commitInboxBaseline('1');
  respond = () => ({ revision: '2', conversations: [createEntry('chat', { messages: [] })] });
  interruptedChat = 'chat';
  void runInboxSync('push');
  await expect.poll(getLocalInboxState).toMatchObject({ revision: '2' });
  interruptedChat = null;
  respond = () => ({ revision: '2' });
  for (let start = 0; start < 2; start++) {
    restart();
    await runInboxSync('foreground');
  }
  expect(tails).toEqual(['chat']);
});

test('if the app closes during a long sync, the next start does not fetch the stored messages again', async () => {
  const ids = Array.from({ length: 17 }, (_, index) => `chat ${index}`);
  for (const conversationId of ids) await upsertLocalConversation(chat({ conversationId }));
  await commitInboxBaseline('1');
  respond = () => ({ revision: '2', conversations: ids.map((id) => createEntry(id, { messages: [] })) });
  interruptedChat = 'chat 3';
  void runInboxSync('push');
  await expect.poll(() => ingested).toHaveLength(16);
  await expect.poll(() => listInterruptedChats(20)).toEqual([interruptedChat]);
});

test('only chats whose messages could not be stored are fetched at the next starts, until that succeeds', async () => {
  const account = signInNewUser();
  for (const conversationId of ['chat', 'gap']) await upsertLocalConversation(chat({ conversationId }));
  await commitInboxBaseline('1');
  const conversations = ['chat', 'gap'].map((id) => createEntry(id, { messages: [] }));
  respond = (since) => ({ revision: '2', conversations: since === '1' ? conversations : [] });
  const restart = () => [null, account].forEach(setActiveAccountScope);
  storeTail = () => new Promise(() => {}); // the app closes
  void runInboxSync('push');
  await expect.poll(() => tails).toEqual(['gap']);
  restart();
  storeTail = () => Promise.reject(new TypeError('Failed to fetch'));
  await runInboxSync('foreground');
  storeTail = async () => {};
  for (let start = 0; start < 2; start++) {
    restart();
    await runInboxSync('foreground');
  }
  expect(tails).toEqual(['gap', 'gap', 'gap']);
});

test.each([
  ['after a pause', () => vi.advanceTimersByTime(3000)],
  ['once the connection is back', () => emitChannelEvent('connected', undefined)],
])('messages that could not be fetched are requested again %s, not with every change', async (_, proceed) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await upsertLocalConversation(chat({ conversationId: 'gap' }));
  await commitInboxBaseline('1');
  const conversations = [createEntry('gap', { messages: [] })];
  respond = (since) => ({ revision: '2', conversations: since === '1' ? conversations : [] });
  storeTail = () => Promise.reject(new TypeError('Failed to fetch'));
  for (let change = 0; change < 3; change++) await runInboxSync('push');
  expect(tails).toEqual(['gap']);
  storeTail = async () => {};
  proceed();
  await expect.poll(() => listInterruptedChats(20)).toEqual([]);
  expect(tails).toEqual(['gap', 'gap']);
});

test('of many chats whose messages could not be fetched, only a few are requested until that succeeds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const chatIds = Array.from({ length: 300 }, (_, index) => `chat ${index}`);
  storeTail = () => Promise.reject(new TypeError('Failed to fetch'));
  await fetchTails(chatIds);
  for (let minute = 0; minute < 10; minute++) await vi.advanceTimersByTimeAsync(60_000);
  expect(tails.length).toBeLessThan(400);
  tails = [];
  const fetched = new Set<string>();
  storeTail = async () => {
    if (tails.length % 3 === 0) throw new TypeError('Failed to fetch');
    fetched.add(tails.at(-1)!);
  };
  await vi.advanceTimersByTimeAsync(30_000);
  await expect.poll(() => fetched.size).toBe(300);
});

test('messages that do not fit on a full device are not downloaded again until it reconnects', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await upsertLocalConversation(chat({ conversationId: 'gap' }));
  await commitInboxBaseline('1');
  respond = () => ({ revision: '2', conversations: [createEntry('gap', { messages: [] })] });
  storeTail = () => Promise.reject(new Error('database or disk is full'));
  await runInboxSync('push');
  vi.advanceTimersByTime(30_000);
  expect(tails).toEqual(['gap']);
  expect(await listInterruptedChats(20)).toEqual(['gap']);
  emitChannelEvent('connected', undefined);
  expect(tails).toEqual(['gap', 'gap']);
});

test('a full device does not download the same page again and again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await commitInboxBaseline('1');
  const db = await getLocalDb();
  const size = await db.getFirst<{ page_count: number }>('PRAGMA page_count');
  await db.getFirst(`PRAGMA max_page_count = ${size!.page_count}`);
  const conversations = Array.from({ length: 500 }, (_, i) => createEntry(`chat ${i}`, { messages: [] }));
  respond = () => ({ revision: '2', conversations });
  await runInboxSync('push');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(requestedRevisions).toEqual(['1']);
  const run = runInboxSync('push');
  void runInboxSync('push'); // for a change that the page may lack
  await run;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(requestedRevisions).toEqual(['1', '1', '1']);
});

test('while the server sends no changes, the full lists are requested less and less often', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  const loadLists = vi.fn(async () => {});
  setListsLoader(loadLists);
  await commitInboxBaseline('1');
  respond = () => 500;
  await runInboxSync('push');
  for (let minute = 0; minute < 60; minute++) await vi.advanceTimersByTimeAsync(60_000);
  expect(loadLists.mock.calls.length).toBeGreaterThan(5);
  expect(loadLists.mock.calls.length).toBeLessThan(15);
  loadLists.mockClear();
  respond = () => ({ revision: '2' });
  await runInboxSync('push');
  await vi.advanceTimersByTimeAsync(600_000);
  expect(loadLists).not.toHaveBeenCalled();
});

test('after a long time offline, the full lists soon replace a page that never arrives', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  const loadLists = vi.fn(async () => {});
  setListsLoader(loadLists);
  await commitInboxBaseline('1');
  setOnlineForTest(false);
  respond = () => 500;
  await runInboxSync('push');
  for (let minute = 0; minute < 60; minute++) await vi.advanceTimersByTimeAsync(60_000);
  expect(loadLists).not.toHaveBeenCalled();
  setOnlineForTest(true);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(loadLists).toHaveBeenCalled();
});

test('no data of one account reaches the next', async () => {
  await commitInboxBaseline('1');
  const next = signInNewUser();
  await upsertLocalConversation(chat());
  await commitInboxBaseline('1');
  const first = signInNewUser();
  await upsertLocalConversation(chat());
  await commitInboxBaseline('1');

  const conversations = [createEntry('chat', { messages: [], unreadCount: 9 }), createEntry('unknown')];
  respond = (since) => {
    if (since === '2') setActiveAccountScope(next);
    return requestedRevisions.length > 2
      ? { revision: '1' }
      : { revision: String(Number(since) + 1), hasMore: true, conversations };
  };
  await runInboxSync('push');
  expect(ingested).toEqual([]);

  // This time, the account changes while missing chats are being loaded.
  setActiveAccountScope(first);
  requestedRevisions = [];
  respond = () => (requestedRevisions.length > 1 ? { revision: '1' } : { revision: '3', conversations });
  setUnknownConversationsLoader(async () => {
    setActiveAccountScope(next);
    return ['unknown'];
  });
  await runInboxSync('push');
  expect(await getLocalInboxState()).toMatchObject({ revision: '1' });
  expect((await getLocalConversation('chat'))?.unreadCount).toBe(0);
});

test.each([
  ['requires a full sync if the group cannot be loaded', [], true],
  ['requires no full sync once the group is loaded', ['chat'], false],
])('the new name of a group %s', async (_, loaded, needsFullSync) => {
  await commitInboxBaseline('1');
  setUnknownConversationsLoader(async () => loaded);
  respond = () => ({ revision: '2', conversations: [createEntry('chat', { metadataVersion: 7 })] });
  await runInboxSync('push');
  expect(await getLocalInboxState()).toMatchObject({ revision: '2', needsFullSync });

  // Lists requested before the page arrived lack the new name. The next ones contain it.
  await commitFullSyncBaseline('1', /* isComplete */ true);
  expect(await getLocalInboxState()).toMatchObject({ needsFullSync });
  const baseline = await fetchInboxBaselineIfNeeded();
  await commitFullSyncBaseline(baseline, /* isComplete */ true);
  expect(await getLocalInboxState()).toMatchObject({ needsFullSync: false });
});
