import { expect, test } from 'vitest';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { getMessageReceipt, hasExactReadTime } from './receipt';

const own = { isOwn: true, senderId: 'me', sequence: '10', sendStatus: 'delivered' } as MessageRow;
const direct = { type: 'direct', participant: { id: 'anna' } } as ConversationDetail;
const cursor = (lastReadSeq: string) => ({ lastReadSeq, readAt: '' });

test.each([
  [direct, { anna: cursor('9') }, { kind: 'direct', read: false }],
  [direct, { anna: cursor('10') }, { kind: 'direct', read: true }],
  [direct, {}, { kind: 'direct', read: false }],
  [{ type: 'group', isSaved: true }, {}, { kind: 'direct', read: true }],
  [
    { type: 'group' },
    { me: cursor('10'), a: cursor('100'), b: cursor('9') },
    { kind: 'group', readCount: 1, mentionReadCount: null },
  ],
])('in %j with the cursors %j, the receipt is %j', (detail, cursors, receipt) => {
  expect(getMessageReceipt(own, detail as ConversationDetail, cursors)).toEqual(receipt);
});

test.each([
  ['9', false, [false, false, true]],
  ['10', false, [false, true, false]],
  ['12', false, [true, false, false]],
  ['14', true, [false, false, false]],
])(
  'a read cursor at %s gives the read time of at most one message',
  (lastReadSeq, hasMoreNewer, expected) => {
    const rows = ['12', '10', '8'].map((sequence) => ({ ...own, key: sequence, sequence }));
    const timeline = { rows, hasMoreNewer };
    expect(rows.map((row) => hasExactReadTime(row, 'anna', cursor(lastReadSeq), timeline))).toEqual(expected);
  },
);

test('a message being sent has no receipt', () => {
  expect(getMessageReceipt({ ...own, sendStatus: 'pending', sequence: null }, direct, {})).toBeNull();
});

test('the receipt has a separate count of the mentioned users who have read the message', () => {
  const row = { ...own, renderText: '@me, @Anna и @boris.' };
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
  const row = { ...own, createdAt: '2026-05-01T00:00:00Z' };
  const read = (historyVisibleToNewMembers: boolean) =>
    getMessageReceipt(row, { type: 'group', members, historyVisibleToNewMembers } as ConversationDetail, {
      vera: cursor('11'),
    });
  expect(read(false)).toMatchObject({ readCount: 0 });
  expect(read(true)).toMatchObject({ readCount: 1 });
});
