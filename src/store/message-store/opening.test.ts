import { expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import { upsertLocalConversation } from '@/storage/conversations';
import { chat, message, signInSomebodyNew } from '@/storage/test-records';
import { useMessageStore } from '.';
import { catchUp } from './catch-up';

const context = contextOfDetail({ id: 'chat', type: 'direct' });

test('a chat that was never on this device is asked for again after an error', async () => {
  signInSomebodyNew();
  await upsertLocalConversation(chat());
  let failures = 0;
  vi.stubGlobal('fetch', async (address: string) => {
    if (!new URL(address).pathname.endsWith('/messages')) return new Response('{}', { status: 404 });
    failures += 1;
    if (failures === 1) return new Response(null, { status: 502 });
    const { messageId: id, ...record } = message(1, { prevSequence: '0' });
    return Response.json({ messages: [{ ...record, id, reactions: [] }], hasMore: false });
  });
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context);
  const rows = () => useMessageStore.getState().byConversation.chat?.rows.length;
  expect(rows()).toBe(0);
  await expect.poll(rows, { timeout: 3000 }).toBe(1);
});

test('a chat that was opened without a line is empty as soon as the server says so', async () => {
  signInSomebodyNew();
  await upsertLocalConversation(chat());
  vi.stubGlobal('fetch', async () => Response.json({ messages: [], hasMore: false }));
  useMessageStore.getState().setActiveConversation('chat', context);
  await useMessageStore.getState().openConversation(context, { localOnly: true });
  const mayHaveMore = () => useMessageStore.getState().byConversation.chat?.hasMoreOlder;
  expect(mayHaveMore()).toBe(true);
  await catchUp(context);
  expect(mayHaveMore()).toBe(false);
});
