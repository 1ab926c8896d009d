import { beforeEach, expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import { upsertMessages } from '@/storage/messages';
import { message, signInSomebodyNew } from '@/storage/test-records';
import { useMessageStore } from '.';

/** Writes to the outbox wait until they are let go, or fail. */
const writes: { letGo(): void; fail(error: Error): void }[] = [];
vi.mock('@/storage/messages', async (importOriginal) => {
  const storage = await importOriginal<typeof import('@/storage/messages')>();
  return {
    ...storage,
    upsertPendingOutgoing: (record: Parameters<typeof storage.upsertPendingOutgoing>[0]) =>
      new Promise<void>((resolve, reject) => {
        writes.push({ letGo: () => resolve(storage.upsertPendingOutgoing(record)), fail: reject });
      }),
  };
});

const context = contextOfDetail({ id: 'chat', type: 'direct' });
const shown = () =>
  useMessageStore.getState().byConversation.chat!.rows.map((row) => [row.renderText, row.sendStatus]);

beforeEach(async () => {
  writes.length = 0;
  signInSomebodyNew();
  vi.stubGlobal('fetch', async () => new Response(null, { status: 503 }));
  await upsertMessages([message(1)]);
  await useMessageStore.getState().openConversation(context, { localOnly: true });
});

test('a text is shown at once, and says that it is kept only when it is', async () => {
  const { sendMessage } = useMessageStore.getState();
  let isAnswered = false;
  const sending = sendMessage(context, 'раз').then(() => (isAnswered = true));
  void sendMessage(context, 'два');
  expect(shown()).toEqual([
    ['два', 'writing'],
    ['раз', 'writing'],
    [null, 'delivered'],
  ]);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(isAnswered).toBe(false);
  writes[0]!.letGo();
  await sending;
  expect(shown().slice(0, 2)).toEqual([
    ['два', 'writing'],
    ['раз', 'pending'],
  ]);
});

test('a text that could not be kept goes away again, and whoever sent it hears of it', async () => {
  const sending = useMessageStore.getState().sendMessage(context, 'некуда');
  writes[0]!.fail(new Error('disk full'));
  await expect(sending).rejects.toThrow('disk full');
  expect(shown()).toEqual([[null, 'delivered']]);
});
