import { expect, test } from 'vitest';
import {
  advanceRow,
  type CarouselRow,
  createCarouselRow,
  getSlideDirection,
  getVisiblePage,
  insertNextPage,
  updatePageOrder,
} from './carousel-pages';

const ORDER = ['a', 'b', 'c', 'd', 'e'];
const positions = ({ pages }: CarouselRow) =>
  Object.fromEntries(pages.map(({ id, position }) => [id, position]));

test('a swipe advances by one page and keeps the visible pages where they are', () => {
  const next = advanceRow(createCarouselRow('b', ORDER), 1, ORDER);
  expect(getVisiblePage(next)).toBe('c');
  expect(positions(next)).toEqual({ b: 0, c: 1, d: 2 });
});

test('a distant page slides in from the side, then gets its actual neighbours', () => {
  const sliding = insertNextPage(createCarouselRow('a', ORDER), 'd', 1);
  expect(positions(sliding)).toEqual({ a: 0, d: 1 });
  expect(positions(advanceRow(sliding, 1, ORDER))).toEqual({ c: 0, d: 1, e: 2 });
});

test('a neighbour that slides in is not moved in the document, which would lose its scroll position', () => {
  const row = createCarouselRow('b', ORDER);
  expect(insertNextPage(row, 'a', -1)).toEqual(row);
});

test('the first page has nothing before it, and a removed neighbour disappears', () => {
  const first = createCarouselRow('a', ORDER);
  expect(positions(first)).toEqual({ a: 0, b: 1 });
  expect(positions(updatePageOrder(first, ['a', 'c']))).toEqual({ a: 0, c: 1 });
  expect(updatePageOrder(first, ORDER)).toBe(first);
});

test('a page that is not in the list appears without sliding', () => {
  expect(getSlideDirection('a', 'x', ORDER)).toBeNull();
  expect(getSlideDirection('c', 'a', ORDER)).toBe(-1);
});
