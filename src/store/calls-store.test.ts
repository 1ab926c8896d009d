import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { isServerTimeKnown, recordServerTime } from '@/core/clock';
import { setDecoyMode } from '@/core/current-account';
import type { CallHistoryEntry, LocalCallRecord } from '@/model/types/calls';
import { emitServerEvent } from '@/session/server-events';
import { listLocalCalls, upsertLocalCalls } from '@/storage/calls';
import { upsertLocalConversations } from '@/storage/conversations';
import { upsertLocalSpaces } from '@/storage/spaces';
import { chat, signInNewUser, space } from '@/storage/test-fixtures';
import { getCallsSeenAt, setCallsSeenAt } from '@/storage/ui-state';
import { useAuthStore } from './auth-store';
import { chatRemovals } from './conversation-list-store/removed-chats';
import { rememberRevealedSpaces } from './revealed-spaces';

const server = vi.hoisted(() => ({
  calls: [] as CallHistoryEntry[],
  fails: false,
  /** How many were requested. */
  pages: 0,
  /** Delays the next responses after the server has computed them. */
  delay: Promise.resolve(),
}));

vi.mock('@/core/clock', { spy: true });
vi.mock('@/api/calls-api', () => {
  const respond = async <T>(createResult: () => T): Promise<T> => {
    const { fails, delay } = server;
    const result = fails ? null : createResult();
    await delay;
    if (fails) throw new Error('503');
    return result as T;
  };
  return {
    getCallHistory: ({ before = '~', limit = 0 }) =>
      respond(() => {
        server.pages += 1;
        const older = server.calls.filter(({ call }) => call.createdAt < before);
        const calls = older.slice(0, limit);
        return { calls, nextCursor: older.length > limit ? calls.at(-1)!.call.createdAt : null };
      }),
    deleteCallFromHistory: (id: string) =>
      respond(() => {
        server.calls = server.calls.filter(({ call }) => call.id !== id);
      }),
    clearCallHistory: () =>
      respond(() => {
        server.calls = [];
      }),
  };
});
const { useCallsStore } = await import('./calls-store');
recordServerTime(Date.now() + 60_000); // this device's clock is behind

const at = (minute: number) => new Date(Date.UTC(2026, 2, 1, 10, minute)).toISOString();
const historyEntry = (id: string, minute: number, endReason = 'MISSED') =>
  ({
    call: {
      id,
      conversationId: 'chat',
      callerId: 'boris',
      media: 'AUDIO',
      endReason,
      durationSeconds: null,
      createdAt: at(minute),
    },
    peer: { id: 'boris', displayName: 'Борис', username: null, avatarUrl: null },
  }) as CallHistoryEntry;
const finished = (callId: string, fields: Partial<LocalCallRecord> = {}): LocalCallRecord => ({
  callId,
  conversationId: 'chat',
  peerUserId: 'boris',
  peerDisplayName: 'Борис',
  peerUsername: null,
  peerAvatarUrl: null,
  isOutgoing: false,
  media: 'AUDIO',
  outcome: 'MISSED',
  durationSeconds: null,
  createdAt: at(59),
  ...fields,
});

const store = () => useCallsStore.getState();
const listIds = () => store().calls.map(({ callId }) => callId);

/** Holds back responses until the returned function is called. */
function delayResponses() {
  let release = () => {};
  server.delay = new Promise((resolve) => (release = resolve));
  return () => {
    release();
    server.delay = Promise.resolve();
  };
}

let userId: string;

/** Signs in as after a restart. */
function signInAgain() {
  setActiveAccountScope(null);
  setActiveAccountScope(userId);
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
}

beforeEach(() => {
  setDecoyMode(false);
  userId = signInNewUser();
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
  server.calls = [historyEntry('c', 3), historyEntry('b', 2), historyEntry('a', 1)];
  server.fails = false;
});

