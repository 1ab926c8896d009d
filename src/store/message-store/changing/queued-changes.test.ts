import { expect, test, vi } from 'vitest';
import { recordServerTime } from '@/core/clock';
import { setDecoyMode, setOwnUserId } from '@/core/current-account';
import { prepareStubEnvelope } from '@/crypto/legacy-stub';
import { contextOfDetail } from '@/messaging/chat-context';
import { flushPendingOperations } from '@/messaging/pending-operations';
import { encodeAttachmentMessage } from '@/model/contents/attachments';
import { upsertLocalConversation } from '@/storage/conversations';
import { getLocalDb } from '@/storage/local-db';
import { listMessagePlans, saveMessagePlan } from '@/storage/message-plans';
import {
  getMessageById,
  getMessageViews,
  getReactionsForMessages,
  upsertMessages,
  writeViews,
} from '@/storage/messages';
import {
  deletePendingOperation,
  enqueuePendingOperation,
  listPendingOperations,
} from '@/storage/pending-operations';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import { useMessageStore } from '..';
import { viewOf } from '../decode';
import { resumeFileEdits } from './file-edits';

type Store = ReturnType<typeof useMessageStore.getState>;
const context = contextOfDetail({ id: 'chat', type: 'direct' });

/** Lets every request hang, as when the page closes, and returns their methods. */
const stubHangingServer = () => {
  const requests: string[] = [];
  vi.stubGlobal('fetch', (_address: string, { method }: RequestInit) => {
    requests.push(method!);
    return new Promise<Response>(() => {});
  });
  return requests;
};

const CHANGES: [string, string, (store: Store, id: string) => Promise<unknown>][] = [
  ['an edit', 'PATCH', (store, id) => store.editMessage(context, id, 'Встреча в шесть', [])],
  ['a deletion', 'DELETE', (store, id) => store.deleteMessageAction('chat', id)],
  [
    'the deletion of a selection',
    'DELETE',
    (store, id) => store.deleteMessagesAction('chat', [{ messageId: id, isOwn: true }]),
  ],
  ['a reaction', 'PUT', (store, id) => store.setReaction('chat', id, '👍')],
  ['a vote', 'PUT', (store, id) => store.setReaction('chat', id, '✅', 'poll:0')],
];

test.each(CHANGES)(
  '%s in flight when the app ends is sent on the next start',
  async (what, method, change) => {
    signInNewUser();
    const messageId = `message of ${what}`;
    await upsertMessages([message(1, { messageId, cryptoFormat: 'STUB_V1' })]);
    const requests = stubHangingServer();
    void change(useMessageStore.getState(), messageId);
    await vi.waitFor(() => expect(requests).toContain(method));
    // The next start finds this on the device.
    expect(await listPendingOperations()).toMatchObject([{ targetId: messageId }]);
    // This process leaves the change to the request in flight.
    await flushPendingOperations();
    expect(requests.filter((request) => request === method)).toHaveLength(1);
  },
);

test.each(CHANGES)('%s stays queued while its request is interrupted', async (what, method, change) => {
  signInNewUser();
  const messageId = `message of ${what} cut off`;
  await upsertMessages([message(1, { messageId, cryptoFormat: 'STUB_V1' })]);
  const { promise: droppedRequest, reject: dropConnection } = Promise.withResolvers<Response>();
  const requests: string[] = [];
  vi.stubGlobal('fetch', (_address: string, options: RequestInit) => {
    requests.push(options.method!);
    return droppedRequest;
  });
  const changed = change(useMessageStore.getState(), messageId);
  await vi.waitFor(() => expect(requests).toContain(method));
  dropConnection(new TypeError('Failed to fetch')); // like all requests of a page that closes
  let isSettled = false;
  void changed.finally(() => {
    isSettled = true;
  });
  while (!isSettled) expect(await listPendingOperations()).toMatchObject([{ targetId: messageId }]);
  expect(await listPendingOperations()).toMatchObject([{ targetId: messageId }]);
});

const ATTACHMENT_ID = '10000000-0000-4000-8000-000000000001';

async function storeMessageWithFile() {
  const sent = message(1, { cryptoFormat: 'STUB_V1' });
  const file = {
    attachmentId: ATTACHMENT_ID,
    keyB64: 'a2V5',
    name: 'план.txt',
    mime: 'text/plain',
    size: 20,
    plainSize: 10,
  };
  const renderText = encodeAttachmentMessage('', [file]);
  await upsertMessages([sent]);
  await writeViews([viewOf(sent, { renderText, decodeStatus: 'decoded' })]);
  return sent;
}

