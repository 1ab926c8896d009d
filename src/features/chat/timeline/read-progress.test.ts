import { expect, test } from 'vitest';
import type { MessageRow } from '@/messaging/types';
import { ReadProgress } from './read-progress';

const row = (sequence: number, change: Partial<MessageRow> = {}) =>
  ({
    key: `m${sequence}`,
    sequence: String(sequence),
    isOwn: false,
    isDeleted: false,
    ...change,
  }) as MessageRow;

test('reading lowers the count message by message', () => {
  const progress = new ReadProgress();
  progress.start('9', 3);
  progress.load([row(8), row(9), row(10), row(11), row(12, { isOwn: true })]);
  expect(progress.see('8')).toBe(false);
  expect(progress.see('10')).toBe(true);
  expect(progress.count).toBe(1);
  progress.load([row(9), row(10), row(11)]); // the same window again
  expect(progress.see('11')).toBe(true);
  expect(progress.count).toBe(0);
});

test('a page of many unread messages leaves the rest unread', () => {
  const progress = new ReadProgress();
  progress.start('1', 150);
  progress.load([row(1), row(2)]);
  progress.see('2');
  expect(progress.count).toBe(148);
});

test('one seen arrival does not count the later ones', () => {
  const progress = new ReadProgress();
  progress.arrive([row(20), row(21)]);
  progress.arrive([row(21), row(22)]);
  expect(progress.count).toBe(3);
  progress.see('20');
  expect(progress.count).toBe(2);
});
