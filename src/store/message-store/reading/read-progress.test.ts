import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { ReadProgress } from './read-progress';

/** Newest first, as in the store. */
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
  progress.see(5n, 8n);
  expect([progress.readTo, progress.count]).toEqual([8n, 3]);
  progress.see(7n, 10n);
  expect([progress.readTo, progress.count]).toEqual([10n, 1]);
  progress.see(9n, 12n);
  expect([progress.readTo, progress.count]).toEqual([11n, 0]);
  const [deleted] = rows(13, 13);
  progress.load([{ ...deleted!, isDeleted: true }, ...rows(1, 12, [12])], toEnd);
  expect(progress.count).toBe(0);
});

test('messages below the loaded ones stay unread, and loading them does not change the count', () => {
  const progress = new ReadProgress(99n, 150);
  progress.load(rows(80, 115), inside);
  progress.see(98n, 109n);
  expect(progress.count).toBe(140);
  progress.load(rows(80, 155), inside);
  expect(progress.count).toBe(140);
  progress.load(rows(80, 249), toEnd);
  expect(progress.count).toBe(140);
});

test('a window at the end of the chat gives the exact count only if it starts where the user stopped reading', () => {
  const progress = new ReadProgress(0n, 120);
  progress.load(rows(69, 120), toEnd);
  expect([progress.count, progress.first]).toEqual([120, undefined]);
  progress.load(rows(69, 121), toEnd);
  expect(progress.count).toBe(121);
  progress.finish(80n); // read elsewhere
  expect([progress.count, progress.first]).toEqual([41, 81n]);
});

test('after reading elsewhere beyond the loaded messages, the count of the chat list applies', () => {
  const counts: number[] = [];
  const progress = new ReadProgress(0n, 100, { onCount: (count) => counts.push(count) });
  progress.load(rows(1, 16), inside);
  progress.finish(30n);
  progress.correct(70);
  progress.finish(100n);
  progress.correct(0);
  expect(counts).toEqual([100, 84, 70, 70, 0]);
});

test('a new message counts once, even if the chat list counted it before it was loaded', () => {
  const progress = new ReadProgress(0n, 120);
  progress.load(rows(69, 120), toEnd, { isListed: true });
  progress.correct(150);
  progress.load(rows(69, 150), toEnd, { isListed: true });
  expect(progress.count).toBe(150);
});

test('expired messages no longer count, even if the chat list reports that while they are still loaded', () => {
  const progress = new ReadProgress(0n, 12);
  progress.load(rows(1, 10), inside, { isListed: true });
  progress.correct(8);
  progress.load(rows(3, 8), inside, { isListed: true });
  expect(progress.count).toBe(8);
});

test('unread comments, which no chat list counts, still count when the user scrolls to older ones', () => {
  const progress = new ReadProgress(50n, 3);
  progress.load(rows(41, 70), inside);
  progress.load(rows(1, 40), inside);
  expect(progress.count).toBe(20);
});

test('seeing one new message does not mark later ones as seen', () => {
  const progress = new ReadProgress(19n, 0);
  progress.load(rows(10, 19), toEnd);
  expect(progress.load(rows(10, 22), toEnd)).toBe(20n);
  expect(progress.count).toBe(3);
  progress.see(12n, 20n);
  expect(progress.count).toBe(2);
  expect(progress.load(rows(10, 22), toEnd)).toBeUndefined();
});

test('jumping over unread messages does not mark them as read, and the mark waits until they are read', () => {
  const progress = new ReadProgress(9n, 91);
  progress.load(rows(95, 100), toEnd); // the messages in between are not loaded
  progress.see(96n, 100n);
  expect([progress.readTo, progress.count, progress.first]).toEqual([9n, 86, undefined]);
  progress.load(rows(5, 100), toEnd);
  expect([progress.readTo, progress.count, progress.first]).toEqual([9n, 86, 10n]);
  progress.see(8n, 70n);
  expect([progress.readTo, progress.count]).toEqual([70n, 25]);
  progress.see(70n, 95n);
  expect([progress.readTo, progress.count]).toEqual([100n, 0]);
});

