import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import { ReadProgress } from './read-progress';

/** Newest first, as in the store. */
const rows = (from: number, to: number, own: number[] = []) =>
  Array.from({ length: to - from + 1 }, (_, index) => to - index).map(
    (sequence) =>
      ({ sequence: String(sequence), isOwn: own.includes(sequence), isDeleted: false }) as MessageRow,
  );
const atEnd = { reachesStart: false, reachesEnd: true };
const inside = { reachesStart: false, reachesEnd: false };

test('reading lowers the count message by message', () => {
  const progress = new ReadProgress(8n, 3);
  progress.load(rows(1, 12, [12]), atEnd);
  progress.markSeen(5n, 8n);
  expect([progress.readTo, progress.unseenCount]).toEqual([8n, 3]);
  progress.markSeen(7n, 10n);
  expect([progress.readTo, progress.unseenCount]).toEqual([10n, 1]);
  progress.markSeen(9n, 12n);
  expect([progress.readTo, progress.unseenCount]).toEqual([11n, 0]);
  const [deleted] = rows(13, 13);
  progress.load([{ ...deleted!, isDeleted: true }, ...rows(1, 12, [12])], atEnd);
  expect(progress.unseenCount).toBe(0);
});

test('messages below the loaded ones stay unread, and loading them does not change the count', () => {
  const progress = new ReadProgress(99n, 150);
  progress.load(rows(80, 115), inside);
  progress.markSeen(98n, 109n);
  expect(progress.unseenCount).toBe(140);
  progress.load(rows(80, 155), inside);
  expect(progress.unseenCount).toBe(140);
  progress.load(rows(80, 249), atEnd);
  expect(progress.unseenCount).toBe(140);
});

test('a window at the end of the chat gives the exact count only if it starts where the user stopped reading', () => {
  const progress = new ReadProgress(0n, 120);
  progress.load(rows(69, 120), atEnd);
  expect([progress.unseenCount, progress.firstUnseen]).toEqual([120, undefined]);
  progress.load(rows(69, 121), atEnd);
  expect(progress.unseenCount).toBe(121);
  progress.markAllRead(80n); // read elsewhere
  expect([progress.unseenCount, progress.firstUnseen]).toEqual([41, 81n]);
});

test('after reading elsewhere beyond the loaded messages, the count of the chat list applies', () => {
  const counts: number[] = [];
  const progress = new ReadProgress(0n, 100, { onCount: (count) => counts.push(count) });
  progress.load(rows(1, 16), inside);
  progress.markAllRead(30n);
  progress.setListedCount(70);
  progress.markAllRead(100n);
  progress.setListedCount(0);
  expect(counts).toEqual([100, 84, 70, 70, 0]);
});

test('a new message counts once, even if the chat list counted it before it was loaded', () => {
  const progress = new ReadProgress(0n, 120);
  progress.load(rows(69, 120), atEnd, { isListed: true });
  progress.setListedCount(150);
  progress.load(rows(69, 150), atEnd, { isListed: true });
  expect(progress.unseenCount).toBe(150);
});

test('expired messages no longer count, even if the chat list reports that while they are still loaded', () => {
  const progress = new ReadProgress(0n, 12);
  progress.load(rows(1, 10), inside, { isListed: true });
  progress.setListedCount(8);
  progress.load(rows(3, 8), inside, { isListed: true });
  expect(progress.unseenCount).toBe(8);
});

test('unread comments, which no chat list counts, still count when the user scrolls to older ones', () => {
  const progress = new ReadProgress(50n, 3);
  progress.load(rows(41, 70), inside);
  progress.load(rows(1, 40), inside);
  expect(progress.unseenCount).toBe(20);
});

test('seeing one new message does not mark later ones as seen', () => {
  const progress = new ReadProgress(19n, 0);
  progress.load(rows(10, 19), atEnd);
  expect(progress.load(rows(10, 22), atEnd)).toBe(20n);
  expect(progress.unseenCount).toBe(3);
  progress.markSeen(12n, 20n);
  expect(progress.unseenCount).toBe(2);
  expect(progress.load(rows(10, 22), atEnd)).toBeUndefined();
});

test('jumping over unread messages does not mark them as read, and the mark waits until they are read', () => {
  const progress = new ReadProgress(9n, 91);
  progress.load(rows(95, 100), atEnd); // the messages in between are not loaded
  progress.markSeen(96n, 100n);
  expect([progress.readTo, progress.unseenCount, progress.firstUnseen]).toEqual([9n, 86, undefined]);
  progress.load(rows(5, 100), atEnd);
  expect([progress.readTo, progress.unseenCount, progress.firstUnseen]).toEqual([9n, 86, 10n]);
  progress.markSeen(8n, 70n);
  expect([progress.readTo, progress.unseenCount]).toEqual([70n, 25]);
  progress.markSeen(70n, 95n);
  expect([progress.readTo, progress.unseenCount]).toEqual([100n, 0]);
});

