import { beforeEach, expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { ChatThread } from '@/model/types/groups';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { noteOwnRead } from '@/store/message-store/reading/own-read-marks';
import type { ShownThreads } from '../threads/topic-view';
import { getTimelineStart } from './timeline-start';

/** Newest first: 10 down to 1, of which 9 is the user's own. */
const rows = Array.from({ length: 10 }, (_, index) => {
  const sequence = String(10 - index);
  return { key: `m${sequence}`, sequence, isOwn: sequence === '9', createdAt: '2026-01-01' } as MessageRow;
});
const savedPosition = { key: 'm4', top: -20, messageId: 'm4' };
const topics = { isByTopic: false, topics: [] as readonly ChatThread[] } as ShownThreads;

beforeEach(() => {
  setActiveAccountScope(`person-${Math.random()}`);
});

// In the expected positions, 60 is the height that the player covers, and 44 the gap above unread messages.
test.each([
  [
    'its first unread message, below the player',
    '8',
    '7',
    { position: { key: 'm8', top: 60 + 44 }, unreadAnchorKey: 'm8', readTo: 7n },
  ],
  ['its first unread message, even if the read mark is much older', '8', '2', { readTo: 7n }],
  [
    'the position from the last visit',
    null,
    '10',
    { position: { key: 'm4', top: -20 }, unreadAnchorKey: null, readTo: 10n },
  ],
  ['the position from the last visit, even without a read mark', null, null, { readTo: 0n }],
  ['a requested message with unread ones around it', null, '7', { unreadAnchorKey: null, readTo: 7n }],
])('a chat opens at %s', (_, unreadAnchorSequence, readUpTo, start) => {
  if (readUpTo) noteOwnRead('chat', readUpTo);
  const timeline = { unreadAnchorSequence, unreadCount: 2 } as ConversationTimeline;
  expect(getTimelineStart('chat', timeline, topics, rows, savedPosition, 60)).toMatchObject(start);
});

test('a topic opens at its own first unread message, even if another topic has an earlier one', () => {
  const timeline = { rows, unreadAnchorSequence: '6', unreadCount: 2 } as ConversationTimeline;
  const inTopic = rows.filter(({ sequence }) => sequence !== '6' && sequence !== '7');
  expect(
    getTimelineStart('chat', timeline, { ...topics, isByTopic: true }, inTopic, savedPosition, 60),
  ).toMatchObject({
    position: { key: 'm8', top: 60 + 44 },
    unreadAnchorKey: 'm8',
    readTo: 5n,
  });
});

test('a topic loaded back to its start opens at its first unread message, even if those of other topics are not loaded', () => {
  noteOwnRead('chat', '0');
  const timeline = {
    rows,
    hasMoreOlder: true,
    unreadAnchorSequence: null,
    unreadCount: 50,
  } as ConversationTimeline;
  const young = { id: 'young', title: 'Еда', createdAt: '2026-01-02' };
  const threads = { ...topics, isByTopic: true, topics: [young], view: young.id };
  expect(
    getTimelineStart('chat', timeline, threads, rows.slice(0, 3), savedPosition, 60).unreadAnchorKey,
  ).toBe('m8');
});
