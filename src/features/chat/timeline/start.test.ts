import { beforeEach, expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { noteOwnRead } from '@/store/message-store/reading/own-marks';
import { chooseStart } from './start';

/** Newest first: 10 down to 1, of which 9 is the reader's own. */
const rows = Array.from({ length: 10 }, (_, index) => {
  const sequence = String(10 - index);
  return { key: `m${sequence}`, sequence, isOwn: sequence === '9' } as MessageRow;
});
const left = { key: 'm4', top: -20, messageId: 'm4' };

beforeEach(() => {
  setActiveAccountScope(`person-${Math.random()}`);
});

test.each([
  [
    'its first unread message, below the player',
    '8',
    '7',
    { place: { key: 'm8', top: 60 + 44 }, unreadAnchorKey: 'm8', readTo: 7n },
  ],
  ['its first unread message, though the mark ends long before', '8', '2', { readTo: 7n }],
  ['where it was left', null, '10', { place: { key: 'm4', top: -20 }, unreadAnchorKey: null, readTo: 10n }],
  ['where it was left, though nobody told how far it was read', null, null, { readTo: 0n }],
  ['a message asked for, with unread ones around it', null, '7', { unreadAnchorKey: null, readTo: 7n }],
  [
    'the first unread message of a topic, though another one waits before it',
    '8',
    '2',
    { place: { key: 'm8', top: 60 + 44 }, unreadAnchorKey: 'm8', readTo: 5n },
    '6',
  ],
])('a chat opens at %s', (_, first, readUpTo, start, inOtherTopic?: string) => {
  if (readUpTo) noteOwnRead('chat', readUpTo);
  const unreadAnchorSequence = inOtherTopic ?? first;
  const timeline = { unreadAnchorSequence, unreadCount: 2 } as ConversationTimeline;
  expect(chooseStart('chat', timeline, first, rows, left, 60)).toMatchObject({ unreadCount: 2, ...start });
});
