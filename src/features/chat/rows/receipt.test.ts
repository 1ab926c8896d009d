import { expect, test } from 'vitest';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { getMessageReceipt, hasExactReadTime } from './receipt';

const ownMessage = { isOwn: true, senderId: 'me', sequence: '10', sendStatus: 'delivered' } as MessageRow;
const direct = { type: 'direct', participant: { id: 'anna' } } as ConversationDetail;
const cursor = (lastReadSeq: string) => ({ lastReadSeq, readAt: '' });

test.each([
  ['a chat read up to the previous message', { kind: 'direct', read: false }, direct, { anna: cursor('9') }],
  ['a chat read up to this message', { kind: 'direct', read: true }, direct, { anna: cursor('10') }],
  ['a chat that was never read', { kind: 'direct', read: false }, direct, {}],
  ['saved messages', { kind: 'direct', read: true }, { type: 'group', isSaved: true }, {}],
  [
    'a group that one of two members has read',
    { kind: 'group', readCount: 1, mentionReadCount: null },
    { type: 'group' },
    { me: cursor('10'), a: cursor('100'), b: cursor('9') },
  ],
])('in %s, the receipt is %j', (_, receipt, detail, cursors) => {
  expect(getMessageReceipt(ownMessage, detail as ConversationDetail, cursors)).toEqual(receipt);
});

test.each([
  { lastReadSeq: '9', hasMoreNewer: false, datedMessages: ['8'] },
  { lastReadSeq: '10', hasMoreNewer: false, datedMessages: ['10'] },
  { lastReadSeq: '12', hasMoreNewer: false, datedMessages: ['12'] },
  { lastReadSeq: '14', hasMoreNewer: true, datedMessages: [] },
])(
  'of the messages 12, 10 and 8, a read cursor at $lastReadSeq gives the read time of $datedMessages',
  ({ lastReadSeq, hasMoreNewer, datedMessages }) => {
    const rows = ['12', '10', '8'].map((sequence) => ({ ...ownMessage, key: sequence, sequence }));
    const timeline = { rows, hasMoreNewer };
    const datedRows = rows.filter((row) => hasExactReadTime(row, 'anna', cursor(lastReadSeq), timeline));
    expect(datedRows.map(({ sequence }) => sequence)).toEqual(datedMessages);
  },
);

test('a message being sent has no receipt', () => {
  expect(getMessageReceipt({ ...ownMessage, sendStatus: 'pending', sequence: null }, direct, {})).toBeNull();
});

test('the receipt has a separate count of the mentioned users who have read the message', () => {
  const row = { ...ownMessage, renderText: '@me, @Anna и @boris.' };
  const cursors = { anna: cursor('10'), vera: cursor('10') };
  const mentions = { anna: 'anna', boris: 'boris', me: 'me' };
  expect(getMessageReceipt(row, { type: 'group' } as ConversationDetail, cursors, mentions)).toEqual({
    kind: 'group',
    readCount: 2,
    mentionReadCount: 1,
  });
});

test('members who joined after a message do not count as readers, unless newcomers can see the history', () => {
  const members = [{ userId: 'vera', joinedAt: '2026-05-02T00:00:00Z' }];
  const row = { ...ownMessage, createdAt: '2026-05-01T00:00:00Z' };
  const getReceipt = (historyVisibleToNewMembers: boolean) =>
    getMessageReceipt(row, { type: 'group', members, historyVisibleToNewMembers } as ConversationDetail, {
      vera: cursor('11'),
    });
  expect(getReceipt(false)).toMatchObject({ readCount: 0 });
  expect(getReceipt(true)).toMatchObject({ readCount: 1 });
});
