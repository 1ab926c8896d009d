import { expect, test } from 'vitest';
import type { Poll } from './contents/poll';
import { computePollResults, POLL_CLOSED_KEY, pollPercents } from './poll-results';

const poll: Poll = {
  question: 'Когда едем?',
  description: null,
  options: [{ text: 'В субботу' }, { text: 'В воскресенье' }, { text: 'Не едем' }],
  multiple: false,
  showVoters: true,
};

const reaction = (userId: string, attachmentId: string | null) => ({ userId, emoji: '✅', attachmentId });

test('only reactions with the key of an option count as votes', () => {
  const invalidKeys = ['poll:1.5', 'poll:-1', 'poll:later', 'poll:3', 'poll:', 'file', null];
  const reactions = [
    reaction('marina', 'poll:2'),
    ...invalidKeys.map((key) => reaction('igor', key)),
    reaction('sonya', 'poll:0'),
    reaction('marina', 'poll:0'),
  ];
  const results = {
    votes: [['sonya', 'marina'], [], ['marina']],
    totalVoters: 2,
    totalVotes: 3,
    closed: false,
  };
  expect(computePollResults(poll, reactions, 'marina')).toEqual({ ...results, mine: [0, 2] });
  const closed = [...reactions, reaction('igor', POLL_CLOSED_KEY)];
  expect(computePollResults(poll, closed, null)).toEqual({ ...results, closed: true, mine: [] });
});

test.each([
  [
    [0, 0, 0],
    [0, 0, 0],
  ],
  [[5], [100]],
  [
    [1, 1, 1],
    [34, 33, 33],
  ],
  [
    [1, 2],
    [33, 67],
  ],
  [
    [3, 3, 1],
    [43, 43, 14],
  ],
  [
    [1, 1, 1, 1, 1, 1, 1],
    [15, 15, 14, 14, 14, 14, 14],
  ],
])('%j votes are %j per cent', (counts, percents) => {
  expect(pollPercents(counts)).toEqual(percents);
});
