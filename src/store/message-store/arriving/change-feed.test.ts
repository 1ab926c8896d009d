import { expect, test, vi } from 'vitest';
import { getMessageById, upsertMessages } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { syncMessageChanges } from './change-feed';

test('messages are fetched again if the server no longer knows what has changed', async () => {
  signInNewUser();
  await upsertMessages([message(1)]);
  const { messageId: id, ...record } = message(1);
  let messages = [{ ...record, id }];
  vi.stubGlobal('fetch', async (address: string) => {
    if (!address.includes('/changes')) return Response.json({ messages, hasMore: false, nextCursor: null });
    const reset = address.includes('since=9');
    return Response.json({ messages: [], revision: reset ? '3' : '9', hasMore: false, reset });
  });
  await syncMessageChanges('chat', { hasNewestPage: false });
  const deletedAt = '2026-12-30T10:00:00.000Z';
  messages = [{ ...record, id, deletedAt }];
  await syncMessageChanges('chat');
  expect(await getMessageById('message-1')).toMatchObject({ deletedAt });
});
