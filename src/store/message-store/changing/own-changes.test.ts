import { expect, test, vi } from 'vitest';
import { setOwnUserId } from '@/core/current-account';
import { requireEncryption } from '@/crypto/e2e-state';
import { contextOfDetail } from '@/messaging/chat-context';
import { encodeAttachmentMessage } from '@/model/contents/attachments';
import { emitServerEvent } from '@/session/server-events';
import { getLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import { runExclusive } from '@/storage/db-queues';
import { getLocalDb } from '@/storage/local-db';
import { getMessageById, getReactionsForMessages, upsertMessages, writeViews } from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import { useMessageStore } from '..';
import { viewOf } from '../decode';

test('an edit that did not reach the server is never sent after a later one that did', async () => {
  signInNewUser();
  await upsertMessages([message(1, { cryptoFormat: 'STUB_V1' })]);
  const responders: ((response: Response) => void)[] = [];
  vi.stubGlobal('fetch', (_address: string, { method }: RequestInit) =>
    method === 'PATCH'
      ? new Promise<Response>((resolve) => responders.push(resolve))
      : Promise.resolve(new Response('{}', { status: 404 })),
  );
  const { editMessage } = useMessageStore.getState();
  const context = contextOfDetail({ id: 'chat', type: 'direct' });
  const first = editMessage(context, 'message-1', 'раз', []);
  await vi.waitFor(() => expect(responders).toHaveLength(1));
  const second = editMessage(context, 'message-1', 'два', []);
  await new Promise((resolve) => setTimeout(resolve, 50)); // it waits for its turn

  // The connection drops while the device is busy, and is restored immediately.
  void runExclusive(() => new Promise((resolve) => setTimeout(resolve, 200)));
  responders[0]!(new Response(null, { status: 503 }));
  await vi.waitFor(() => expect(responders).toHaveLength(2));
  responders[1]!(Response.json({}));
  expect(await Promise.all([first, second])).toEqual([{ ok: true }, { ok: true }]);
  expect(await listPendingOperations()).toEqual([]);
});

test("closing a poll waits for the user's own pending vote, because the server accepts none afterwards", async () => {
  signInNewUser();
  await upsertMessages([message(1)]);
  let isBusy = true;
  const sentVotes: string[] = [];
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit) => {
    if (isBusy) return new Response(null, { status: 503 });
    if (!body) return Response.json({ message: { ...message(1), id: 'message-1' } });
    sentVotes.push(JSON.parse(String(body)).attachmentId);
    return Response.json({ reactions: [] });
  });
  const { setReaction } = useMessageStore.getState();
  await setReaction('chat', 'message-1', '✅', 'poll:0');
  await expect.poll(listPendingOperations).toMatchObject([{ attemptCount: 1 }]);
  isBusy = false;
  await setReaction('chat', 'message-1', '🛑', 'poll:closed');
  await expect.poll(listPendingOperations).toEqual([]);
  expect(sentVotes).toEqual(['poll:0', 'poll:closed']);
});

