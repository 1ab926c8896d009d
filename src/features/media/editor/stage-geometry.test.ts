import { expect, test } from 'vitest';
import {
  clampZoomPosition,
  dragCrop,
  findCropTarget,
  fitImage,
  toImage,
  UNZOOMED,
  zoomBetweenPoints,
} from './stage-geometry';

const IMAGE = { width: 1000, height: 500 };
const FIT = fitImage(IMAGE, { width: 524, height: 400 }, 12);

test('an image is centred in its stage', () => {
  expect(FIT).toEqual({ scale: 0.5, width: 500, height: 250, x: 12, y: 75 });
  expect(fitImage(IMAGE, { width: 10, height: 10 }, 12).scale).toBeGreaterThan(0);
});

test('the point under the fingers stays there while they zoom and pan', () => {
  const from = { x: 212, y: 175 };
  const to = { x: 232, y: 165 };
  const zoomed = zoomBetweenPoints(UNZOOMED, 3, from, to, FIT);
  const before = toImage(from, UNZOOMED, FIT, IMAGE);
  const after = toImage(to, zoomed, FIT, IMAGE);
  expect(after.x).toBeCloseTo(before.x);
  expect(after.y).toBeCloseTo(before.y);
});

test('the zoom has limits, and never shows anything beside the image', () => {
  const point = { x: 100, y: 100 };
  expect(zoomBetweenPoints(UNZOOMED, 50, point, point, FIT).zoom).toBe(6);
  expect(zoomBetweenPoints({ zoom: 2, x: -90, y: -10 }, 0.1, point, point, FIT)).toMatchObject(UNZOOMED);
  expect(clampZoomPosition({ zoom: 2, x: 40, y: -900 }, FIT)).toEqual({ zoom: 2, x: 0, y: -250 });
});

test('a touch beside the image maps to its edge', () => {
  expect(toImage({ x: -50, y: 900 }, UNZOOMED, FIT, IMAGE)).toEqual({ x: 0, y: 500 });
});

const AREA = { x: 100, y: 100, width: 200, height: 100 };

test.each([
  ['outside the crop frame, near its top left corner', 'tl', { x: 80, y: 90 }],
  ['on an edge, far from both of its corners', 'move', { x: 300, y: 150 }],
  ['inside the crop frame', 'move', { x: 200, y: 150 }],
  ['inside the crop frame, near its bottom right corner', 'br', { x: 290, y: 190 }],
  ['outside the crop frame, far from every corner', null, { x: 200, y: 250 }],
])('a touch %s grabs %j', (_position, target, point) => expect(findCropTarget(point, AREA)).toBe(target));

test('a touch in the middle of a tiny crop frame grabs its bottom right corner', () => {
  expect(findCropTarget({ x: 110, y: 120 }, { x: 100, y: 100, width: 20, height: 40 })).toBe('br');
});

test.each([
  ['move', { x: 900, y: -900 }, { x: 800, y: 0, width: 200, height: 100 }],
  ['br', { x: 50, y: 2000 }, { x: 100, y: 100, width: 250, height: 400 }],
  // At half a point per pixel, 48 points are 96 pixels.
  ['br', { x: -900, y: -900 }, { x: 100, y: 100, width: 96, height: 96 }],
  ['tl', { x: -900, y: 900 }, { x: 0, y: 104, width: 300, height: 96 }],
  ['tr', { x: 10, y: -10 }, { x: 100, y: 90, width: 210, height: 110 }],
] as const)('the crop dragged by "%s" stays inside the image', (target, offset, area) => {
  expect(dragCrop({ target, start: AREA }, offset, IMAGE, 0.5)).toEqual(area);
});
