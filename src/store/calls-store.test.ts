import { beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { isServerTimeKnown, learnServerTime } from '@/core/clock';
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
  const answer = async <T>(make: () => T): Promise<T> => {
    const { fails, delay } = server;
    const made = fails ? null : make();
    await delay;
    if (fails) throw new Error('503');
    return made as T;
  };
  return {
    getCallHistory: ({ before = '~', limit = 0 }) =>
      answer(() => {
        server.pages += 1;
        const older = server.calls.filter(({ call }) => call.createdAt < before);
        const calls = older.slice(0, limit);
        return { calls, nextCursor: older.length > limit ? calls.at(-1)!.call.createdAt : null };
      }),
    deleteCallFromHistory: (id: string) =>
      answer(() => {
        server.calls = server.calls.filter(({ call }) => call.id !== id);
      }),
    clearCallHistory: () =>
      answer(() => {
        server.calls = [];
      }),
  };
});
const { useCallsStore } = await import('./calls-store');
learnServerTime(Date.now() + 60_000); // this device's clock is behind

const at = (minute: number) => new Date(Date.UTC(2026, 2, 1, 10, minute)).toISOString();
const past = (id: string, minute: number, endReason = 'MISSED') =>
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
const shown = () => store().calls.map(({ callId }) => callId);

/** Holds back responses until the returned function is called. */
function holdAnswers() {
  let release = () => {};
  server.delay = new Promise((resolve) => (release = resolve));
  return () => {
    release();
    server.delay = Promise.resolve();
  };
}

let person: string;

/** Signs in as after a restart. */
function signInAgain() {
  setActiveAccountScope(null);
  setActiveAccountScope(person);
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
}

beforeEach(() => {
  setDecoyMode(false);
  person = signInNewUser();
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
  server.calls = [past('c', 3), past('b', 2), past('a', 1)];
  server.fails = false;
});

test('the log shows the stored calls without the server, then its newest page replaces them', async () => {
  server.fails = true;
  await store().loadLocalFirst();
  await store().refresh();
  expect(store()).toMatchObject({ calls: [], isLoaded: false, isRefreshing: false });

  server.fails = false;
  await store().refresh();
  expect(shown()).toEqual(['c', 'b', 'a']);
  await upsertLocalCalls([finished('deleted elsewhere')]);
  useCallsStore.setState({ calls: [], isLoaded: false });
  await store().loadLocalFirst();
  expect(shown()).toEqual(['deleted elsewhere', 'c', 'b', 'a']);
  await store().refresh();
  expect(shown()).toEqual(['c', 'b', 'a']);
});

const callsUntil = (minute: number, length: number) =>
  Array.from({ length }, (_, index) => past(String(minute - index), minute - index));

test('the log has no gaps where this device never learned of a call', async () => {
  const everything = callsUntil(59, 59);
  server.calls = everything.slice(-15);
  await store().refresh();
  server.calls = everything;
  signInAgain();
  await store().recordFinishedCall(finished('59')); // the ones in between were answered elsewhere
  await store().loadLocalFirst();
  const readAll = async () => {
    await store().refresh();
    while (store().nextCursor) await store().loadMore();
    expect(shown()).toEqual(everything.map(({ call }) => call.id));
  };
  await readAll();

  everything.unshift(...callsUntil(99, 40));
  await store().recordFinishedCall(finished('99'));
  await readAll();
});

test('older pages are appended and kept, but not one that the log has moved past', async () => {
  server.calls = callsUntil(45, 45);
  await store().refresh();
  expect(store().nextCursor).toBe(at(16));
  const whenSeen: boolean[] = [];
  const stop = useCallsStore.subscribe((now, before) => {
    if (now.nextCursor !== before.nextCursor) whenSeen.push(now.isLoadingMore);
  });
  await Promise.all([store().loadMore(), store().loadMore()]);
  stop();
  expect(whenSeen).toEqual([false]); // a search continues from there immediately
  expect(shown()).toHaveLength(45);
  expect(store().nextCursor).toBeNull();

  server.calls = callsUntil(46, 46);
  await store().refresh();
  expect(shown()).toEqual(server.calls.map(({ call }) => call.id));
  expect(store().nextCursor).toBeNull();
  server.calls = callsUntil(77, 77); // one of them would be missing between the pages
  await store().refresh();
  expect(shown()).toHaveLength(30);

  const release = holdAnswers();
  const older = store().loadMore();
  useCallsStore.setState({ nextCursor: at(20) });
  release();
  await older;
  expect(shown()).toHaveLength(30);
  expect(store()).toMatchObject({ nextCursor: at(20), isLoadingMore: false });
});

test('a response for the previous account, or for the other PIN, changes nothing', async () => {
  for (const change of [signInNewUser, () => setDecoyMode(true)]) {
    const release = holdAnswers();
    const answers = [
      store().refresh(),
      store()
        .remove('c')
        .catch(() => {}),
    ];
    change();
    release();
    await Promise.all(answers);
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
  const release = holdAnswers();
  const removed = store().remove('b');
  expect(shown()).toEqual(['c', 'a']);
  await store().recordFinishedCall(finished('new'));
  release();
  await expect(removed).rejects.toThrow('503');
  expect(shown()).toEqual(['new', 'c', 'b', 'a']);

  useCallsStore.setState({ nextCursor: at(1) });
  const cleared = store().clearAll();
  expect(store()).toMatchObject({ calls: [], nextCursor: null });
  await expect(cleared).rejects.toThrow('503');
  expect(shown()).toEqual(['new', 'c', 'b', 'a']);
  expect(store().nextCursor).toBe(at(1));
});

test('a list requested before a call ended or was deleted is requested again', async () => {
  await store().refresh();
  const release = holdAnswers();
  const refreshed = store().refresh();
  await vi.waitFor(() => expect(store().isRefreshing).toBe(true));
  const removed = store().remove('c');
  server.calls = [past('d', 4), ...server.calls];
  await store().recordFinishedCall(finished('d'));
  release();
  await Promise.all([refreshed, removed]);
  expect(shown()).toEqual(['d', 'b', 'a']);
  expect((await listLocalCalls()).map(({ callId }) => callId)).toEqual(['d', 'b', 'a']);

  await store().clearAll();
  await store().refresh();
  expect([shown(), await listLocalCalls()]).toEqual([[], []]);
});

test('calls of a hidden space do not come back with a page requested earlier', async () => {
  const release = holdAnswers();
  server.pages = 0;
  const refreshed = store().refresh();
  await vi.waitFor(() => expect(server.pages).toBe(1));
  server.calls = [];
  chatRemovals.tell('chats', new Set(['chat']));
  release();
  await refreshed;
  expect([shown(), await listLocalCalls()]).toEqual([[], []]);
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
  expect(shown()).toEqual(['kept']);
  await store().refresh(); // the server has not hidden it again yet
  expect(shown()).toEqual([]);
});

test('a call answered on another device appears in the log immediately', async () => {
  await store().refresh();
  server.calls.unshift(past('d', 4));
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
  await vi.waitFor(() => expect(shown()).toEqual(['d', 'c', 'b', 'a']));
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

  const ahead = '2100-01-01T00:00:00.000Z';
  await setCallsSeenAt(ahead);
  vi.mocked(isServerTimeKnown).mockReturnValueOnce(false); // the device's own clock may be behind
  await store().refreshMissedBadge();
  expect(await getCallsSeenAt()).toBe(ahead);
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
