import { expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import { getAccountDb } from '@/storage/local-db';
import { upsertPendingOutgoing } from '@/storage/messages';
import { signInNewUser, unsent } from '@/storage/test-fixtures';
import { useAuthStore } from '@/store/auth-store';
import { useMessageStore } from '..';
import { sendPending } from './outbox';

const callBots = vi.hoisted(() => vi.fn());
vi.mock('@/messaging/mentioned-bots', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  invokeMentionedSpaceBots: callBots,
}));
vi.mock('@/crypto/device-registration', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  ensureDeviceRegistered: async () => ({ deviceId: 'device', isNewRegistration: false }),
}));

test('messages waiting on a full device are sent as soon as a busy server accepts them, each only once', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
  for (const text of ['раз', 'два']) await upsertPendingOutgoing(unsent(text, { draftText: text }));
  const context = contextOfDetail({ id: 'chat', type: 'direct' });
  await useMessageStore.getState().openConversation(context, { localOnly: true });
  const db = await getAccountDb();
  for (const table of ['pending_outgoing_messages', 'local_messages']) {
    for (const verb of ['INSERT', 'UPDATE', 'DELETE']) {
      await db.exec(`CREATE TRIGGER no_${verb}_${table} BEFORE ${verb} ON ${table}
        BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
    }
  }
  const received: string[] = [];
  let isBusy = true;
  vi.stubGlobal('fetch', async (address: string, { method, body }: RequestInit) => {
    if (method !== 'POST' || !address.endsWith('/messages')) return new Response('{}', { status: 404 });
    if (isBusy) return new Response('{}', { status: 503 });
    const sent = JSON.parse(String(body));
    received.push(sent.clientMessageId);
    const sequence = String(received.length);
    const fields = { id: `new-${sequence}`, conversationId: 'chat', sequence, senderId: 'me' };
    return Response.json({ message: { ...sent, ...fields, createdAt: '2030' } });
  });
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await sendPending('chat');
  isBusy = false;
  await vi.waitFor(() => {
    vi.advanceTimersByTime(30_000);
    expect(received).toEqual(['раз', 'два']);
  });
  await vi.waitFor(() =>
    expect(useMessageStore.getState().byConversation.chat!.rows).toMatchObject([
      { renderText: 'два', sendStatus: 'delivered' },
      { renderText: 'раз', sendStatus: 'delivered' },
    ]),
  );

  await sendPending('chat'); // the device still has them
  expect([new Set(received).size, callBots.mock.calls.length]).toEqual([2, 2]);
});
