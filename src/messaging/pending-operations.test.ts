import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setMessageReaction } from '@/api/messages-api';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode, setOwnUserId } from '@/core/current-account';
import { ApiError, apiClient } from '@/session/api-client';
import { getAccountDb } from '@/storage/local-db';
import {
  deletePendingOperation,
  enqueuePendingOperation,
  listPendingOperations,
  readPendingPrefs,
} from '@/storage/pending-operations';
import {
  flushPendingOperations,
  queueChange,
  queueConversationPrefs,
  queueMessageDelete,
  queueMessageEdit,
  queueReactionClear,
  queueReactionSet,
  runInChangeOrder,
  saveConversationPrefs,
} from './pending-operations';

const MESSAGE = {
  id: 'm1',
  conversationId: 'c',
  sequence: '1',
  clientMessageId: 'm1',
  createdAt: '2026-03-01T10:00:00Z',
};

/** Requests that reached the server, as "METHOD path body". */
let sent: string[];
let respond: (path: string) => unknown;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] }); // nothing is sent again automatically
  setActiveAccountScope(`person-${Math.random()}`);
  sent = [];
  respond = () => ({});
  for (const method of ['put', 'patch', 'post', 'delete'] as const) {
    vi.spyOn(apiClient, method).mockImplementation(async (path: string, body?: unknown) => {
      const result = respond(path);
      if (result instanceof Error) throw result;
      const hasBody = method !== 'delete' && body !== undefined;
      const request = `${method} ${path.split('/').slice(3).join('/')}`;
      sent.push(hasBody ? `${request} ${JSON.stringify(body)}` : request);
      return result as never;
    });
  }
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('only the latest change to a message is sent', async () => {
  await queueReactionSet('c', 'm1', '👍');
  await queueReactionClear('c', 'm1');
  await queueMessageEdit('c', 'm2', 'first');
  vi.setSystemTime(Date.now() - 3_600_000); // the clock is corrected
  await queueMessageEdit('c', 'm2', 'second');
  await queueMessageEdit('c', 'm3', 'gone anyway');
  await queueMessageDelete('c', 'm3');
  await flushPendingOperations();
  expect(sent).toEqual([
    'delete messages/m1/reactions',
    'patch messages/m2 {"ciphertext":"second"}',
    'delete messages/m3',
  ]);
  expect(await listPendingOperations()).toEqual([]);
});

test.each([
  [
    'are deleted if it no longer exists',
    async () => ({ message: { ...MESSAGE, deletedAt: MESSAGE.createdAt } }),
    1,
  ],
  ['stay if the user has left the chat', () => Promise.reject(new ApiError(404)), 0],
])('the files of a message that cannot be deleted %s', async (_what, getMessage, deletedCount) => {
  vi.spyOn(apiClient, 'get').mockImplementation(getMessage as never);
  respond = (path) => (path.includes('/messages/') ? new ApiError(404) : {});
  const payload = { files: ['10000000-0000-4000-8000-000000000001'] };
  await queueChange({ kind: 'message_delete', conversationId: 'c', targetId: 'm1', payload }).sendLater();
  await flushPendingOperations();
  expect(sent).toHaveLength(deletedCount);
});

test('the deletion of a message with an invalid file id is not repeated', async () => {
  const payload = { files: ['../users/me'] };
  await queueChange({ kind: 'message_delete', conversationId: 'c', targetId: 'm1', payload }).sendLater();
  await flushPendingOperations();
  expect(await listPendingOperations()).toEqual([]);
});

test('settings of a chat are merged, and a newer one that was already sent is not undone', async () => {
  await queueConversationPrefs('c', { archived: true, muted: true, mutedUntil: '2030-01-01T00:00:00Z' });
  await saveConversationPrefs('c', { muted: false });
  await flushPendingOperations();
  expect(sent).toEqual(['patch prefs {"muted":false}', 'patch prefs {"archived":true}']);
});

