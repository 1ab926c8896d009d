import { expect, test } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import type { MessageRow } from '@/model/types/timeline';
import { firstUnreadInThread, readBase, threadFigures } from './thread-figures';

const topics = [{ id: 'work' }] as GroupTopic[];
/** Newest first, one a minute. */
const rows = (['work', null, 'gone', 'work'] as const).map(
  (threadId, index) =>
    ({
      ...{ threadId, senderId: 'anna', isOwn: false, isDeleted: false, sequence: String(10 - index) },
      createdAt: new Date(Date.UTC(2026, 0, 1, 0, 10 - index)).toISOString(),
    }) as MessageRow,
);

test('unread messages are those of the newest, each in its thread', () => {
  const base = readBase(rows, { unreadAnchorSequence: null, unreadCount: 3 });
  expect(threadFigures(rows, topics, { base, byKey: {} }).unread).toEqual({ work: 1, main: 2 });
  const seen = { main: Date.parse(rows[1]!.createdAt) };
  expect(threadFigures(rows, topics, { base, byKey: seen }).unread).toEqual({ work: 1 });
  expect(readBase(rows, { unreadAnchorSequence: '8', unreadCount: 50 })).toBe(base);
  expect(readBase(rows, { unreadAnchorSequence: null, unreadCount: 4 })).toBe(0);
  expect(threadFigures(rows, topics, undefined).unread).toEqual({});
});

test('what the mark of the chat covers is read in its topics, too', () => {
  const marks = { base: 0, byKey: {}, readTo: 8n };
  expect(threadFigures(rows, topics, marks).unread).toEqual({ work: 1, main: 1 });
  const seen = { ...marks, byKey: { main: Date.parse(rows[1]!.createdAt) } };
  expect(threadFigures(rows, topics, seen).unread).toEqual({ work: 1 });

  const ofWork = rows.filter(({ threadId }) => threadId === 'work');
  const firstOf = (hasMoreOlder: boolean, readTo: bigint) =>
    firstUnreadInThread(ofWork, { rows, hasMoreOlder }, topics, marks, readTo)?.sequence;
  expect([firstOf(true, 8n), firstOf(false, 2n), firstOf(true, 2n)]).toEqual(['10', '7', undefined]);
});
