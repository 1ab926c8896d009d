import { beforeEach, expect, test } from 'vitest';
import { upsertLocalConversation } from '@/storage/conversations';
import {
  hideMessagesLocally,
  listPendingOutgoing,
  upsertMessages,
  upsertPendingOutgoing,
} from '@/storage/messages';
import { chat, message, signInSomebodyNew, unsent } from '@/storage/test-records';
import { readLocalOpenState } from './open-state';
import { messageState } from './state';

let ownId: string;

beforeEach(() => {
  ownId = signInSomebodyNew();
});

/** Messages of others with these numbers; each follows the one before it in the list, unless a hole is named. */
async function store(sequences: number[], { holeBelow = 0, last = sequences.at(-1)! } = {}) {
  await upsertLocalConversation(chat({ lastMessageSequence: String(last) }));
  await upsertMessages(
    sequences.map((sequence, index) => {
      const before = sequence === holeBelow ? sequence - 1 : sequences[index - 1];
      return message(sequence, { prevSequence: before === undefined ? null : String(before) });
    }),
  );
}

function open(unread: number, readUpTo?: string) {
  const marks = readUpTo ? { [ownId]: { lastReadSeq: readUpTo, readAt: '' } } : {};
  messageState.setState({ readCursorsByConversation: { chat: marks } });
  return readLocalOpenState('chat', unread, ownId);
}

const tens = Array.from({ length: 60 }, (_, index) => (index + 1) * 10);

test.each<[string, number, string | undefined, { holeBelow?: number; last?: number }, string | null]>([
  ['above the own mark', 1, '570', {}, '580'],
  ['by the count where the mark lies behind a hole', 3, '100', { holeBelow: 500 }, '580'],
  ['by the count without a mark', 5, undefined, {}, '560'],
  ['nowhere while the newest ones are missing', 5, undefined, { last: 610 }, null],
  ['nowhere when more are unread than hang together', 30, undefined, { holeBelow: 500 }, null],
  ['nowhere without unread messages', 0, '570', {}, null],
])('a chat opens at its first unread message: %s', async (_how, unread, readUpTo, stored, anchor) => {
  await store(tens, stored);
  const { paint } = await open(unread, readUpTo);
  expect(paint.unreadAnchorSequence).toBe(anchor);
  expect(paint.unreadAnchorPending).toBe(anchor === null && unread > 0);
});

test('a window ends at holes and passes over hidden messages', async () => {
  await store(tens, { holeBelow: 300 });
  await hideMessagesLocally(['message-320']);
  const { paint } = await open(27, '330');
  const sequences = paint.rows.map((row) => Number(row.sequence));
  expect(sequences).toEqual(
    [...tens.filter((sequence) => sequence >= 300 && sequence <= 490 && sequence !== 320)].reverse(),
  );
  expect(paint.hasMoreNewer).toBe(true);
});

test('the end of a chat shows what is unsent, and what has arrived only once', async () => {
  await store([10, 20]);
  await upsertMessages([message(30, { senderId: ownId, clientMessageId: 'arrived', prevSequence: '20' })]);
  for (const id of ['arrived', 'first', 'second']) await upsertPendingOutgoing(unsent(id));
  const { paint } = await open(0);
  expect(paint.rows.map(({ key }) => key)).toEqual([
    'pending:local-second',
    'pending:local-first',
    'message-30',
    'message-20',
    'message-10',
  ]);
  expect((await listPendingOutgoing('chat')).map((record) => record.clientMessageId)).toEqual([
    'first',
    'second',
  ]);
});
test('a message that is delivered while the chat is being read stands there once', async () => {
  for (let moment = 0; moment < 60; moment++) {
    ownId = signInSomebodyNew();
    await store([10, 20]);
    await upsertPendingOutgoing(unsent('mine'));
    const reading = open(0);
    for (let turn = 0; turn < moment; turn++) await Promise.resolve();
    await upsertMessages([message(30, { senderId: ownId, clientMessageId: 'mine', prevSequence: '20' })]);
    const own = (await reading).paint.rows.filter((row) => row.clientMessageId === 'mine');
    expect(own, `delivered after ${moment} turns`).toHaveLength(1);
  }
});