test('a pending change gives way to a newer one that is being sent', async () => {
  await queueReactionSet('c', 'm1', '👍');
  const newer = runInChangeOrder('m1', async () => {
    await setMessageReaction('c', 'm1', '🔥');
    for (const { operationId } of await listPendingOperations()) await deletePendingOperation(operationId);
  });
  await Promise.all([flushPendingOperations(), newer]);
  expect(sent).toEqual(['put messages/m1/reactions {"emoji":"🔥"}']);
});

test.each([503, 401])('a %i response stops the queue, a refused change does not', async (status) => {
  await queueMessageEdit('c', 'refused', 'x');
  await queueMessageEdit('c', 'busy', 'x');
  await queueMessageEdit('c', 'last', 'x');
  respond = (path) => {
    if (path.includes('refused')) return new ApiError(404);
    return path.includes('busy') ? new ApiError(status) : {};
  };
  await flushPendingOperations();
  const pending = await listPendingOperations();
  expect(pending.map(({ targetId, attemptCount }) => [targetId, attemptCount])).toEqual([
    ['busy', 1],
    ['last', 0],
  ]);
  expect(sent).toEqual([]);
});

test.each([new RangeError('a bug in the app'), new ApiError(500), new ApiError(504)])(
  'a change that always fails with "%s" delays the others by one pause only',
  async (failure) => {
    for (const id of ['broken1', 'broken2', 'intact', 'last']) await queueMessageEdit('c', id, 'x');
    respond = (path) => (path.includes('broken') ? failure : {});
    for (let attempt = 0; attempt < 3; attempt++) await flushPendingOperations();
    expect(sent).toEqual([
      'patch messages/intact {"ciphertext":"x"}',
      'patch messages/last {"ciphertext":"x"}',
    ]);
    expect(await listPendingOperations()).toMatchObject([{ targetId: 'broken1' }, { targetId: 'broken2' }]);
  },
);

test('changes to one message keep their order until one of them fails repeatedly', async () => {
  await queueReactionSet('c', 'm', '👍');
  await queueMessageEdit('c', 'm', 'x');
  respond = () => new ApiError(503);
  await flushPendingOperations();
  respond = () => ({});
  await flushPendingOperations();
  expect(sent).toEqual(['put messages/m/reactions {"emoji":"👍"}', 'patch messages/m {"ciphertext":"x"}']);

  await queueReactionSet('c', 'm', '🔥');
  await queueMessageEdit('c', 'm', 'y');
  respond = (path) => (path.includes('reactions') ? new ApiError(500) : {});
  for (let attempt = 0; attempt < 4; attempt++) await flushPendingOperations();
  expect(sent.slice(2)).toEqual(['patch messages/m {"ciphertext":"y"}']);
});

test('a vote is sent before the request that closes its poll, however long the connection was down', async () => {
  for (const attachmentId of ['poll:1', 'poll:closed']) {
    await queueChange({
      kind: 'reaction_set',
      conversationId: 'c',
      targetId: 'm',
      payload: { emoji: '✅', attachmentId },
    }).sendLater();
  }
  await queueMessageEdit('c', 'm', 'x');
  respond = (path) => (path.includes('reactions') ? new TypeError('device offline') : {});
  for (let attempt = 0; attempt < 5; attempt++) await flushPendingOperations();
  respond = () => ({});
  await flushPendingOperations();
  const sentOrder = sent.map((request) => /poll:\w+|^patch/.exec(request)?.[0]);
  expect(sentOrder).toEqual(['patch', 'poll:1', 'poll:closed']); // and delays no other changes to the message
});

test('an edit that was sent ahead of an older one is not undone by it', async () => {
  await queueMessageEdit('c', 'm', 'first');
  respond = () => new ApiError(500);
  for (let attempt = 0; attempt < 3; attempt++) await flushPendingOperations();
  // The app was closed before it could check what the newer one replaces.
  const newer = { conversationId: 'c', targetId: 'm', payload: { ciphertext: 'second' } };
  await enqueuePendingOperation({ ...newer, kind: 'message_edit', operationId: '2', dedupeKey: '2' });
  respond = () => ({});
  await flushPendingOperations();
  expect(sent).toEqual(['patch messages/m {"ciphertext":"second"}']);
  expect(await listPendingOperations()).toEqual([]);
});