test.each([
  ['its deletion', '/messages/'],
  ['their own deletion', '/attachments/'],
])('the files of a message are deleted after it, even if %s had to wait', async (_what, busyPath) => {
  signInNewUser();
  const sent = await storeMessageWithFile();
  let isBusy = true;
  const deletedPaths: string[] = [];
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit) => {
    const { pathname } = new URL(address);
    if (isBusy && pathname.includes(busyPath)) return new Response(null, { status: 503 });
    if (method === 'DELETE') deletedPaths.push(pathname);
    return new Response(null, { status: 204 });
  });
  await useMessageStore.getState().deleteMessageAction('chat', sent.messageId);
  isBusy = false;
  await flushPendingOperations();
  const messagePath = `/conversations/chat/messages/${sent.messageId}`;
  await expect.poll(() => [...new Set(deletedPaths)]).toEqual([messagePath, `/attachments/${ATTACHMENT_ID}`]);
});

test('on a full device, a deleted message does not return because its file could not be deleted', async () => {
  signInNewUser();
  const { messageId } = await storeMessageWithFile();
  const queue = await import('@/storage/pending-operations');
  vi.spyOn(queue, 'enqueuePendingOperation').mockRejectedValueOnce(new Error('the device is full'));
  vi.stubGlobal('fetch', async (address: string) => {
    const status = address.includes('/attachments/') ? 503 : 204;
    return new Response(null, { status });
  });
  expect(await useMessageStore.getState().deleteMessageAction('chat', messageId)).toEqual({ ok: true });
  expect(await getMessageById(messageId)).toMatchObject({ ciphertext: null });
});

test.each(CHANGES)(
  '%s that the server refuses behind the decoy PIN is undone in the real chats',
  async (what, method, change) => {
    signInNewUser();
    setOwnUserId('me');
    const messageId = `message of ${what} refused`;
    const sent = message(1, { messageId, cryptoFormat: 'STUB_V1' });
    await upsertMessages([sent]);
    const { promise: refused, resolve: refuse } = Promise.withResolvers<void>();
    const requests: string[] = [];
    vi.stubGlobal('fetch', async (_address: string, options: RequestInit) => {
      requests.push(options.method!);
      if (options.method === 'GET') return Response.json({ message: { ...sent, id: messageId } });
      await refused;
      return new Response(null, { status: 403 });
    });
    const changed = change(useMessageStore.getState(), messageId);
    await vi.waitFor(() => expect(requests).toContain(method));
    setDecoyMode(true);
    refuse();
    await changed;
    await flushPendingOperations();
    setDecoyMode(false);
    await flushPendingOperations();
    await expect.poll(() => getMessageById(messageId)).toMatchObject(sent);
    await expect.poll(() => getReactionsForMessages([messageId])).toEqual(new Map());
    expect(await listPendingOperations()).toEqual([]);
  },
);

test('a pending vote is not sent after a newer one for the same option', async () => {
  signInNewUser();
  await upsertMessages([message(1, { cryptoFormat: 'STUB_V1' })]);
  const pendingVote = { kind: 'reaction_set', conversationId: 'chat', targetId: 'message-1' } as const;
  for (const option of ['poll:0', 'poll:1']) {
    const payload = { emoji: '✅', attachmentId: option };
    await enqueuePendingOperation({ ...pendingVote, operationId: option, dedupeKey: option, payload });
  }
  vi.stubGlobal('fetch', async () => Response.json({ reactions: [] }));
  await useMessageStore.getState().clearReaction('chat', 'message-1', 'poll:0');
  expect((await listPendingOperations()).map(({ operationId }) => operationId)).toEqual(['poll:1']);
});

test.each([
  ['', false],
  [', even if that has replaced the change', true],
])('a sent change does not remove what another tab has queued since%s', async (_, isReplaced) => {
  signInNewUser();
  await upsertMessages([message(1, { cryptoFormat: 'STUB_V1' })]);
  const { promise: response, resolve: respond } = Promise.withResolvers<Response>();
  const requests = vi.fn(() => response);
  vi.stubGlobal('fetch', requests);
  const editing = useMessageStore.getState().editMessage(context, 'message-1', 'раз', []);
  await vi.waitFor(() => expect(requests).toHaveBeenCalled());
  const [queuedEdit] = await listPendingOperations();
  await enqueuePendingOperation({ ...queuedEdit!, operationId: 'newer', dedupeKey: 'newer' });
  if (isReplaced) await deletePendingOperation(queuedEdit!.operationId);
  respond(Response.json({}));
  await editing;
  expect((await listPendingOperations()).map(({ operationId }) => operationId)).toEqual(['newer']);
});