test('messages seen beyond a gap count as read once older history shows that nothing is missing there', () => {
  const progress = new ReadProgress(9n, 3);
  progress.load(rows(20, 22), toEnd); // the messages in between were deleted
  progress.see(20n, 22n);
  expect([progress.readTo, progress.needsConfirmation]).toEqual([9n, true]);
  progress.load([...rows(20, 22), ...rows(1, 9)], toEnd);
  expect([progress.readTo, progress.total, progress.needsConfirmation]).toEqual([22n, 0, false]);
});

test('reading one topic leaves the others unread, and the mark follows once they are read', () => {
  const isInOtherTopic = ({ sequence }: MessageRow) => ['1', '2', '6'].includes(sequence!);
  const isInTopic = (row: MessageRow) => !isInOtherTopic(row);
  const route = new ReadProgress(0n, 4, { isOneTopic: true });
  route.load(rows(1, 4), { toStart: true, toEnd: true }, { isInTopic });
  expect(route.first).toBe(3n);
  route.see(3n, 4n);
  expect([route.readTo, route.total, route.count]).toEqual([0n, 4, 2]);
  route.load(rows(1, 6), toEnd, { isInTopic });
  expect(route.count).toBe(4);
  route.see(3n, 5n);
  expect([route.readTo, route.count]).toEqual([0n, 3]);

  const food = new ReadProgress(0n, 6, { seen: new Set(route.seen), isOneTopic: true });
  food.load(rows(1, 6), { toStart: true, toEnd: true }, { isInTopic: isInOtherTopic });
  food.see(1n, 1n);
  expect([food.readTo, food.count]).toEqual([1n, 2]);
  food.see(1n, 2n);
  expect([food.readTo, food.count]).toEqual([5n, 1]);
  // The other device has read further there.
  route.finish(2n);
  expect([route.readTo, route.count]).toEqual([5n, 1]);
});

test('after the search for unread messages has ended, reading one topic does not mark older messages in others as read', () => {
  const isInTopic = ({ sequence }: MessageRow) => Number(sequence) % 2 === 0;
  const found = { toStart: false, toEnd: true, isSearched: true };
  const progress = new ReadProgress(0n, 100, { isOneTopic: true });
  progress.load(rows(91, 100), found, { isInTopic });
  expect(progress.first).toBe(92n);
  progress.see(92n, 100n);
  expect([progress.readTo, progress.count]).toEqual([0n, 95]);
  // Nor does another device that reads a little further up there.
  progress.finish(1n);
  expect([progress.readTo, progress.count]).toEqual([1n, 95]);

  const other = new ReadProgress(0n, 100, { seen: new Set(progress.seen), isOneTopic: true });
  other.load(rows(91, 100), found, { isInTopic: (row) => !isInTopic(row) });
  other.see(91n, 100n);
  expect([other.readTo, other.count]).toEqual([100n, 0]);
});

test('a topic newer than the loaded history can be read while older messages stay unread', () => {
  const progress = new ReadProgress(0n, 100, { isOneTopic: true });
  progress.load(rows(91, 100), { toStart: false, toEnd: true, toTopicStart: true });
  expect(progress.first).toBe(91n);
  progress.see(91n, 100n);
  expect([progress.readTo, progress.count]).toEqual([0n, 90]);
});

test('going to the end of a topic marks all of it as done, including messages loaded later', () => {
  const progress = new ReadProgress(0n, 100, { isOneTopic: true });
  const isInTopic = ({ sequence }: MessageRow) => Number(sequence) % 2 === 0;
  progress.load(rows(51, 100), toEnd, { isInTopic });
  progress.pass(100n);
  progress.load(rows(1, 100), { toStart: true, toEnd: true }, { isInTopic, isSkipped: isInTopic });
  expect([progress.readTo, progress.count, progress.first]).toEqual([0n, 50, undefined]);
});
