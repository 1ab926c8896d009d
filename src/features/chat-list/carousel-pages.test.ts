import { expect, test } from 'vitest';
import { advanced, carouselAround, directionTo, refilled, shownSpace, withNext } from './carousel-pages';

const SPACES = ['a', 'b', 'c', 'd', 'e'];
const places = (carousel: ReturnType<typeof carouselAround>) =>
  Object.fromEntries(carousel.pages.map(({ spaceId, place }) => [spaceId, place]));

test('a swipe moves on by one place and keeps the pages in sight where they are', () => {
  const next = advanced(carouselAround('b', SPACES), 1, SPACES);
  expect(shownSpace(next)).toBe('c');
  expect(places(next)).toEqual({ b: 0, c: 1, d: 2 });
});

test('a space further away slides in from beside, then has its true neighbours', () => {
  const sliding = withNext(carouselAround('a', SPACES), 'd', 1);
  expect(places(sliding)).toEqual({ a: 0, d: 1 });
  expect(places(advanced(sliding, 1, SPACES))).toEqual({ c: 0, d: 1, e: 2 });
});

test('the first space has nothing before it, and a removed neighbour goes', () => {
  const first = carouselAround('a', SPACES);
  expect(places(first)).toEqual({ a: 0, b: 1 });
  expect(places(refilled(first, ['a', 'c']))).toEqual({ a: 0, c: 1 });
  expect(refilled(first, SPACES)).toBe(first);
});

test('a space that is not in the list is jumped to', () => {
  expect(directionTo('a', 'x', SPACES)).toBeNull();
  expect(directionTo('c', 'a', SPACES)).toBe(-1);
});