test('the log shows the stored calls without the server, then its newest page replaces them', async () => {
  server.fails = true;
  await store().loadLocalFirst();
  await store().refresh();
  expect(store()).toMatchObject({ calls: [], isLoaded: false, isRefreshing: false });

  server.fails = false;
  await store().refresh();
  expect(listIds()).toEqual(['c', 'b', 'a']);
  await upsertLocalCalls([finished('deleted elsewhere')]);
  useCallsStore.setState({ calls: [], isLoaded: false });
  await store().loadLocalFirst();
  expect(listIds()).toEqual(['deleted elsewhere', 'c', 'b', 'a']);
  await store().refresh();
  expect(listIds()).toEqual(['c', 'b', 'a']);
});

const createCalls = (minute: number, length: number) =>
  Array.from({ length }, (_, index) => historyEntry(String(minute - index), minute - index));

test('the log has no gaps where this device never learned of a call', async () => {
  const allCalls = createCalls(59, 59);
  server.calls = allCalls.slice(-15);
  await store().refresh();
  server.calls = allCalls;
  signInAgain();
  await store().recordFinishedCall(finished('59')); // the ones in between were answered elsewhere
  await store().loadLocalFirst();
  const readAll = async () => {
    await store().refresh();
    while (store().nextCursor) await store().loadMore();
    expect(listIds()).toEqual(allCalls.map(({ call }) => call.id));
  };
  await readAll();

  allCalls.unshift(...createCalls(99, 40));
  await store().recordFinishedCall(finished('99'));
  await readAll();
});

test('older pages are kept after a refresh, unless calls may be missing in between or the cursor has changed', async () => {
  server.calls = createCalls(45, 45);
  await store().refresh();
  expect(store().nextCursor).toBe(at(16));
  const loadingStates: boolean[] = [];
  const stop = useCallsStore.subscribe((state, previous) => {
    if (state.nextCursor !== previous.nextCursor) loadingStates.push(state.isLoadingMore);
  });
  await Promise.all([store().loadMore(), store().loadMore()]);
  stop();
  expect(loadingStates).toEqual([false]); // a search continues from there immediately
  expect(listIds()).toHaveLength(45);
  expect(store().nextCursor).toBeNull();

  server.calls = createCalls(46, 46);
  await store().refresh();
  expect(listIds()).toEqual(server.calls.map(({ call }) => call.id));
  expect(store().nextCursor).toBeNull();
  server.calls = createCalls(77, 77); // one of them would be missing between the pages
  await store().refresh();
  expect(listIds()).toHaveLength(30);

  const release = delayResponses();
  const older = store().loadMore();
  useCallsStore.setState({ nextCursor: at(20) });
  release();
  await older;
  expect(listIds()).toHaveLength(30);
  expect(store()).toMatchObject({ nextCursor: at(20), isLoadingMore: false });
});

test('a response for the previous account, or for the other PIN, changes nothing', async () => {
  for (const change of [signInNewUser, () => setDecoyMode(true)]) {
    const release = delayResponses();
    const requests = [
      store().refresh(),
      store()
        .remove('c')
        .catch(() => {}),
    ];
    change();
    release();
    await Promise.all(requests);
    expect(store()).toMatchObject({ calls: [], isRefreshing: false, missedBadgeCount: 0 });
    expect(await listLocalCalls()).toEqual([]);
  }
  await store().recordFinishedCall(finished('real'));
  await store().refresh();
  expect(store()).toMatchObject({ calls: [], isLoaded: true, missedBadgeCount: 0 });
  expect(await listLocalCalls()).toEqual([]);
});

test('a failed deletion restores only the calls that it removed', async () => {
  await store().refresh();
  server.fails = true;
  const release = delayResponses();
  const removed = store().remove('b');
  expect(listIds()).toEqual(['c', 'a']);
  await store().recordFinishedCall(finished('new'));
  release();
  await expect(removed).rejects.toThrow('503');
  expect(listIds()).toEqual(['new', 'c', 'b', 'a']);

  useCallsStore.setState({ nextCursor: at(1) });
  const cleared = store().clearAll();
  expect(store()).toMatchObject({ calls: [], nextCursor: null });
  await expect(cleared).rejects.toThrow('503');
  expect(listIds()).toEqual(['new', 'c', 'b', 'a']);
  expect(store().nextCursor).toBe(at(1));
});

