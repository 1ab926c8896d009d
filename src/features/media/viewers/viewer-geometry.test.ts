import { describe, expect, test } from 'vitest';
import {
  AT_REST,
  doubleTap,
  drag,
  fitInto,
  type ImageTransform,
  type PageLayout,
  pinch,
  resolveDragEnd,
  resolvePinchEnd,
  shouldPanImage,
  zoomAt,
} from './viewer-geometry';

const window = { width: 400, height: 800 };
const middle: PageLayout = { window, fittedSize: window, hasPrevious: true, hasNext: true };
/** 400 × 400 in the window, and 800 × 800 at scale 2, where it can move 200 to each side. */
const square = { ...middle, fittedSize: fitInto(window, { width: 3000, height: 3000 }) };
const last = { ...square, hasNext: false };
const first = { ...square, hasPrevious: false };
const zoomed: ImageTransform = { scale: 2, x: 0, y: 0, swipeOffset: 0 };

test.each([
  ['wide', { width: 4000, height: 1000 }, { width: 400, height: 100 }],
  ['tall', { width: 100, height: 400 }, { width: 200, height: 800 }],
  ['of unknown size', {}, window],
])('an image that is %s is fitted into the window', (_, image, size) => {
  expect(fitInto(window, image)).toEqual(size);
});

describe('dragging an unzoomed image', () => {
  test.each([
    ['far to the left', 'next', -121, 0, middle],
    ['far to the right', 'previous', 121, 0, middle],
    ['not far enough', 'stay', -120, 0, middle],
    ['a short distance, but fast', 'next', -20, -801, middle],
    ['to the right, and then fast to the left', 'previous', 20, -900, middle],
    ['to the left on the last page', 'leave', -121, 0, last],
    ['to the right on the first page', 'stay', 300, 900, first],
  ])('%s: %s', (_, outcome, dx, speed, layout) => {
    expect(resolveDragEnd(drag(AT_REST, dx, 300, layout), speed, layout)).toBe(outcome);
  });
});

describe('dragging a zoomed image', () => {
  test.each([
    ['within its edges', 'stay', -150, -900, square, { x: -150, swipeOffset: 0 }],
    ['a little beyond its edge', 'stay', -230, -500, square, { x: -200, swipeOffset: -30 }],
    ['a little beyond its edge, but fast', 'next', -230, -1000, square, { x: -200, swipeOffset: -30 }],
    ['beyond its edge, and fast back again', 'stay', -230, 1000, square, { x: -200, swipeOffset: -30 }],
    ['far beyond its edge', 'previous', 290, 0, square, { x: 200, swipeOffset: 90 }],
    ['beyond its edge on the last page', 'stay', -700, -2000, last, { x: -200, swipeOffset: 0 }],
  ])('%s: %s', (_, outcome, dx, speed, layout, moved) => {
    const transform = drag(zoomed, dx, 50, layout);
    expect(transform).toEqual({ scale: 2, y: 0, ...moved });
    expect(resolveDragEnd(transform, speed, layout)).toBe(outcome);
  });

  test.each([
    ['pans the image from its middle', 0, -5, 1, true],
    ['turns the page at its edge', -200, -5, 1, false],
    ['pans the image back from its edge', -200, 5, 1, true],
    ['pans the image up and down at its edge', -200, -1, 5, true],
  ])('a trackpad %s', (_, x, dx, dy, pansImage) => {
    expect(shouldPanImage({ ...zoomed, x }, dx, dy, square)).toBe(pansImage);
  });
});

describe('zoom', () => {
  test.each([
    [1.04, 1],
    [1.2, 1.2],
    [0.3, 1],
    [9, 4],
  ])('a pinch that ends at scale %d leaves the image at %d', (scale, settled) => {
    expect(resolvePinchEnd(pinch(AT_REST, scale, square)).scale).toBe(settled);
  });

  test('an image that shrinks during a pinch stays within its edges', () => {
    expect(pinch({ ...zoomed, x: -200 }, 1.5, square)).toEqual({ scale: 1.5, x: -100, y: 0, swipeOffset: 0 });
  });

  test('a double tap zooms in on the point under the finger, and the next one zooms out again', () => {
    const closeUp = doubleTap(AT_REST, 300, 500, square);
    expect(closeUp).toEqual({ scale: 2.5, x: -150, y: -100, swipeOffset: 0 });
    expect(doubleTap(closeUp, 10, 10, square)).toEqual(AT_REST);
  });

  test('after a double tap beside a portrait image, a drag moves it instead of turning the page', () => {
    const portrait = { ...middle, fittedSize: fitInto(window, { width: 100, height: 400 }) };
    const closeUp = doubleTap(AT_REST, 390, 400, portrait);
    expect(drag(closeUp, 20, 0, portrait)).toEqual({ scale: 2.5, x: -30, y: 0, swipeOffset: 0 });
  });

  test('the wheel zooms about the pointer, and back out to the whole image', () => {
    const closeUp = zoomAt(AT_REST, 3, 300, 400, square);
    expect(closeUp).toEqual({ scale: 3, x: -200, y: 0, swipeOffset: 0 });
    expect(zoomAt(closeUp, 0.34, 0, 0, square)).toEqual(AT_REST);
    expect(zoomAt(AT_REST, 1.01, 200, 400, square).scale).toBe(1.01); // a trackpad starts slowly
  });
});
