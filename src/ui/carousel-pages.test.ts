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

test('a swipe moves on by one place and keeps the pages in sight where they are', () => {
  const next = advanced(rowAround('b', ORDER), 1, ORDER);
  expect(shownPage(next)).toBe('c');
  expect(places(next)).toEqual({ b: 0, c: 1, d: 2 });
});

test('a page further away slides in from beside, then has its true neighbours', () => {
  const sliding = withNext(rowAround('a', ORDER), 'd', 1);
  expect(places(sliding)).toEqual({ a: 0, d: 1 });
  expect(places(advanced(sliding, 1, ORDER))).toEqual({ c: 0, d: 1, e: 2 });
});

test('a neighbour that slides in is not moved among the elements, which would lose its place', () => {
  const row = rowAround('b', ORDER);
  expect(withNext(row, 'a', -1)).toEqual(row);
});

test('the first page has nothing before it, and a removed neighbour goes', () => {
  const first = rowAround('a', ORDER);
  expect(places(first)).toEqual({ a: 0, b: 1 });
  expect(places(refilled(first, ['a', 'c']))).toEqual({ a: 0, c: 1 });
  expect(refilled(first, ORDER)).toBe(first);
});

test('a page that is not in the list is jumped to', () => {
  expect(directionTo('a', 'x', ORDER)).toBeNull();
  expect(directionTo('c', 'a', ORDER)).toBe(-1);
});
