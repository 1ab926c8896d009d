import { expect, test } from 'vitest';
import { addActiveDay, createReviewState, parseReviewState, shouldPromptReview } from './review-rules';

const DAY = 86_400_000;
const NOW = Date.parse('2026-06-30T12:00:00Z');

/** Returns the record of an app used on the given days before now. */
const used = (daysAgo: number[], lastPromptDaysAgo: number | null = null) =>
  daysAgo.reduce((record, days) => addActiveDay(record, NOW - days * DAY), {
    ...createReviewState(NOW - 40 * DAY),
    lastPromptAt: lastPromptDaysAgo === null ? null : NOW - lastPromptDaysAgo * DAY,
  });
const SELDOM = [28, 24, 20, 16, 12, 4, 0];
const OFTEN = [7, 6, 5, 4, 3, 2, 1, 0];

test.each([
  ['seven days within a month', used(SELDOM), true],
  ['six days', used(SELDOM.slice(1)), false],
  ['asked 20 days ago, seldom used', used(SELDOM, 20), false],
  ['asked 20 days ago, often used', used(OFTEN, 20), true],
  ['asked 13 days ago', used(OFTEN, 13), false],
  ['installed a week ago', { ...used(OFTEN), firstSeenAt: NOW - 7 * DAY }, false],
  ['answered', { ...used(OFTEN), submitted: true }, false],
])('%s', (_name, record, expected) => {
  expect(shouldPromptReview(record, NOW)).toBe(expected);
});

test('a damaged record keeps its valid fields', () => {
  const text = '{"firstSeenAt":"x","lastPromptAt":5,"activeDays":["2026-06-01",3],"submitted":1}';
  expect(parseReviewState(text, NOW)).toEqual({
    firstSeenAt: NOW,
    lastPromptAt: 5,
    activeDays: ['2026-06-01'],
    submitted: false,
  });
  expect(parseReviewState('{', NOW)).toBeNull();
});
