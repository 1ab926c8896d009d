import { beforeEach, expect, test, vi } from 'vitest';
import { getLocalConversation, setLocalConversationPins, upsertLocalConversation } from '../conversations';
import { writeTransaction } from '../db-queues';
import { getAccountDb, getLocalDb } from '../local-db';
import { insertRows } from '../rows';
import { chat, message, signInNewUser, unsent } from '../test-fixtures';
import type { LocalMessageRecord, LocalMessagesChange } from '../types';
import {
  deleteMessagesForConversation,
  expireLocalMessages,
  getChangeRevision,
  getLatestNonDeletedMessage,
  getMessageById,
  getMessageViews,
  getReactionsForMessages,
  getSyncState,
  hideCallNoticesLocally,
  hideMessagesLocally,
  incrementDiscussionCommentCount,
  listAllUnsentPendingOutgoing,
  listDecodedMessageTexts,
  listMessagesDesc,
  listMessagesFromSequenceAsc,
  listPendingOutgoing,
  notifyLocalMessagesChanged,
  onLocalMessagesChanged,
  readNextOutboxItem,
  replaceReactionsForMessage,
  setChangeRevision,
  setLocalReaction,
  upsertMessages,
  upsertMessageView,
  upsertPendingOutgoing,
  upsertSyncState,
} from './index';

beforeEach(() => {
  signInNewUser();
});

const sequences = (messages: LocalMessageRecord[]) => messages.map(({ sequence }) => Number(sequence));

test('pages are in numeric order, without hidden messages but with deleted ones', async () => {
  await upsertMessages([8, 9, 10, 11, 12].map((sequence) => message(sequence)));
  await upsertMessages([message(11, { deletedAt: 'now', ciphertext: null })]);
  await hideMessagesLocally(['message-12']);
  expect(sequences(await listMessagesDesc('chat', { limit: -1 }))).toEqual([11, 10, 9, 8]);
  expect(sequences(await listMessagesDesc('chat', { beforeSequence: '10', limit: 1 }))).toEqual([9]);
  const from9 = (inclusive: boolean) => listMessagesFromSequenceAsc('chat', '9', { limit: 2, inclusive });
  expect(sequences(await from9(true))).toEqual([9, 10]);
  expect(sequences(await from9(false))).toEqual([10, 11]);
  expect(await getLatestNonDeletedMessage('chat')).toMatchObject({ sequence: '10' });
});

test('a message that arrives again updates its text and counters, nothing else', async () => {
  await upsertMessages([message(1, { prevSequence: '0', keyVersion: 1, threadId: 'topic' })]);
  await hideMessagesLocally(['message-1']);
  const update = {
    ciphertext: 'edited',
    editedAt: 'later',
    deliveryState: 'READ',
    discussionCommentCount: 2,
  };
  await upsertMessages([
    message(1, { ...update, prevSequence: null, keyVersion: 2, threadId: null, senderId: 'mallory' }),
  ]);
  expect(await getMessageById('message-1')).toMatchObject({
    ...update,
    prevSequence: '0',
    keyVersion: 1,
    threadId: 'topic',
    senderId: 'anna',
    hiddenLocally: 1,
  });
});

test('a message with a duplicate client id is skipped, and the rest of the batch is stored', async () => {
  await upsertMessages([message(1)]);
  await upsertMessages([message(2), message(3, { clientMessageId: 'client-1' }), message(4)]);
  expect(sequences(await listMessagesDesc('chat', { limit: -1 }))).toEqual([4, 2, 1]);
  // Notices have no sender and may share an id.
  const notice = { senderId: null, clientMessageId: 'notice' };
  await upsertMessages([message(5, notice), message(6, notice)]);
  expect(await listMessagesDesc('chat', { limit: -1 })).toHaveLength(5);
});

test('messages expire once, at their time', async () => {
  const at = (second: number) => `2026-03-01T10:00:0${second}.000Z`;
  await upsertMessages([1, 2, 3].map((second) => message(second, { expiresAt: at(second) })));
  const view = { messageId: 'message-2', conversationId: 'chat', decodedAt: null };
  await upsertMessageView({ ...view, renderText: 'Текст', decodeStatus: 'decoded' });
  const ids = async () => (await expireLocalMessages(at(2))).map(({ messageId }) => messageId);
  expect(await ids()).toEqual(['message-1', 'message-2']);
  const write = vi.spyOn(await getAccountDb(), 'batch');
  expect(await ids()).toEqual([]);
  expect(write).not.toHaveBeenCalled();
  expect(await getMessageById('message-2')).toMatchObject({ ciphertext: null, deletedAt: at(2) });
  // In the same transaction: the app may close right after it.
  const views = await getMessageViews(['message-1', 'message-2']);
  expect([...views.values()]).toMatchObject(Array(2).fill({ renderText: null, decodeStatus: 'tombstoned' }));
});

