import { expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import { runExclusive } from '@/storage/db-queues';
import { upsertMessages } from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import { message, signInSomebodyNew } from '@/storage/test-records';
import { useMessageStore } from '.';

test('an edit that did not reach the server never follows a later one that did', async () => {
  signInSomebodyNew();
  await upsertMessages([message(1, { cryptoFormat: 'STUB_V1' })]);
  const answers: ((answer: Response) => void)[] = [];
  vi.stubGlobal('fetch', (_address: string, { method }: RequestInit) =>
    method === 'PATCH'
      ? new Promise<Response>((resolve) => answers.push(resolve))
      : Promise.resolve(new Response('{}', { status: 404 })),
  );
  const { editMessage } = useMessageStore.getState();
  const context = contextOfDetail({ id: 'chat', type: 'direct' });
  const first = editMessage(context, 'message-1', 'раз', []);
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  const second = editMessage(context, 'message-1', 'два', []);
  await new Promise((resolve) => setTimeout(resolve, 50)); // it waits for its turn

  // The line drops while the device is busy, and is back at once.
  void runExclusive(() => new Promise((resolve) => setTimeout(resolve, 200)));
  answers[0]!(new Response(null, { status: 503 }));
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]!(Response.json({}));
  expect(await Promise.all([first, second])).toEqual([{ ok: true }, { ok: true }]);
  expect(await listPendingOperations()).toEqual([]);
});
