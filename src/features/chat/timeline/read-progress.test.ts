import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { ReadProgress } from './read-progress';

/** Newest first, as the store holds them. */
const rows = (from: number, to: number, own: number[] = []) =>
  Array.from({ length: to - from + 1 }, (_, index) => to - index).map(
    (sequence) =>
      ({ sequence: String(sequence), isOwn: own.includes(sequence), isDeleted: false }) as MessageRow,
  );

test('reading lowers the count message by message', () => {
  const progress = new ReadProgress(8n, 3);
  progress.load(rows(1, 12, [12]), true);
  expect(progress.see('8')).toBe(false);
  expect(progress.see('10')).toBe(true);
  expect(progress.count).toBe(1);
  expect(progress.see('9')).toBe(false);
  expect(progress.see('12')).toBe(true);
  expect(progress.count).toBe(0);
});

test('messages below the loaded ones stay unread, and loading them changes nothing', () => {
  const progress = new ReadProgress(99n, 150);
  progress.load(rows(80, 115), false);
  progress.see('109');
  expect(progress.count).toBe(140);
  progress.load(rows(80, 155), false);
  expect(progress.count).toBe(140);
  progress.load(rows(80, 249), true);
  expect(progress.count).toBe(140);
});

test('one seen arrival does not count the later ones', () => {
  const progress = new ReadProgress(19n, 0);
  progress.load(rows(10, 22), true);
  expect(progress.count).toBe(3);
  progress.see('20');
  expect(progress.count).toBe(2);
});
