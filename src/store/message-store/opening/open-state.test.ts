import { beforeEach, expect, test } from 'vitest';
import { changeLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import {
  advanceOwnReadMarks,
  hideMessagesLocally,
  listPendingOutgoing,
  upsertMessages,
  upsertPendingOutgoing,
} from '@/storage/messages';
import { chat, message, signInNewUser, unsent } from '@/storage/test-fixtures';
import { readFallbackOpenState, readLocalOpenState } from './open-state';

let ownId: string;

beforeEach(() => {
  ownId = signInNewUser();
});

/**
 * Stores messages from others with these numbers. Each follows the previous one in the list, except at a gap.
 * `newest`: the last message of the chat, which may not be stored.
 */
async function store(sequences: number[], { gapBelow = 0, newest = sequences.at(-1)! } = {}) {
  await upsertLocalConversation(chat({ lastMessageSequence: String(newest) }));
  await upsertMessages(
    sequences.map((sequence, index) => {
      const before = sequence === gapBelow ? sequence - 1 : sequences[index - 1];
      return message(sequence, { prevSequence: before === undefined ? null : String(before) });
    }),
  );
}

async function open(unreadCount: number, sequence?: string) {
  await changeLocalConversation('chat', { unreadCount });
  if (sequence) await advanceOwnReadMarks([{ conversationId: 'chat', sequence }], { isSent: true });
  return readLocalOpenState('chat', ownId);
}

const everyTenth = Array.from({ length: 60 }, (_, index) => (index + 1) * 10);
/** The chat waits for the server before it shows where the unread messages start. */
const undecided = 'undecided';

interface StoredChat {
  unreadCount: number;
  readUpTo?: string;
  gapBelow?: number;
  newest?: number;
}

test.each<[string, StoredChat, string | null]>([
  ['after the read mark', { unreadCount: 3, readUpTo: '570' }, '580'],
  [
    'after the read mark, although the list does not count it yet',
    { unreadCount: 0, readUpTo: '570' },
    '580',
  ],
  [
    'after the read mark, although newer messages are missing',
    { unreadCount: 5, readUpTo: '570', newest: 610 },
    '580',
  ],
  [
    'at the end if everything was read, although the list still counts unread messages',
    { unreadCount: 3, readUpTo: '600' },
    null,
  ],
  ['by the unread count if there is no read mark', { unreadCount: 5 }, '560'],
  ['at the end if there is no read mark and no unread count', { unreadCount: 0 }, null],
  [
    'undecided while messages right after the read mark are missing',
    { unreadCount: 3, readUpTo: '490', gapBelow: 500 },
    undecided,
  ],
  [
    'after the read mark, although messages further on are missing',
    { unreadCount: 3, readUpTo: '80', gapBelow: 100 },
    '90',
  ],
  [
    'undecided while all unread messages are missing',
    { unreadCount: 1, readUpTo: '600', newest: 610 },
    undecided,
  ],
  [
    'undecided without a read mark while the newest messages are missing',
    { unreadCount: 5, newest: 610 },
    undecided,
  ],
  ['undecided if the unread count reaches across a gap', { unreadCount: 30, gapBelow: 500 }, undecided],
])(
  'a chat opens at its first unread message: %s',
  async (_, { unreadCount, readUpTo, ...stored }, anchor) => {
    await store(everyTenth, stored);
    const paint = await open(unreadCount, readUpTo);
    expect(paint.unreadAnchorPending ? undecided : paint.unreadAnchorSequence).toBe(anchor);
  },
);

test('if unread messages may be missing, their count comes from the chat list', async () => {
  await store(everyTenth, { gapBelow: 500 });
  expect(await open(30, '330')).toMatchObject({ unreadAnchorSequence: '340', unreadCount: 30 });
  await open(30, '490');
  expect(await readFallbackOpenState('chat', ownId)).toMatchObject({
    isAnchorEstimated: true,
    unreadCount: 30,
  });
});

test.each([
  ['8', 100, '9'],
  ['9', 100, '10'],
  ['10', 100, '100'],
  ['100', 9, null],
  ['100', 1000, undecided],
])(
  'of messages 9, 10 and 100, read up to %s, with %i as the newest, the first unread one is %s',
  async (readUpTo, newest, anchor) => {
    await store([9, 10, 100], { newest });
    const paint = await open(1, readUpTo);
    expect(paint.unreadAnchorPending ? undecided : paint.unreadAnchorSequence).toBe(anchor);
  },
);

test("notices, hidden and deleted messages, and the user's own are not unread, except notices in the notices chat", async () => {
  await store([9, 10, 99, 100]);
  const notice = { senderId: null, contentKind: 'SYSTEM_NOTICE' as const };
  await upsertMessages([
    message(101, { ...notice, prevSequence: '100' }),
    message(102, { senderId: ownId, prevSequence: '101' }),
    message(103, { deletedAt: 'then', prevSequence: '102' }),
  ]);
  await hideMessagesLocally(['message-100']);
  expect((await open(0, '99')).unreadAnchorSequence).toBeNull();
  await upsertLocalConversation(chat({ type: 'system' }));
  expect((await open(0, '99')).unreadAnchorSequence).toBe('101');
});

test('a window ends at gaps and skips hidden messages', async () => {
  await store(everyTenth, { gapBelow: 300 });
  await hideMessagesLocally(['message-320']);
  const paint = await open(27, '330');
  const sequences = paint.rows.map((row) => Number(row.sequence));
  expect(sequences).toEqual(
    [...everyTenth.filter((sequence) => sequence >= 300 && sequence <= 490 && sequence !== 320)].reverse(),
  );
  expect(paint.hasMoreNewer).toBe(true);
});

test('the end of a chat shows unsent messages, and delivered ones only once', async () => {
  await store([10, 20]);
  await upsertMessages([message(30, { senderId: ownId, clientMessageId: 'arrived', prevSequence: '20' })]);
  for (const id of ['arrived', 'first', 'second']) await upsertPendingOutgoing(unsent(id));
  const paint = await open(0);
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

test('a message that is delivered while the chat is read from the database appears only once', async () => {
  for (let microtasks = 0; microtasks < 60; microtasks++) {
    ownId = signInNewUser();
    await store([10, 20]);
    await upsertPendingOutgoing(unsent('mine'));
    const read = open(0);
    for (let turn = 0; turn < microtasks; turn++) await Promise.resolve();
    await upsertMessages([message(30, { senderId: ownId, clientMessageId: 'mine', prevSequence: '20' })]);
    const own = (await read).rows.filter((row) => row.clientMessageId === 'mine');
    expect(own, `delivered after ${microtasks} turns`).toHaveLength(1);
  }
});
