import { expect, test } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import type { MessageRow } from '@/model/types/timeline';
import { findFirstUnreadInThread, getInitialReadPosition, getThreadStats } from './thread-stats';

const topics = [{ id: 'work' }] as GroupTopic[];
/** Newest first, one per minute. */
const rows = (['work', null, 'gone', 'work'] as const).map(
  (threadId, index) =>
    ({
      threadId,
      senderId: 'anna',
      isOwn: false,
      isDeleted: false,
      sequence: String(10 - index),
      createdAt: new Date(Date.UTC(2026, 0, 1, 0, 10 - index)).toISOString(),
    }) as MessageRow,
);

test('the newest messages count as unread, each in its own thread', () => {
  const readTo = getInitialReadPosition(rows, { unreadAnchorSequence: null, unreadCount: 3 });
  const unread = (seen: bigint[] = []) =>
    getThreadStats(rows, topics, { readTo, seen: new Set(seen) }).unread;
  expect([unread(), unread([9n, 8n])]).toEqual([{ work: 1, main: 2 }, { work: 1 }]);
  expect(getInitialReadPosition(rows, { unreadAnchorSequence: '8', unreadCount: 50 })).toBe(readTo);
  expect(getInitialReadPosition(rows, { unreadAnchorSequence: null, unreadCount: 4 })).toBe(0n);
  expect(getThreadStats(rows, topics, undefined).unread).toEqual({});
});

test('the first unread message of a thread is known, unless older ones may be missing', () => {
  const workRows = rows.filter(({ threadId }) => threadId === 'work');
  const findFirst = (hasMoreOlder: boolean, readTo: bigint) =>
    findFirstUnreadInThread(workRows, { rows, hasMoreOlder }, { readTo, seen: new Set() })?.sequence;
  expect([findFirst(true, 8n), findFirst(true, 6n), findFirst(false, 2n)]).toEqual(['10', '7', '7']);
  expect(findFirst(true, 2n)).toBeUndefined();
});
