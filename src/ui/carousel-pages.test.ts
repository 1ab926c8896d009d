import { expect, test } from 'vitest';
import {
  advanced,
  type CarouselRow,
  directionTo,
  refilled,
  rowAround,
  shownPage,
  withNext,
} from './carousel-pages';

const ORDER = ['a', 'b', 'c', 'd', 'e'];
const places = ({ pages }: CarouselRow) => Object.fromEntries(pages.map(({ id, place }) => [id, place]));

test('a swipe advances by one place and keeps the visible pages where they are', () => {
  const next = advanced(rowAround('b', ORDER), 1, ORDER);
  expect(shownPage(next)).toBe('c');
  expect(places(next)).toEqual({ b: 0, c: 1, d: 2 });
});

test('a distant page slides in from the side, then gets its actual neighbours', () => {
  const sliding = withNext(rowAround('a', ORDER), 'd', 1);
  expect(places(sliding)).toEqual({ a: 0, d: 1 });
  expect(places(advanced(sliding, 1, ORDER))).toEqual({ c: 0, d: 1, e: 2 });
});

test('a neighbour that slides in is not moved in the document, which would lose its scroll position', () => {
  const row = rowAround('b', ORDER);
  expect(withNext(row, 'a', -1)).toEqual(row);
});

test('the first page has nothing before it, and a removed neighbour disappears', () => {
  const first = rowAround('a', ORDER);
  expect(places(first)).toEqual({ a: 0, b: 1 });
  expect(places(refilled(first, ['a', 'c']))).toEqual({ a: 0, c: 1 });
  expect(refilled(first, ORDER)).toBe(first);
});

test('a page that is not in the list appears without sliding', () => {
  expect(directionTo('a', 'x', ORDER)).toBeNull();
  expect(directionTo('c', 'a', ORDER)).toBe(-1);
});