test('a change that always fails does not block the others on a full device either', async () => {
  await queueMessageEdit('c', 'broken', 'x');
  await queueMessageEdit('c', 'intact', 'x');
  await (await getAccountDb()).exec(`CREATE TRIGGER full BEFORE UPDATE ON pending_operations
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  respond = (path) => (path.includes('broken') ? new ApiError(500) : {});
  for (let attempt = 0; attempt < 4; attempt++) await flushPendingOperations();
  expect(sent).toEqual(['patch messages/intact {"ciphertext":"x"}']);
});

test('a change that a full device cannot delete is sent only once and blocks nothing', async () => {
  await queueMessageEdit('c', 'm1', 'first');
  await queueMessageEdit('c', 'm2', 'second');
  await queueConversationPrefs('c', { archived: true });
  const db = await getAccountDb();
  await db.exec(`CREATE TRIGGER full BEFORE DELETE ON pending_operations
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  for (let attempt = 0; attempt < 2; attempt++) await flushPendingOperations();
  expect(sent).toEqual([
    'patch messages/m1 {"ciphertext":"first"}',
    'patch messages/m2 {"ciphertext":"second"}',
    'patch prefs {"archived":true}',
  ]);
  expect(await readPendingPrefs(db)).toEqual(new Map()); // the server's settings for the chat apply again

  await db.exec('DROP TRIGGER full');
  await flushPendingOperations();
  expect(await db.getAll('SELECT * FROM pending_operations')).toEqual([]);
});

test('a pending setting on a full device survives a newer one that can be neither sent nor queued', async () => {
  await queueConversationPrefs('c', { pinned: true });
  const db = await getAccountDb();
  for (const verb of ['INSERT', 'DELETE']) {
    await db.exec(`CREATE TRIGGER no_${verb} BEFORE ${verb} ON pending_operations
      BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  }
  respond = () => new ApiError(503);
  await expect(saveConversationPrefs('c', { pinned: false })).rejects.toThrow('503');
  expect(await listPendingOperations()).toMatchObject([{ payload: { pinned: true } }]);
});

test('a change that a busy server refuses on a full device is sent after a pause', async () => {
  await queueMessageEdit('c', 'm', 'x');
  await (await getAccountDb()).exec(`CREATE TRIGGER full BEFORE UPDATE ON pending_operations
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  const refuse = vi.fn(() => new ApiError(503));
  respond = refuse;
  vi.advanceTimersByTime(3000);
  await vi.waitFor(() => expect(refuse).toHaveBeenCalled());
  respond = () => ({});
  await vi.waitFor(() => {
    vi.advanceTimersByTime(30_000);
    expect(sent).toEqual(['patch messages/m {"ciphertext":"x"}']);
  });
});

test('pending changes are sent behind the decoy PIN too, except those to decoy chats', async () => {
  vi.mocked(apiClient.put).mockRestore();
  vi.mocked(apiClient.patch).mockRestore();
  const fetchSpy = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({}));
  await queueReactionSet('c', 'm1', '👍');
  await queueReactionSet('decoy-1', 'decoy-msg-1-0', '👍');
  await queueMessageEdit('c', 'm2', 'sealed');
  await queueConversationPrefs('c', { archived: true });
  setOwnUserId('anna');
  setDecoyMode(true);
  await flushPendingOperations();
  setDecoyMode(false);
  setOwnUserId(null);
  const paths = fetchSpy.mock.calls.map(([url]) => new URL(String(url)).pathname);
  expect(paths).toEqual([
    '/conversations/c/messages/m1/reactions',
    '/conversations/c/messages/m2',
    '/conversations/c/prefs',
  ]);
  expect(await listPendingOperations()).toEqual([]);
});
