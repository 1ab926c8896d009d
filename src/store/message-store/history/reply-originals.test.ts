import { expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import { getReactionsForMessages, hideMessagesLocally, upsertMessages, writeViews } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { viewOf } from '../decode';
import { loadReplyOriginals } from './reply-originals';

test('messages that others reply to come from the device, and only missing ones from the server', async () => {
  signInNewUser();
  const requestedIds: string[] = [];
  const reactions = [{ userId: 'eva', emoji: '👍' }];
  vi.stubGlobal('fetch', async (url: string) => {
    const id = url.split('/').at(-1)!;
    requestedIds.push(id);
    if (id === 'deleted') return new Response(null, { status: 404 });
    const { messageId: _, ...envelope } = message(4);
    return Response.json({ message: { ...envelope, id, reactions } });
  });
  const stored = [message(1), message(2), message(3, { conversationId: 'another chat' })];
  await upsertMessages(stored);
  await writeViews(
    stored.map((record) => viewOf(record, { renderText: 'Кто возьмёт?', decodeStatus: 'decoded' })),
  );
  await hideMessagesLocally(['message-2']);

  const ids = ['message-1', 'message-2', 'message-3', 'message-4', 'deleted'];
  const rows = await loadReplyOriginals(contextOfDetail({ id: 'chat', type: 'direct' }), ids);
  expect(rows.map(({ messageId }) => messageId)).toEqual(['message-1', 'message-4']);
  expect(rows[0]?.renderText).toBe('Кто возьмёт?');
  expect(requestedIds).toEqual(['message-4', 'deleted']);
  // The chat shows it from the device from now on.
  expect((await getReactionsForMessages(['message-4'])).get('message-4')).toEqual(reactions);
});