test('only the notices of the given call are hidden', async () => {
  const call = (callId: string) => ({ systemNoticePayload: JSON.stringify({ type: 'CALL', callId }) });
  await upsertMessages([message(1, call('a')), message(2, call('ab')), message(3)]);
  expect(await hideCallNoticesLocally('a')).toEqual([{ messageId: 'message-1', conversationId: 'chat' }]);
  expect(await hideCallNoticesLocally()).toHaveLength(1);
});

test('clearing a chat deletes everything received and keeps what is still to be sent', async () => {
  await upsertMessages([message(1), message(2, { conversationId: 'other' })]);
  for (const id of ['message-1', 'message-2']) {
    await upsertMessageView({
      messageId: id,
      conversationId: 'chat',
      renderText: 'Текст',
      decodeStatus: 'decoded',
      decodedAt: null,
    });
    await setLocalReaction(id, 'anna', '👍');
  }
  await setChangeRevision('chat', '7');
  await upsertPendingOutgoing(unsent('1'));
  await upsertLocalConversation(chat({ lastMessageSequence: '1', lastPreviewText: 'Текст' }));
  const pin = { messageId: 'message-1', pinnedAt: '', pinnedBy: 'anna', previewText: 'Текст' };
  await setLocalConversationPins('chat', [pin]);
  await deleteMessagesForConversation('chat');
  const ids = ['message-1', 'message-2'];
  expect([...(await getMessageViews(ids)).keys()]).toEqual(['message-2']);
  expect([...(await getReactionsForMessages(ids)).keys()]).toEqual(['message-2']);
  expect((await listDecodedMessageTexts()).map(({ messageId }) => messageId)).toEqual(['message-2']);
  expect(await getSyncState('chat')).toBeNull();
  expect(await listPendingOutgoing('chat')).toHaveLength(1);
  expect(await getLocalConversation('chat')).toMatchObject({
    pinnedMessagesJson: null,
    lastMessageSequence: '1',
    lastPreviewText: null,
  });
});

test('if new reactions cannot be stored, the previous ones are kept', async () => {
  await replaceReactionsForMessage('m', [
    { userId: 'anna', emoji: '👍' },
    { userId: 'anna', emoji: '1', attachmentId: 'poll:0' },
    { userId: 'anna', emoji: '2', attachmentId: 'poll:0' },
  ]);
  const duplicates = [
    { userId: 'boris', emoji: '🔥' },
    { userId: 'boris', emoji: '❤️' },
  ];
  await expect(replaceReactionsForMessage('m', duplicates)).rejects.toThrow();
  expect((await getReactionsForMessages(['m'])).get('m')).toEqual([
    { userId: 'anna', emoji: '👍' },
    { userId: 'anna', emoji: '2', attachmentId: 'poll:0' },
  ]);
});

test('the position in the history and the change revision do not affect each other', async () => {
  await setChangeRevision('chat', '7');
  expect(await getSyncState('chat')).toMatchObject({ hasMoreHistory: true, newestSequence: null });
  await upsertSyncState({
    conversationId: 'chat',
    newestSequence: '9',
    oldestSequence: '1',
    nextHistoryCursor: null,
    hasMoreHistory: false,
    lastSyncedAt: null,
  });
  expect(await getChangeRevision('chat')).toBe('7');
  expect((await getSyncState('chat'))?.hasMoreHistory).toBe(false);
});

test('an unsent message is read as it was written', async () => {
  const attachment = {
    localUri: 'file:///a',
    name: 'a.jpg',
    mime: 'image/jpeg',
    kind: 'image' as const,
    width: 1,
    height: 2,
  };
  const written = unsent('1', {
    attachments: [attachment],
    attachmentTransferIds: ['t1'],
    optionsJson: '{"toFeed":true}',
    contentText: null,
  });
  await upsertPendingOutgoing(written);
  await upsertPendingOutgoing({ ...written, draftText: 'changed', sendStatus: 'failed', retryCount: 2 });
  expect(await listPendingOutgoing('chat')).toEqual([{ ...written, sendStatus: 'failed', retryCount: 2 }]);
  await upsertPendingOutgoing(unsent('2', { sendStatus: 'sent' }));
  expect(await listAllUnsentPendingOutgoing()).toHaveLength(1);
});

