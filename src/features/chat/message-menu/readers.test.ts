import { expect, test } from 'vitest';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';
import { groupReactions } from '../rows/reactions';
import { getReaders } from './readers';

const reactions = ['anna 👍', 'me ❤️', 'boris 👍', 'vera ❤️', 'former 🔥'].map((text) => {
  const [userId, emoji] = text.split(' ') as [string, string];
  return { userId, emoji };
});

test("reactions are sorted by frequency, and the user's own comes first among equals", () => {
  expect(groupReactions(reactions, 'me')).toEqual([
    { emoji: '❤️', count: 2, isOwn: true },
    { emoji: '👍', count: 2, isOwn: false },
    { emoji: '🔥', count: 1, isOwn: false },
  ]);
});

test('the latest reader comes first, people who only reacted come last, and readers of a newer message have no time', () => {
  const row = { key: '10', senderId: 'me', sequence: '10', renderText: 'Идём, @vera?' } as MessageRow;
  const timeline = { rows: [{ ...row, key: '12', sequence: '12' }, row], hasMoreNewer: false };
  const members = ['me', 'anna', 'boris', 'vera', 'notYet'].map((userId) => ({ userId }));
  const detail = { type: 'group', members } as ConversationDetail;
  const cursors = {
    anna: { lastReadSeq: '10', readAt: '2026-05-01T10:00:00Z' },
    vera: { lastReadSeq: '12', readAt: '2026-05-01T11:00:00Z' },
    notYet: { lastReadSeq: '9', readAt: '2026-05-01T12:00:00Z' },
  };
  const reacted = reactions.filter(({ userId }) => userId === 'former' || userId === 'anna');
  expect(getReaders({ ...row, reactions: reacted }, detail, cursors, { vera: 'vera' }, timeline)).toEqual([
    { userId: 'vera', readAt: null, reaction: null, isMentioned: true },
    { userId: 'anna', readAt: '2026-05-01T10:00:00Z', reaction: '👍', isMentioned: false },
    { userId: 'former', readAt: null, reaction: '🔥', isMentioned: false },
  ]);
  expect(
    getReaders({ ...row, reactions: reacted }, { ...detail, isChannel: true }, cursors, {}, timeline),
  ).toEqual([]);
});
