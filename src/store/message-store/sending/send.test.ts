import { beforeEach, expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import { updatePendingOutgoingStatus, upsertMessages, upsertPendingOutgoing } from '@/storage/messages';
import { message, signInNewUser, unsent } from '@/storage/test-fixtures';
import { useAuthStore } from '@/store/auth-store';
import { useMessageStore } from '..';
import { sendPending } from './outbox';

/** Writes to the outbox wait until a test lets them finish or fail. */
const writes: { finish(): void; fail(error: Error): void }[] = [];
vi.mock('@/storage/messages', async (importOriginal) => {
  const storage = await importOriginal<typeof import('@/storage/messages')>();
  return {
    ...storage,
    upsertPendingOutgoing: (record: Parameters<typeof storage.upsertPendingOutgoing>[0]) =>
      new Promise<void>((resolve, reject) => {
        writes.push({ finish: () => resolve(storage.upsertPendingOutgoing(record)), fail: reject });
      }),
  };
});

vi.mock('@/crypto/device-registration', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  ensureDeviceRegistered: async () => ({ deviceId: 'device', isNewRegistration: false }),
}));

const context = contextOfDetail({ id: 'chat', type: 'direct' });
const getRows = () =>
  useMessageStore.getState().byConversation.chat!.rows.map((row) => [row.renderText, row.sendStatus]);

beforeEach(async () => {
  vi.useRealTimers();
  writes.length = 0;
  signInNewUser();
  vi.stubGlobal('fetch', async () => new Response(null, { status: 503 }));
  await upsertMessages([message(1)]);
  await useMessageStore.getState().openConversation(context, { localOnly: true });
});

test('a message is shown immediately, and marked as stored only when it is', async () => {
  const { sendMessage } = useMessageStore.getState();
  let isResolved = false;
  const sending = sendMessage(context, 'раз').then(() => (isResolved = true));
  void sendMessage(context, 'два');
  await vi.waitFor(() => expect(getRows()).toHaveLength(3));
  expect(getRows()).toEqual([
    ['два', 'writing'],
    ['раз', 'writing'],
    [null, 'delivered'],
  ]);
  expect(writes).toHaveLength(2);
  expect(isResolved).toBe(false);
  writes[0]!.finish();
  await sending;
  expect(getRows().slice(0, 2)).toEqual([
    ['два', 'writing'],
    ['раз', 'pending'],
  ]);
});

/** Installs a server that accepts every message. Returns what it was sent. */
function stubAcceptingServer(): { clientMessageId: string }[] {
  const received: { clientMessageId: string }[] = [];
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit) => {
    if (method !== 'POST' || !address.endsWith('/messages')) return new Response('{}', { status: 404 });
    const sent = JSON.parse(body as string);
    received.push(sent);
    const fields = {
      id: `new-${received.length}`,
      conversationId: 'chat',
      sequence: String(received.length + 1),
    };
    const createdAt = new Date().toISOString();
    return Response.json({ message: { ...fields, ...sent, createdAt, senderId: 'me' } });
  });
  return received;
}

test('if nothing else is pending, a message is sent before it is stored, and counts as delivered even if storing fails', async () => {
  const received = stubAcceptingServer();
  const { prepareToSend, sendMessage } = useMessageStore.getState();
  prepareToSend('chat');
  await sendPending('chat'); // while the user is typing
  const sending = sendMessage(context, 'раз');
  while (received.length === 0) await null;
  expect(getRows()).toHaveLength(1); // rendering would delay it
  await vi.waitFor(() => expect(getRows()[0]![0]).toBe('раз'));
  writes[0]!.fail(new Error('disk full'));
  await sending;
  expect(getRows()[0]).toEqual(['раз', 'delivered']);
});

test('a message whose chat cannot be looked up while the server is busy is sent before later ones', async () => {
  for (const fields of [{ conversationType: null }, {}]) {
    const storing = upsertPendingOutgoing(unsent(`${writes.length}`, fields));
    writes.at(-1)!.finish();
    await storing;
  }
  const received = stubAcceptingServer();
  const acceptingFetch = fetch;
  const conversation = { id: 'chat', type: 'direct' };
  let isBusy = true;
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    if (!address.endsWith('/conversations/chat')) return acceptingFetch(address, request);
    return isBusy ? new Response('{}', { status: 503 }) : Response.json({ conversation });
  });
  await sendPending('chat');
  isBusy = false;
  await sendPending('chat');
  expect(received.map(({ clientMessageId }) => clientMessageId)).toEqual(['0', '1']);
});

