import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { readFurther } from '@/store/thread-read-store';
import { ReadProgress } from './read-progress';

/** Newest first, as the store holds them. */
const rows = (from: number, to: number, own: number[] = []) =>
  Array.from({ length: to - from + 1 }, (_, index) => to - index).map(
    (sequence) =>
      ({ sequence: String(sequence), isOwn: own.includes(sequence), isDeleted: false }) as MessageRow,
  );
const toEnd = { toStart: false, toEnd: true };
const inside = { toStart: false, toEnd: false };

test('reading lowers the count message by message', () => {
  const progress = new ReadProgress(8n, 3);
  progress.load(rows(1, 12, [12]), toEnd);
  expect(progress.see('5', '8')).toBe(false);
  expect(progress.see('7', '10')).toBe(true);
  expect(progress.count).toBe(1);
  expect(progress.see('6', '9')).toBe(false);
  expect(progress.see('9', '12')).toBe(true);
  expect(progress.count).toBe(0);
  const [deleted] = rows(13, 13);
  progress.load([{ ...deleted!, isDeleted: true }, ...rows(1, 12)], toEnd);
  expect(progress.count).toBe(0);
});

test('messages below the loaded ones stay unread, and loading them changes nothing', () => {
  const progress = new ReadProgress(99n, 150);
  progress.load(rows(80, 115), inside);
  progress.see('98', '109');
  expect(progress.count).toBe(140);
  progress.load(rows(80, 155), inside);
  expect(progress.count).toBe(140);
  progress.load(rows(80, 249), toEnd);
  expect(progress.count).toBe(140);
});

test('a window at the end of the chat tells the whole number only if it begins where the reader has stopped', () => {
  const progress = new ReadProgress(0n, 120);
  progress.load(rows(69, 120), toEnd);
  expect([progress.count, progress.first]).toEqual([120, null]);
  expect(progress.see('69', '90')).toBe(false); // a place to begin that was guessed
  progress.load(rows(69, 121), toEnd);
  expect(progress.count).toBe(121);
  progress.finish('80'); // read elsewhere
  expect([progress.count, progress.first]).toEqual([41, '81']);
});

test('what was read elsewhere beyond the loaded messages leaves what the list of chats still counts', () => {
  const counts: number[] = [];
  const progress = new ReadProgress(0n, 100, (count) => counts.push(count));
  progress.load(rows(1, 16), inside);
  progress.finish('30', 70);
  progress.finish('100', 0);
  expect(counts).toEqual([100, 70, 0]);
});

test('one seen arrival does not count the later ones', () => {
  const progress = new ReadProgress(19n, 0);
  expect(progress.load(rows(10, 22), toEnd)).toBe(true);
  expect(progress.count).toBe(3);
  progress.see('12', '20');
  expect(progress.count).toBe(2);
  expect(progress.load(rows(10, 22), toEnd)).toBe(false);
});

test('whoever jumps over unread messages has not read them, until he comes to the first', () => {
  const progress = new ReadProgress(9n, 91);
  progress.load(rows(95, 100), toEnd); // what lies between is not loaded
  expect(progress.see('96', '100')).toBe(false);
  progress.load(rows(5, 100), toEnd);
  expect(progress.see('96', '100')).toBe(false);
  expect([progress.count, progress.first]).toEqual([91, '10']);
  expect(progress.see('8', '12')).toBe(true);
  expect(progress.see('60', '70')).toBe(true); // from there on he scrolls as fast as he likes
  progress.loseTouch();
  expect(progress.see('90', '100')).toBe(false);
  expect(progress.count).toBe(30);
  progress.finish('100');
  expect(progress.count).toBe(0);
});

test('who reads one topic has not read the others, and the mark follows as soon as they are read', () => {
  const inFood = ({ sequence }: MessageRow) => ['1', '2', '6'].includes(sequence!);
  const all = rows(1, 4);
  const route = new ReadProgress(0n, 4, undefined, true);
  route.load(all, { toStart: true, toEnd: true }, { isHere: (row) => !inFood(row), isSeen: () => false });
  expect([route.first, route.see('3', '4')]).toEqual(['3', true]);
  expect([route.readTo, route.count, route.seenAhead.count]).toEqual([0n, 2, 2]);
  route.load(rows(1, 6), toEnd, { isHere: (row) => !inFood(row), isSeen: () => false });
  expect([route.count, route.see('3', '5')]).toEqual([4, true]);
  expect([route.readTo, route.count]).toEqual([0n, 3]);

  const food = new ReadProgress(0n, 4, undefined, true);
  food.load(rows(1, 6), { toStart: true, toEnd: true }, { isHere: inFood, isSeen: (row) => !inFood(row) });
  expect([food.see('1', '1'), food.readTo, food.count]).toEqual([true, 1n, 2]);
  expect([food.see('1', '2'), food.readTo, food.count]).toEqual([true, 5n, 1]);
  // The other device has read on there.
  route.finish('2');
  expect([route.readTo, route.count]).toEqual([5n, 1]);
});

test('where the search for the first unread message has ended, reading one topic reads nothing above in others', () => {
  const isHere = ({ sequence }: MessageRow) => Number(sequence) % 2 === 0;
  const found = { toStart: false, toEnd: true, isSearched: true };
  const progress = new ReadProgress(0n, 100, undefined, true);
  progress.load(rows(91, 100), found, { isHere, isSeen: () => false });
  expect([progress.first, progress.see('92', '100')]).toEqual(['92', true]);
  expect([progress.readTo, progress.count]).toEqual([0n, 95]);
  // Nor does it when another device reads a little further up there.
  progress.load(rows(90, 100), found, { isHere, isSeen: () => false });
  expect(readFurther(1n, { ahead: { ...progress.seenAhead, of: 100 } })).toBeNull();

  const other = new ReadProgress(0n, 95, undefined, true);
  other.load(rows(91, 100), found, { isHere: (row) => !isHere(row), isSeen: isHere });
  expect([other.see('91', '100'), other.readTo, other.count]).toEqual([true, 100n, 0]);
});

test('a topic that is younger than what is loaded is read though older messages wait above, and they go on waiting', () => {
  const progress = new ReadProgress(0n, 100, undefined, true);
  progress.load(rows(91, 100), { toStart: false, toEnd: true, toTopicStart: true });
  expect([progress.first, progress.see('91', '100')]).toEqual(['91', true]);
  expect([progress.readTo, progress.count]).toEqual([0n, 90]);
});
