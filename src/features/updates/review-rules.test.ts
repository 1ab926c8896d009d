import { expect, test } from 'vitest';
import { addActiveDay, createReviewState, parseReviewState, shouldPromptReview } from './review-rules';

const DAY_MS = 86_400_000;
const NOW = Date.parse('2026-06-30T12:00:00Z');

/** Returns the record of an app that was used on these days. */
function usedOn(daysAgo: number[], lastPromptDaysAgo: number | null = null) {
  let record = createReviewState(NOW - 40 * DAY_MS);
  for (const days of daysAgo) record = addActiveDay(record, NOW - days * DAY_MS);
  return { ...record, lastPromptAt: lastPromptDaysAgo === null ? null : NOW - lastPromptDaysAgo * DAY_MS };
}
const SELDOM_DAYS = [28, 24, 20, 16, 12, 4, 0];
const OFTEN_DAYS = [7, 6, 5, 4, 3, 2, 1, 0];

test.each([
  ['used on seven days of a month', true, usedOn(SELDOM_DAYS)],
  ['used on six days of a month', false, usedOn(SELDOM_DAYS.slice(1))],
  ['seldom used and last prompted 20 days ago', false, usedOn(SELDOM_DAYS, 20)],
  ['often used and last prompted 20 days ago', true, usedOn(OFTEN_DAYS, 20)],
  ['often used and last prompted 13 days ago', false, usedOn(OFTEN_DAYS, 13)],
  ['installed a week ago', false, { ...usedOn(OFTEN_DAYS), firstSeenAt: NOW - 7 * DAY_MS }],
  ['already rated', false, { ...usedOn(OFTEN_DAYS), submitted: true }],
])('an app that was %s asks for a rating: %s', (_, expected, record) => {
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
