import { describe, expect, test } from 'vitest';
import {
  AT_REST,
  doubleTap,
  drag,
  fitInto,
  type ImageTransform,
  pinch,
  resolveDragEnd,
  resolvePinchEnd,
  type Stage,
  shouldPanImage,
  zoomAt,
} from './viewer-geometry';

const window = { width: 400, height: 800 };
/** A square image: 400 × 400 in the window, 800 × 800 at zoom 2, where it can move 200 sideways. */
const middle: Stage = { window, fitted: window, hasPrevious: true, hasNext: true };
const square = { ...middle, fitted: fitInto(window, { width: 3000, height: 3000 }) };
const last = { ...square, hasNext: false };
const first = { ...square, hasPrevious: false };
const zoomed: ImageTransform = { scale: 2, x: 0, y: 0, pull: 0 };

test.each([
  ['wide', { width: 4000, height: 1000 }, { width: 400, height: 100 }],
  ['tall', { width: 100, height: 400 }, { width: 200, height: 800 }],
  ['of unknown size', {}, window],
])('an image that is %s is fitted into the window', (_, picture, size) => {
  expect(fitInto(window, picture)).toEqual(size);
});

describe('one finger on an unzoomed image', () => {
  test.each([
    ['far to the left', -121, 0, middle, 'next'],
    ['far to the right', 121, 0, middle, 'previous'],
    ['not far enough', -120, 0, middle, 'stay'],
    ['a short distance, but fast', -20, -801, middle, 'next'],
    ['to the right, and then fast to the left', 20, -900, middle, 'previous'],
    ['to the left on the last one', -121, 0, last, 'leave'],
    ['to the right on the first one', 300, 900, first, 'stay'],
  ])('goes %s', (_, dx, speed, stage, outcome) => {
    expect(resolveDragEnd(drag(AT_REST, dx, 300, stage), speed, stage)).toBe(outcome);
  });
});

describe('one finger on a zoomed image', () => {
  test.each([
    ['within its edges', -150, -900, square, { x: -150, pull: 0 }, 'stay'],
    ['a little beyond its edge', -230, -500, square, { x: -200, pull: -30 }, 'stay'],
    ['a little beyond its edge, but fast', -230, -1000, square, { x: -200, pull: -30 }, 'next'],
    ['beyond its edge, and fast back again', -230, 1000, square, { x: -200, pull: -30 }, 'stay'],
    ['far beyond its edge', 290, 0, square, { x: 200, pull: 90 }, 'previous'],
    ['beyond the edge of the last one', -700, -2000, last, { x: -200, pull: 0 }, 'stay'],
  ])('goes %s', (_, dx, speed, stage, place, outcome) => {
    const moved = drag(zoomed, dx, 50, stage);
    expect(moved).toEqual({ scale: 2, y: 0, ...place });
    expect(resolveDragEnd(moved, speed, stage)).toBe(outcome);
  });

  test.each([
    ['pans the image from its middle', 0, -5, 1, true],
    ['turns the page at its edge', -200, -5, 1, false],
    ['pans it back from its edge', -200, 5, 1, true],
    ['pans it up and down at its edge', -200, -1, 5, true],
  ])('a trackpad %s', (_, x, dx, dy, moves) => {
    expect(shouldPanImage({ ...zoomed, x }, dx, dy, square)).toBe(moves);
  });
});

describe('zoom', () => {
  test.each([
    [1.04, 1],
    [1.2, 1.2],
    [0.3, 1],
    [9, 4],
  ])('two fingers lifted at zoom %d leave it at %d', (scale, left) => {
    expect(resolvePinchEnd(pinch(AT_REST, scale, square)).scale).toBe(left);
  });

  test('an image that shrinks during a pinch stays within its edges', () => {
    expect(pinch({ ...zoomed, x: -200 }, 1.5, square)).toEqual({ scale: 1.5, x: -100, y: 0, pull: 0 });
  });

  test('a double tap keeps the point under the finger, and the next one shows the whole image again', () => {
    const near = doubleTap(AT_REST, 300, 500, square);
    expect(near).toEqual({ scale: 2.5, x: -150, y: -100, pull: 0 });
    expect(doubleTap(near, 10, 10, square)).toEqual(AT_REST);
  });

  test('after a double tap beside an upright image, a drag moves it instead of turning the page', () => {
    const upright = { ...middle, fitted: fitInto(window, { width: 100, height: 400 }) };
    const near = doubleTap(AT_REST, 390, 400, upright);
    expect(drag(near, 20, 0, upright)).toEqual({ scale: 2.5, x: -30, y: 0, pull: 0 });
  });

  test('the wheel keeps the point under the pointer, and returns to the whole image', () => {
    const near = zoomAt(AT_REST, 3, 300, 400, square);
    expect(near).toEqual({ scale: 3, x: -200, y: 0, pull: 0 });
    expect(zoomAt(near, 0.34, 0, 0, square)).toEqual(AT_REST);
    expect(zoomAt(AT_REST, 1.01, 200, 400, square).scale).toBe(1.01); // a trackpad starts slowly
  });
});