test('messages seen beyond a gap count as read once older history shows that nothing is missing there', () => {
  const progress = new ReadProgress(9n, 3);
  progress.load(rows(20, 22), atEnd); // the messages in between were deleted
  progress.markSeen(20n, 22n);
  expect([progress.readTo, progress.needsConfirmation]).toEqual([9n, true]);
  progress.load([...rows(20, 22), ...rows(1, 9)], atEnd);
  expect([progress.readTo, progress.unreadCount, progress.needsConfirmation]).toEqual([22n, 0, false]);
});

test('reading one topic leaves the others unread, and the mark follows once they are read', () => {
  const isInOtherTopic = ({ sequence }: MessageRow) => ['1', '2', '6'].includes(sequence!);
  const isInTopic = (row: MessageRow) => !isInOtherTopic(row);
  const route = new ReadProgress(0n, 4, { isOneTopic: true });
  route.load(rows(1, 4), { reachesStart: true, reachesEnd: true }, { isInTopic });
  expect(route.firstUnseen).toBe(3n);
  route.markSeen(3n, 4n);
  expect([route.readTo, route.unreadCount, route.unseenCount]).toEqual([0n, 4, 2]);
  route.load(rows(1, 6), atEnd, { isInTopic });
  expect(route.unseenCount).toBe(4);
  route.markSeen(3n, 5n);
  expect([route.readTo, route.unseenCount]).toEqual([0n, 3]);

  const food = new ReadProgress(0n, 6, { seen: new Set(route.seen), isOneTopic: true });
  food.load(rows(1, 6), { reachesStart: true, reachesEnd: true }, { isInTopic: isInOtherTopic });
  food.markSeen(1n, 1n);
  expect([food.readTo, food.unseenCount]).toEqual([1n, 2]);
  food.markSeen(1n, 2n);
  expect([food.readTo, food.unseenCount]).toEqual([5n, 1]);
  // Another device has read further.
  route.markAllRead(2n);
  expect([route.readTo, route.unseenCount]).toEqual([5n, 1]);
});

test('after the search for unread messages has ended, reading one topic does not mark older messages in others as read', () => {
  const isInTopic = ({ sequence }: MessageRow) => Number(sequence) % 2 === 0;
  const searchedRange = { reachesStart: false, reachesEnd: true, isSearched: true };
  const progress = new ReadProgress(0n, 100, { isOneTopic: true });
  progress.load(rows(91, 100), searchedRange, { isInTopic });
  expect(progress.firstUnseen).toBe(92n);
  progress.markSeen(92n, 100n);
  expect([progress.readTo, progress.unseenCount]).toEqual([0n, 95]);
  // Neither does another device that has read a little further in the older messages.
  progress.markAllRead(1n);
  expect([progress.readTo, progress.unseenCount]).toEqual([1n, 95]);

  const other = new ReadProgress(0n, 100, { seen: new Set(progress.seen), isOneTopic: true });
  other.load(rows(91, 100), searchedRange, { isInTopic: (row) => !isInTopic(row) });
  other.markSeen(91n, 100n);
  expect([other.readTo, other.unseenCount]).toEqual([100n, 0]);
});

test('a topic newer than the loaded history can be read while older messages stay unread', () => {
  const progress = new ReadProgress(0n, 100, { isOneTopic: true });
  progress.load(rows(91, 100), { reachesStart: false, reachesEnd: true, reachesTopicStart: true });
  expect(progress.firstUnseen).toBe(91n);
  progress.markSeen(91n, 100n);
  expect([progress.readTo, progress.unseenCount]).toEqual([0n, 90]);
});

test('going to the end of a topic marks all of it as seen, including messages loaded later', () => {
  const progress = new ReadProgress(0n, 100, { isOneTopic: true });
  const isInTopic = ({ sequence }: MessageRow) => Number(sequence) % 2 === 0;
  progress.load(rows(51, 100), atEnd, { isInTopic });
  progress.markDisplayedRead(100n);
  progress.load(rows(1, 100), { reachesStart: true, reachesEnd: true }, { isInTopic, isSkipped: isInTopic });
  expect([progress.readTo, progress.unseenCount, progress.firstUnseen]).toEqual([0n, 50, undefined]);
});