test('a change that does not fit on the device is not blamed on the connection, and is not sent later', async () => {
  signInNewUser();
  setOwnUserId('me');
  await upsertMessages([message(1, { cryptoFormat: 'STUB_V1' })]);
  const db = await getLocalDb();
  for (const write of ['UPDATE ON local_messages', 'INSERT ON local_message_reactions']) {
    await db.exec(`CREATE TRIGGER "full for ${write}" BEFORE ${write}
      BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  }
  const context = contextOfDetail({ id: 'chat', type: 'direct' });
  const { deleteMessageAction, editMessage, setReaction } = useMessageStore.getState();
  expect(await editMessage(context, 'message-1', 'раз', [])).toEqual({
    ok: false,
    error: 'На устройстве закончилось место',
  });
  await expect(deleteMessageAction('chat', 'message-1')).rejects.toThrow('disk is full');
  await expect(setReaction('chat', 'message-1', '👍')).rejects.toThrow('disk is full');
  expect(await listPendingOperations()).toEqual([]);
});

test('a message that the server refuses to delete comes back, and deleting a selection reports the failure', async () => {
  signInNewUser();
  await upsertMessages([1, 2, 3].map((sequence) => message(sequence, { cryptoFormat: 'STUB_V1' })));
  const fileIdOf = (sequence: number) => `00000000-0000-4000-8000-00000000000${sequence}`;
  const viewWithFile = (sequence: number) => {
    const file = {
      attachmentId: fileIdOf(sequence),
      keyB64: 'AAAA',
      name: 'a',
      mime: 'a/b',
      size: 9,
      plainSize: 9,
    };
    const renderText = encodeAttachmentMessage('', [{ ...file, kind: 'file' }]);
    return viewOf(message(sequence), { renderText, decodeStatus: 'decoded' });
  };
  await writeViews([viewWithFile(1), viewWithFile(2)]);
  await useMessageStore.getState().openConversation(contextOfDetail({ id: 'chat', type: 'direct' }), {
    localOnly: true,
  });
  const deletedFiles: string[] = [];
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit) => {
    if (method === 'DELETE' && address.includes('/attachments/'))
      deletedFiles.push(address.split('/').at(-1)!);
    const isRefused = method === 'DELETE' && /message-[23]/.test(address);
    return Response.json({}, { status: isRefused ? 403 : 200 });
  });
  const own = (messageId: string) => ({ messageId, isOwn: true });
  const { deleteMessagesAction } = useMessageStore.getState();
  expect(await deleteMessagesAction('chat', [own('message-1'), own('message-2')])).toMatchObject({
    ok: false,
  });
  const isDeleted = async (id: string) => Boolean((await getMessageById(id))?.deletedAt);
  expect([await isDeleted('message-1'), await isDeleted('message-2')]).toEqual([true, false]);
  expect(deletedFiles).toEqual([fileIdOf(1)]);

  // The newest message is in the chat list again, too.
  await upsertLocalConversation(chat({ lastMessageSequence: '3', lastPreviewText: 'три' }));
  await writeViews([viewOf(message(3), { renderText: 'три', decodeStatus: 'decoded' })]);
  await deleteMessagesAction('chat', [own('message-3')]);
  expect((await getLocalConversation('chat'))?.lastPreviewText).toBe('три');
});

test.each([
  ['a reaction', '👍', null],
  ['a vote', '✅', 'poll:0'],
])(
  "%s by another user is kept when the response to the user's own one was written before it",
  async (_, emoji, key) => {
    signInNewUser();
    setOwnUserId('me');
    await upsertMessages([message(1)]);
    const reactionBy = (userId: string) => ({ userId, emoji, ...(key && { attachmentId: key }) });
    const { promise: responseReleased, resolve: releaseResponse } = Promise.withResolvers<void>();
    const sendRequest = vi.fn(() =>
      responseReleased.then(() => Response.json({ reactions: [reactionBy('me')] })),
    );
    vi.stubGlobal('fetch', sendRequest);

    const change = useMessageStore.getState().setReaction('chat', 'message-1', emoji, key);
    await vi.waitFor(() => expect(sendRequest).toHaveBeenCalled());
    for (const userId of ['me', 'boris'])
      emitServerEvent('message.reaction_changed', {
        ...reactionBy(userId),
        conversationId: 'chat',
        messageId: 'message-1',
      });
    releaseResponse();
    await change;
    const stored = async () => (await getReactionsForMessages(['message-1'])).get('message-1');
    await expect.poll(stored).toEqual(expect.arrayContaining([reactionBy('me'), reactionBy('boris')]));
  },
);

test('an edit in an encrypted chat is not sent unencrypted if the device could not store the message', async () => {
  signInNewUser();
  requireEncryption('chat');
  const request = vi.fn(async () => Response.json({}));
  vi.stubGlobal('fetch', request);
  const context = contextOfDetail({ id: 'chat', type: 'direct' });
  const result = await useMessageStore.getState().editMessage(context, 'not-stored', 'Адрес', []);
  expect(request).not.toHaveBeenCalled();
  expect(result).toMatchObject({ ok: false, error: expect.stringContaining('Ключ') });
});