test('messages are sent in the order they were written, even if the clock was set back in between', async () => {
  const [early, late] = ['2026-03-01T10:00:00.000Z', '2026-03-01T11:00:00.000Z'];
  await upsertPendingOutgoing(unsent('first', { createdAt: late }));
  const writing = upsertPendingOutgoing(unsent('second', { createdAt: early }));
  const pending = await listPendingOutgoing('chat'); // the sender does not wait for the write to finish
  expect(pending.map(({ clientMessageId }) => clientMessageId)).toEqual(['first', 'second']);
  await writing;
  await upsertPendingOutgoing(unsent('elsewhere', { createdAt: early, conversationId: 'other' }));
  const next = await readNextOutboxItem('chat', { attemptedIds: [], retriedIds: [] });
  expect(next?.message.clientMessageId).toBe('first');
  expect(await listPendingOutgoing('other')).toMatchObject([{ createdAt: early }]);
});

test.each([
  [{ attachmentTransferId: 'one-id' }, { attachmentTransferIds: ['one-id'], attachments: [] }],
  [{ attachmentsJson: '[broken' }, { attachmentTransferIds: [], attachments: [] }],
  [
    { attachmentLocalUri: 'file:///a', attachmentName: 'a', attachmentMime: 'b', attachmentKind: 'file' },
    {
      attachments: [{ localUri: 'file:///a', name: 'a', mime: 'b', kind: 'file', width: null, height: null }],
    },
  ],
])('an unsent message of an older version with %o is read as %o', async (columns, read) => {
  await upsertPendingOutgoing(unsent('1'));
  const db = await getLocalDb();
  for (const [column, value] of Object.entries(columns))
    await db.run(`UPDATE pending_outgoing_messages SET ${column} = ?`, [value]);
  expect((await listPendingOutgoing('chat'))[0]).toMatchObject(read);
});

test('listeners are notified after a write, even if another listener throws', async () => {
  const changes: LocalMessagesChange[] = [];
  const unsubscribers = [
    onLocalMessagesChanged(() => {
      throw new Error('listener failed');
    }),
    onLocalMessagesChanged((change) => changes.push(change)),
  ];
  await upsertMessages([]);
  await upsertMessages([message(1)]);
  expect(await incrementDiscussionCommentCount('message-1')).toBe(1);
  await expect(upsertMessages([message(2, { deliveryState: undefined as never })])).rejects.toThrow();
  for (const unsubscribe of [...unsubscribers, ...unsubscribers]) unsubscribe();
  notifyLocalMessagesChanged({ rowKeys: ['unheard'] });
  expect(changes).toEqual([{ conversationIds: ['chat'] }, { messageIds: ['message-1'] }]);
});

// Performance: the cost of a chat must not grow with its history.

test.each([
  ['the newest page', () => listMessagesDesc('chat', { limit: 50 })],
  ['an older page', () => listMessagesDesc('chat', { beforeSequence: '9', limit: 50 })],
  ['a newer page', () => listMessagesFromSequenceAsc('chat', '9', { limit: 50, inclusive: true })],
])('%s is read through the index on positions, without sorting', async (_, read) => {
  const db = await getAccountDb();
  const queries: [string, unknown[] | undefined][] = [];
  const { getAll } = db;
  db.getAll = (sql, params) => {
    queries.push([sql, params]);
    return getAll(sql, params);
  };
  await read();
  db.getAll = getAll;
  const [sql, params] = queries[0] ?? ['', []];
  const plan = await getAll<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, params as string[]);
  expect(plan.map(({ detail }) => detail).join('; ')).toMatch(
    /^SEARCH \S+ USING INDEX idx_local_messages_conv_seqint [^;]*$/,
  );
});

test('hundreds of rows take only a few engine calls', async () => {
  const calls: string[] = [];
  const rows = Array.from({ length: 500 }, (_, index) => [`m${index}`, 'anna', '👍']);
  await writeTransaction(async (transaction) => {
    const run: typeof transaction.run = (sql, params) => {
      calls.push(sql);
      return transaction.run(sql, params);
    };
    await insertRows({ run }, 'local_message_reactions', ['messageId', 'userId', 'emoji'], rows);
  });
  expect(calls).toHaveLength(5);
  expect((await getReactionsForMessages(['m0', 'm499'])).size).toBe(2);
});
