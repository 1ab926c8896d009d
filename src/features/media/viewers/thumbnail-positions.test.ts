import { expect, test } from 'vitest';
import { getMiddleTile, getTilesToRender, THUMBNAIL_STEP } from './thumbnail-positions';

test.each([
  [3 * THUMBNAIL_STEP, 3],
  [3.5 * THUMBNAIL_STEP, 4],
  [-40, 0],
  [900 * THUMBNAIL_STEP, 499],
])('at offset %d, the middle tile is %d', (offset, tile) => {
  expect(getMiddleTile(offset, 500)).toBe(tile);
});

test.each([390, 1280])('a strip %d points wide renders all visible tiles, but at most 50 of 500', (width) => {
  for (let middle = 0; middle < 500; middle += 1) {
    const [first, last] = getTilesToRender(middle, width, 500);
    const visiblePerSide = Math.ceil(width / THUMBNAIL_STEP / 2);
    expect(first).toBeLessThanOrEqual(Math.max(0, middle - visiblePerSide));
    expect(last).toBeGreaterThanOrEqual(Math.min(499, middle + visiblePerSide));
    expect(last - first).toBeLessThan(50);
  }
});