test.each([
  ['later messages go ahead of one that the server has failed to process for a minute', 500, ['next']],
  ['messages stay in order however long the server is busy', 503, []],
])('%s', async (_title, status, receivedIds) => {
  for (const id of ['poison', 'next']) {
    const storing = upsertPendingOutgoing(unsent(id));
    writes.at(-1)!.finish();
    await storing;
  }
  const received = stubAcceptingServer();
  const acceptingFetch = fetch;
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    const isPoison = String(request.body).includes('poison');
    return isPoison ? new Response('{}', { status }) : acceptingFetch(address, request);
  });
  await sendPending('chat');
  expect(received).toEqual([]);
  vi.setSystemTime(Date.now() + 60_000);
  await sendPending('chat');
  expect(received.map(({ clientMessageId }) => clientMessageId)).toEqual(receivedIds);
});

test('after an outage with status 500, messages still arrive in order', async () => {
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
  for (const id of ['first', 'second']) {
    const storing = upsertPendingOutgoing(unsent(id));
    writes.at(-1)!.finish();
    await storing;
  }
  vi.stubGlobal('fetch', async () => new Response('{}', { status: 500 }));
  for (let minute = 0; minute < 3; minute++) {
    await sendPending('chat');
    vi.setSystemTime(Date.now() + 60_000);
  }
  const received = stubAcceptingServer();
  const { sendMessage } = useMessageStore.getState();
  const sending = sendMessage(context, 'раз', null, null, [], { clientMessageId: 'third' });
  await vi.waitFor(() => expect(writes).toHaveLength(3));
  writes.at(-1)!.finish();
  await sending;
  await sendPending('chat');
  expect(received.map(({ clientMessageId }) => clientMessageId)).toEqual(['first', 'second', 'third']);
});

test('a refused message is sent again when the app reconnects, even during a retry, but not with each retry', async () => {
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
  for (const [id, sendStatus] of [
    ['refused', 'failed'],
    ['busy', 'pending'],
  ] as const) {
    const storing = upsertPendingOutgoing(unsent(id, { sendStatus }));
    writes.at(-1)!.finish();
    await storing;
  }
  const sent: string[] = [];
  const lostRequest = Promise.withResolvers<void>();
  vi.stubGlobal('fetch', async (_address: string, { method, body }: RequestInit) => {
    if (method === 'POST' && body) sent.push(JSON.parse(String(body)).clientMessageId);
    if (sent.length === 3) await lostRequest.promise;
    return new Response('{}', { status: method === 'POST' ? 503 : 404 });
  });
  vi.useFakeTimers();
  await sendPending('chat');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(sent).toEqual(['busy', 'busy', 'busy']);
  void useMessageStore.getState().flushPendingOutgoing();
  lostRequest.resolve();
  await vi.advanceTimersByTimeAsync(100);
  expect(sent).toContain('refused');
});

test('a message is not sent from another account if its author signs out while it is being encrypted', async () => {
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
  const requests: string[] = [];
  const keys = Promise.withResolvers<void>();
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit) => {
    requests.push(`${method} ${address.split('/').at(-1)}`);
    await keys.promise;
    return new Response('{}', { status: 404 });
  });
  const sending = useMessageStore.getState().sendMessage(context, 'раз');
  writes[0]!.finish();
  await vi.waitFor(() => expect(requests).toContain('GET e2e'), 5000);
  signInNewUser();
  keys.resolve();
  await sending.catch(() => {});
  expect(requests).not.toContain('POST messages');
});

test('a message that cannot be stored disappears again, and its sender gets the error', async () => {
  const sending = useMessageStore.getState().sendMessage(context, 'некуда');
  writes[0]!.fail(new Error('disk full'));
  await expect(sending).rejects.toThrow('disk full');
  expect(getRows()).toEqual([[null, 'delivered']]);
});

test('a refused message stays visible on a device whose clock is slow', async () => {
  const laggingContext = { ...context, conversationId: 'late' };
  const createdAt = new Date(Date.now() + 3_600_000).toISOString();
  await upsertMessages([message(2, { conversationId: 'late', createdAt })]);
  const { openConversation, sendMessage } = useMessageStore.getState();
  await openConversation(laggingContext, { localOnly: true });
  const sending = sendMessage(laggingContext, 'раз');
  await vi.waitFor(() => expect(writes).toHaveLength(1));
  writes[0]!.finish();
  await updatePendingOutgoingStatus((await sending)!, 'failed', null, 1);
  const rows = () => useMessageStore.getState().byConversation.late!.rows;
  await vi.waitFor(() => expect(rows().some(({ sendStatus }) => sendStatus === 'failed')).toBe(true));
  expect(rows()[0]!.renderText).toBe('раз');
});
