import { describe, expect, test } from 'vitest';
import type { FeedItem } from '@/model/types/feed';
import {
  applyFeedChanges,
  changeItem,
  EMPTY_LIST,
  insertItem,
  isLoadedUpTo,
  type LoadedPage,
  mergePage,
  overlapsPage,
  truncateAfterPage,
} from './lists';
import type { FeedListState } from './types';

const item = (sequence: number, text = `${sequence}`) =>
  ({ messageId: `m${sequence}`, sequence: String(sequence), text, reactions: [] }) as unknown as FeedItem;

/** "9 8 7…" has more on the server, "9 8 7" does not. */
function page(text: string): LoadedPage {
  const sequences = text.replace('…', '').split(' ').filter(Boolean).map(Number);
  const hasMore = text.endsWith('…');
  return {
    items: sequences.map((sequence) => item(sequence)),
    nextCursor: hasMore ? String(sequences.at(-1)) : null,
    hasMore,
  };
}
const list = (text: string): FeedListState => ({ ...EMPTY_LIST, ...page(text), loaded: true });
/** "9 8…7" continues on the server below 7. */
const formatList = ({ items, hasMore, nextCursor }: FeedListState) =>
  items.map(({ sequence }) => sequence).join(' ') + (hasMore ? `…${nextCursor}` : '');

describe('a page replaces what a list has in its range', () => {
  test.each<[string, FeedListState, string, string | null, string]>([
    ['the first page fills the list', EMPTY_LIST, '12 11…', null, '12 11…11'],
    [
      'newer entries are added above, and older ones stay below',
      list('10 9 8 7…'),
      '12 11 10 9…',
      null,
      '12 11 10 9 8 7…7',
    ],
    ['deleted entries are removed', list('12 11 10 9 8…'), '12 10…', null, '12 10 9 8…8'],
    ['entries below the last page from the server are removed', list('12 11 10 9…'), '12 11', null, '12 11'],
    ['an older page is added below', list('12 11 10…'), '9 8…', '10', '12 11 10 9 8…8'],
    [
      'an older page replaces the entries that it overlaps',
      list('12 11 10 9 8 7'),
      '9 7…',
      '10',
      '12 11 10 9 7',
    ],
    ['the list ends with the last page', list('12 11…'), '3', '11', '12 11 3'],
    ['sequences are compared as numbers', list('9 8…'), '100 9…', null, '100 9 8…8'],
  ])('%s', (_name, listed, fetched, before, expected) => {
    expect(formatList(mergePage(listed, page(fetched), before))).toBe(expected);
  });

  test('a page whose entries are all hidden still leads to the next one', () => {
    const hidden = { items: [], nextCursor: '5', hasMore: true };
    expect(formatList(mergePage(list('12 11…'), hidden, '11'))).toBe('12 11…5');
  });

  test('unchanged entries stay the same objects', () => {
    const listed = list('12 11…');
    const next = mergePage(
      listed,
      { ...page('13 12 11…'), items: [item(13), item(12, 'new'), item(11)] },
      null,
    );
    expect(next.items.map((entry) => listed.items.includes(entry))).toEqual([false, false, true]);
  });
});

test('a page that starts below the end of the list would leave a gap', () => {
  expect(isLoadedUpTo(list('12 11 10…'), '10')).toBe(true);
  expect(isLoadedUpTo(list('12 11 10…'), '11')).toBe(true);
  expect(isLoadedUpTo(list('12 11 10…'), '7')).toBe(false);
  expect(isLoadedUpTo(list('12 11 10'), '7')).toBe(true);
  expect(isLoadedUpTo(EMPTY_LIST, '7')).toBe(false);
});

test('a gap between the newest page and older entries is detected, and the older entries can be dropped', () => {
  expect(overlapsPage(list('10 9…'), page('12 11 10…'), null)).toBe(true);
  expect(overlapsPage(list('10 9…'), page('12 11…'), null)).toBe(false);
  expect(overlapsPage(list('14 13 10…'), page('12 11…'), '13')).toBe(false);
  expect(overlapsPage(list('10 9…'), page('12 11'), null)).toBe(true);
  const withGap = mergePage(list('5 4…'), page('12 11…'), null);
  expect(formatList(truncateAfterPage(withGap, page('12 11…')))).toBe('12 11…11');
});

test('a new entry is inserted once, in order, into the lists it belongs to', () => {
  const lists = { a: list('12 10…'), b: list('12 10…'), c: EMPTY_LIST };
  const insert = insertItem(item(11), ['a', 'c']);
  const next = applyFeedChanges(lists, [insert, insert]);
  expect(formatList(next.a)).toBe('12 11 10…10');
  expect(next.b).toBe(lists.b);
  expect(next.c).toBe(lists.c);
});

test('a change to an entry does not affect lists without it', () => {
  const lists = { a: list('12 11…'), b: list('12…') };
  const edited = applyFeedChanges(lists, [changeItem('m11', (listed) => ({ ...listed, text: 'new' }))]);
  expect(edited.a.items.map(({ text }) => text)).toEqual(['12', 'new']);
  expect(edited.b).toBe(lists.b);
  expect(formatList(applyFeedChanges(edited, [changeItem('m12', () => null)]).a)).toBe('11…11');
  expect(applyFeedChanges(lists, [changeItem('m1', () => null)])).toBe(lists);
});