test('a pending edit is dropped for a newer text that cannot be decrypted, even if the clock is fast', async () => {
  signInNewUser();
  const sent = message(1, { cryptoFormat: 'STUB_V1' });
  await upsertMessages([sent]);
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  await useMessageStore.getState().editMessage(context, sent.messageId, 'Встреча в шесть', []);
  const hourAgo = Date.now() - 3_600_000;
  recordServerTime(hourAgo);
  const editedAt = new Date(hourAgo + 5000).toISOString();
  const requests: string[] = [];
  vi.stubGlobal('fetch', async (_address: string, { method }: RequestInit) => {
    requests.push(method!);
    return Response.json({ message: { ...sent, id: sent.messageId, ciphertext: 'newer', editedAt } });
  });
  await flushPendingOperations();
  await expect.poll(() => getMessageById(sent.messageId)).toMatchObject({ editedAt });
  expect(requests).not.toContain('PATCH');
  expect(await listPendingOperations()).toEqual([]);
  recordServerTime(Date.now());
});

test('a pending edit merged with a newer text shows the result, even without an event', async () => {
  signInNewUser();
  const encrypt = async (text: string) => (await prepareStubEnvelope('chat', 1, text)).ciphertext;
  const sent = message(1, { cryptoFormat: 'STUB_V1', ciphertext: await encrypt('☐ хлеб\n☐ соль') });
  await upsertLocalConversation(chat());
  await upsertMessages([sent]);
  await writeViews([viewOf(sent, { renderText: '☐ хлеб\n☐ соль', decodeStatus: 'decoded' })]);
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  await useMessageStore.getState().editMessage(context, sent.messageId, '☑ хлеб\n☐ соль', []);
  const stored = {
    ...sent,
    id: sent.messageId,
    ciphertext: await encrypt('☐ хлеб\n☑ соль'),
    editedAt: '2026-01-01T12:00:00.000Z',
  };
  vi.stubGlobal('fetch', async (_address: string, { method, body }: RequestInit) => {
    if (method === 'PATCH')
      Object.assign(stored, JSON.parse(String(body)), { editedAt: '2026-01-01T12:00:05.000Z' });
    return Response.json({ message: stored });
  });
  await flushPendingOperations();
  const readText = async () => (await getMessageViews([sent.messageId])).get(sent.messageId)?.renderText;
  await expect.poll(readText).toBe('☑ хлеб\n☑ соль');
});

test('a vote waits behind the decoy PIN, where the app cannot check whether another device has voted', async () => {
  signInNewUser();
  const payload = { emoji: '✅', attachmentId: 'poll:0' };
  const vote = { kind: 'reaction_set', conversationId: 'chat', targetId: 'message-1', payload } as const;
  await enqueuePendingOperation({ ...vote, operationId: 'vote', dedupeKey: 'vote' });
  const requests = vi.fn(async () => Response.json({ reactions: [] }));
  vi.stubGlobal('fetch', requests);
  setDecoyMode(true);
  await flushPendingOperations();
  setDecoyMode(false);
  expect(requests).not.toHaveBeenCalled();
});

test('a recalled message that is delivered anyway stays queued for deletion throughout', async () => {
  signInNewUser();
  setOwnUserId('me');
  const plan = { planId: 'recall', kind: 'message_recall', conversationId: 'chat' } as const;
  await saveMessagePlan({ ...plan, payload: { clientMessageId: 'recalled' } });
  const requests = stubHangingServer();
  await upsertMessages([message(1, { senderId: 'me', clientMessageId: 'recalled' })]);
  const db = await getLocalDb();
  const listQueued = () =>
    db.getAll('SELECT planId FROM message_plans UNION SELECT kind FROM pending_operations');
  while (!requests.includes('DELETE')) expect(await listQueued()).not.toEqual([]);
  expect(await listQueued()).not.toEqual([]);
});

test('a recalled message is deleted even if the device learns only months later that it was delivered', async () => {
  signInNewUser();
  setOwnUserId('me');
  const plan = { planId: 'recall', kind: 'message_recall', conversationId: 'chat' } as const;
  await saveMessagePlan({ ...plan, payload: { clientMessageId: 'recalled' } });
  const requests = stubHangingServer();
  vi.setSystemTime(Date.now() + 180 * 86_400_000);
  await upsertMessages([message(100)]); // the newest messages arrive first
  await vi.waitFor(async () => expect(await listMessagePlans('message_recall')).toHaveLength(1));
  await upsertMessages([message(2, { senderId: 'me', clientMessageId: 'recalled' })]);
  await vi.waitFor(() => expect(requests).toContain('DELETE'));
  vi.useRealTimers();
});

test('an edit that waited for its files is dropped if its message is no longer on the device', async () => {
  signInNewUser();
  const payload = {
    context,
    messageId: 'removed',
    text: 'Адрес',
    attachments: [],
    files: [],
    editedAt: null,
  };
  await saveMessagePlan({ planId: 'edit', kind: 'message_files', conversationId: 'chat', payload });
  const request = vi.fn(async () => Response.json({}));
  vi.stubGlobal('fetch', request);
  await resumeFileEdits();
  await vi.waitFor(async () => expect(await listMessagePlans('message_files')).toEqual([]));
  expect(request).not.toHaveBeenCalled();
});