test('a list requested before a call ended or was deleted is requested again', async () => {
  await store().refresh();
  const release = delayResponses();
  const refreshed = store().refresh();
  await vi.waitFor(() => expect(store().isRefreshing).toBe(true));
  const removed = store().remove('c');
  server.calls = [historyEntry('d', 4), ...server.calls];
  await store().recordFinishedCall(finished('d'));
  release();
  await Promise.all([refreshed, removed]);
  expect(listIds()).toEqual(['d', 'b', 'a']);
  expect((await listLocalCalls()).map(({ callId }) => callId)).toEqual(['d', 'b', 'a']);

  await store().clearAll();
  await store().refresh();
  expect([listIds(), await listLocalCalls()]).toEqual([[], []]);
});

test('calls of a hidden space do not come back with a page requested earlier', async () => {
  const release = delayResponses();
  server.pages = 0;
  const refreshed = store().refresh();
  await vi.waitFor(() => expect(server.pages).toBe(1));
  server.calls = [];
  chatRemovals.emit('chats', new Set(['chat']));
  release();
  await refreshed;
  expect([listIds(), await listLocalCalls()]).toEqual([[], []]);
});

test('after a restart, the log names no one from a space that the code word had revealed', async () => {
  await upsertLocalSpaces([space('shown'), space('revealed')]);
  await upsertLocalConversations([
    chat({ conversationId: 'stays', spaceId: 'shown' }),
    chat({ conversationId: 'chat', spaceId: 'revealed' }),
  ]);
  await upsertLocalCalls([finished('a'), finished('kept', { conversationId: 'stays' })]);
  await rememberRevealedSpaces(['revealed']);
  signInAgain();
  await store().loadLocalFirst();
  expect(listIds()).toEqual(['kept']);
  await store().refresh(); // the server has not hidden it again yet
  expect(listIds()).toEqual([]);
});

test('a call answered on another device appears in the log immediately', async () => {
  await store().refresh();
  server.calls.unshift(historyEntry('d', 4));
  const message = {
    id: 'm',
    clientMessageId: 'm',
    conversationId: 'chat',
    sequence: '1',
    contentKind: 'SYSTEM_NOTICE',
  };
  emitServerEvent('message.new', {
    conversationId: 'chat',
    message: { ...message, createdAt: at(4), systemNoticePayload: { type: 'CALL', callId: 'd' } },
  });
  await vi.waitFor(() => expect(listIds()).toEqual(['d', 'c', 'b', 'a']));
});

test('the badge counts the calls missed since the log was last viewed', async () => {
  await store().refresh();
  expect(store().missedBadgeCount).toBe(0); // they are older than this installation
  await setCallsSeenAt(at(2));
  await store().refresh();
  expect(store().missedBadgeCount).toBe(1);
  await store().recordFinishedCall(finished('new'));
  await store().recordFinishedCall(finished('own', { isOutgoing: true }));
  expect(store().missedBadgeCount).toBe(2);
  await store().remove('new');
  expect(store().missedBadgeCount).toBe(1);
  const createdAt = new Date(Date.now() + 50_000).toISOString();
  await store().recordFinishedCall(finished('by the server’s clock', { createdAt }));
  await Promise.all([store().refreshMissedBadge(), store().markSeen()]);
  await store().refreshMissedBadge();
  expect(store().missedBadgeCount).toBe(0);

  const futureTime = '2100-01-01T00:00:00.000Z';
  await setCallsSeenAt(futureTime);
  vi.mocked(isServerTimeKnown).mockReturnValueOnce(false); // the device's own clock may be behind
  await store().refreshMissedBadge();
  expect(await getCallsSeenAt()).toBe(futureTime);
  await store().refreshMissedBadge();
  const later = new Date(Date.now() + 70_000).toISOString();
  await store().recordFinishedCall(finished('since', { createdAt: later }));
  expect(store().missedBadgeCount).toBe(1);
});

test('the badge reveals nothing about hidden chats', async () => {
  await setCallsSeenAt(at(2));
  await upsertLocalConversations([chat({ conversationId: 'hidden', secret: true })]);
  await store().recordFinishedCall(finished('x', { conversationId: 'hidden' }));
  expect(store().missedBadgeCount).toBe(0);
  await store().recordFinishedCall(finished('y'));
  expect(store().missedBadgeCount).toBe(1);
});
